/*
 * Gives every test a fresh installation: default settings, an engine of its own, a temporary
 * folder for the test files, and recorded answers to messages. The tests call Record to put a
 * calculated run at index 0, act on it through the application's functions, and then compare
 * cells, samples, files and messages through the small readers. A test already in the list moves
 * up one index when another is recorded.
 */
#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testfiles/testfiles.h"
#include "platform/files.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "tests/engine/synthetic_run.h"

// A new installation whose tests lie in a folder of their own. Language texts read as "text 397".
struct RecordedTests : testing::Test {
  RecordedTests() {
    using namespace app;
    platform::Settings().DeleteApplication(settingsOwner);
    for (int i = 0; i <= 900; ++i) LangText(i, QString("text %1").arg(i));
    LangText(7, "km/h");
    LangText(673, "no %s");
    Config = {};
    TestFolder.clear();
    EngineControl = &engine;
    LoadAllSettings();
    LoadChannelSettings();
    ApplyUnits();
    // The folders are set after the settings are loaded, so that no loaded value can lead a test
    // out of the temporary folder.
    TestFolder = Config.save_path = DefaultFolder = folder.path() + '/';
    Config.autosave = Config.backup_files = Config.AddAuxTorque = 0;
    Config.CurrentTestHeader.use_upper_case = 0;
    engine.RecCtrl(shared::CTRL_aux_torque_mode, shared::AT_UNCORRECTED);
    Bench.GearRatio = 2.5f;
    Bench.RollerDiameter.fill(318.5f);
    Config.RollerInertia.fill(15);
  }
  // The body runs before the members are destroyed, so the tests are removed while EngineControl
  // still points to a living engine.
  ~RecordedTests() override {
    app::RemoveAllTests();
    app::DisconnectHooks();
  }

  // A run as the run control leaves it: registered, recorded and calculated.
  void Record(const QString& name, const QList<int>& more = {}) {
    using namespace shared;
    static const SyntheticRun run;
    const int length = int(run.rpm.size());
    app::AddTestToList(name);
    app::FillTestIdentification();
    engine.Test(0, TD_PreCount, 50);
    engine.testsize(0, length);
    for (const int key : QList<int>{CH_ROLLER_M, CH_ENGINE} + more) {
      const int channel = engine.AddCh(0, key, length);
      app::CopyChannelToTest(0, key);
      for (int i = 0; i < length; ++i) {
        const float rpm = float(run.rpm[size_t(i)]);
        // The engine speed is the roller speed times 2.5, the same value as Bench.GearRatio. An
        // extra channel repeats seven values from its key upwards: samples 0, 8 and 14 hold key,
        // key + 1 and key.
        engine.DataMatrix(0, i, channel, key == CH_ROLLER_M ? rpm : key == CH_ENGINE ? rpm * 2.5f : float(key + i % 7));
      }
    }
    app::ApplyTestGridValues(0);
    engine.HPcalculate(0, HPC_ALL);
    app::ApplyTestGridValues(0);
  }

  std::vector<float> Samples(int test, int key) const {
    std::vector<float> samples;
    const int channel = engine.FindCh(test, key);
    // FindCh gives -1 for a channel the test does not have, and the result is then empty.
    for (int i = 0; channel >= 0 && i < engine.testsize(test); ++i)
      samples.push_back(engine.DataMatrix(test, i, channel));
    return samples;
  }
  static QString Cell(int test, int column) { return app::Tests.Text(test, column); }
  static QString Mark(int test) { return Cell(test, app::column::Mark); }
  QString Path(const QString& name) const { return folder.path() + '/' + name; }
  QStringList Files() const { return QDir(folder.path()).entryList(QDir::Files); }
  QStringList Shown() const {
    QStringList texts;
    for (const app::Message& message : messages.shown) texts += message.text;
    return texts;
  }

  QTemporaryDir folder;
  engine::QVView41 engine;
  app::MessageAnswers messages;
};
