/*
 * Plays a wave file with the first installed command line player that succeeds, one process at a
 * time. PlaySound stops the current process and hands the candidates to PlayWith, whose handlers
 * call it again with those left when one fails; the beep comes last.
 */
#include "platform/sound.h"

#include <QApplication>
#include <QFileInfo>
#include <QPointer>
#include <QProcess>
#include <QStandardPaths>

namespace platform {

static QPointer<QProcess> soundPlayer;

static void StopSound() {
  if (!soundPlayer) return;
  QProcess* player = std::exchange(soundPlayer, nullptr);
  // Otherwise the end of the killed process would count as a failure and start the next player.
  player->disconnect();
  QObject::connect(player, &QProcess::finished, player, &QObject::deleteLater);
  player->kill();
}

// One that is installed may still lack its sound server: then the next one has its turn.
static void PlayWith(QStringList players, const QString& file) {
  QString program;
  while (program.isEmpty() && !players.isEmpty()) program = QStandardPaths::findExecutable(players.takeFirst());
  if (program.isEmpty()) return QApplication::beep();

  auto* player = new QProcess(qApp);
  soundPlayer = player;
  const auto end = [player, players, file](bool wasHeard) {
    player->deleteLater();
    soundPlayer = nullptr;
    if (!wasHeard) PlayWith(players, file);
  };
  QObject::connect(player, &QProcess::finished, [end](int code) { end(code == 0); });
  // A process that fails to start never emits finished. A crash emits both signals, and handling
  // it here too would move on twice.
  QObject::connect(player, &QProcess::errorOccurred, [end](QProcess::ProcessError error) {
    if (error == QProcess::FailedToStart) end(false);
  });
  player->setStandardOutputFile(QProcess::nullDevice());
  player->setStandardErrorFile(QProcess::nullDevice());
  player->start(program, {file});
}

void PlaySound(const QString& path) {
  [[maybe_unused]] static const bool stopsAtEnd = (qAddPostRoutine(StopSound), true);
  StopSound();
  const QFileInfo file(path);
  if (!file.isFile()) return QApplication::beep();
  PlayWith({"pw-play", "paplay", "aplay"}, file.absoluteFilePath());  // a whole path is never taken for an option
}

bool IsSoundPlaying() {
  return soundPlayer;
}

}  // namespace platform
