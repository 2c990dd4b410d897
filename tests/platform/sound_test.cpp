#include "platform/sound.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "platform/files.h"
#include "platform/wait.h"

namespace {

TEST(Sound, GoesToTheFirstPlayerThatWorksAsOneArgument) {
  const QTemporaryDir folder;
  const QString wave = folder.filePath("a b; $(c).wav"), heard = folder.filePath("heard");
  const auto install = [&](const char* name, const QString& script) {
    platform::WriteFile(folder.filePath(name), ("#!/bin/sh\n" + script).toUtf8());
    QFile::setPermissions(folder.filePath(name), QFile::ReadOwner | QFile::ExeOwner);
  };
  platform::WriteFile(wave, "RIFF");
  const QByteArray path = qgetenv("PATH");
  qputenv("PATH", folder.path().toUtf8());
  platform::PlaySound(wave);  // without any player

  install("pw-play", "exit 1");
  install("aplay", "printf %s \"$1\" > " + heard);
  platform::PlaySound(wave);
  EXPECT_TRUE(platform::WaitUntil([&] { return platform::ReadFile(heard) == wave.toUtf8(); }, 60));
  qputenv("PATH", path);
}

}  // namespace
