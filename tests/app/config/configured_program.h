#pragma once

#include <gtest/gtest.h>

#include <QDir>

#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/places.h"

// The program before its first start: an engine, no settings.
struct ConfiguredProgram : testing::Test {
  void SetUp() override {
    app::EngineControl = &engine;
    app::Config = {};
    app::Bench = {};
    app::DisconnectHooks();
    app::TestFolder.clear();
    Forget();
  }
  void TearDown() override {
    app::CloseSettingsFile();
    Forget();
  }

  static void Forget() { platform::Settings().DeleteApplication(app::settingsOwner); }
  static void Store(const QString& section, const QString& key, const QString& value) {
    platform::Settings().Set(app::settingsOwner, section, key, value);
  }
  static QString Stored(const QString& section, const QString& key) {
    return platform::Settings().Get(app::settingsOwner, section, key, "missing");
  }

  engine::QVView41 engine;
  app::MessageAnswers messages;
};
