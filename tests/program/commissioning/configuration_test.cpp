/*
 * Works the configuration window of the running program against a virtual bench and checks what
 * arrives in the settings, in shared state such as Config and in the unit. Most tests start from
 * the connected program of the fixture; the last two build their own to choose the model of the
 * unit. The window is modal, so the work is handed over as a function that runs while it is open,
 * and what follows sees the state after closing. Commands need time to reach the bench, so its
 * parameters are read after a short Pass or a new connection. Exports and imports take their paths
 * from FileAnswers.
 */
#include "app/channels/hooks.h"
#include "platform/files.h"
#include "tests/program/commissioning/technician.h"

using namespace app;
using namespace shared;
using namespace technician;

namespace {

using Configuration = Connected;

TEST_F(Configuration, LooksRightAndExplainsEveryOption) {
  Configure([](Form& window) {
    EXPECT_TRUE(LooksRight(window));
    for (QWidget* control : window.findChildren<QWidget*>()) {
      // The check by inheritance also takes in classes derived from these three, so a specialised
      // field needs a tooltip too.
      if (!control->inherits("QCheckBox") && !control->inherits("QComboBox") && !control->inherits("QLineEdit"))
        continue;
      EXPECT_FALSE(control->toolTip().isEmpty()) << control->objectName().toStdString();
    }
  });
}

// Makes the same edits twice, first with Cancel and then with OK. Options may change in the
// settings only the second time, while the roller inertia, part of the profile, is stored even
// after Cancel.
TEST_F(Configuration, OptionsWaitForOkAndTheProfileDoesNot) {
  const auto edit = [](Form& window) {
    Click(window, "autosave");
    Click(window, "DisableInertialMode");
    Type(window, "max_test", "200");
    Type(window, "popup_window_pct", "0");  // no results after a run
    Type(window, "txtInertia(0)", "7,25");
    Pick(window, "unit_hp", "kW");
  };
  Configure([&](Form& window) {
    edit(window);
    Click(window, "cmdCancel");
  });
  // Three values joined: autosave 1, DisableInertialMode 0 and max_test 5000, all as they were
  // before the edits.
  EXPECT_EQ(Stored("main", "autosave") + Stored("modes", "DisableInertialMode") + Stored("main", "max_test"), "105000");
  EXPECT_EQ(Stored("dyno1", "inertia0"), "7.25");
  EXPECT_EQ(MeasurementUnits.powerFactor, 1000);
  // The clicks toggle, so this round also needs Cancel to have undone the first one. Otherwise
  // both boxes would be back where they began.
  Configure([&](Form& window) {
    edit(window);
    Click(window, "cmdAceptar");
  });
  // Read as 0, 1 and 10000: both boxes have turned over, and the 200 typed for max_test is stored
  // as 10000.
  EXPECT_EQ(Stored("main", "autosave") + Stored("modes", "DisableInertialMode") + Stored("main", "max_test"),
            "0110000");
  EXPECT_EQ(Stored("popup", "popup_window_pct"), "0");
}

TEST_F(Configuration, TheUnitGetsTeethAndDriveModeButNoInvalidValue) {
  Configure([&](Form& window) {
    // Earlier messages are dropped so that the count below is exactly one refusal for each of the
    // four bad entries.
    messages.shown.clear();
    // 0 and 256 stand at the two ends just outside what is accepted. The field returns to 60 and
    // the unit keeps 60 as well.
    for (const char* bad : {"", "many", "0", "256"}) Type(window, "txtTeeth(0)", bad);
    program.Pass(0.2);
    EXPECT_EQ(messages.shown.size(), 4u);
    EXPECT_EQ(Shown(window, "txtTeeth(0)"), "60");
    EXPECT_EQ(program.bench.Parameter(CMD_TEETH), 60);

    Type(window, "txtTeeth(0)", "24");
    Type(window, "txtTeeth(1)", "100");
    Pick(window, "cmbDynoType", "Car, two axles");
    Pick(window, "cmbDriveMode", "2-");
    program.Pass(0.2);
    EXPECT_EQ(program.bench.Parameter(CMD_TEETH), 24);
    EXPECT_EQ(program.bench.Parameter(CMD_TEETH2), 100);
    EXPECT_EQ(program.bench.Parameter(CMD_PRESCALER), Bench.Prescaler);
    EXPECT_EQ(program.bench.Parameter(CMD_DRIVE_MODE), WD_AWD_MODE);

    // Two clicks bring the option back to where it was. In either position the link must return
    // and the unit must be known as the same model.
    for (int turn = 0; turn < 2; ++turn) {
      Click(window, "chkAutoQvx");
      EXPECT_TRUE(program.AwaitConnection());
      EXPECT_EQ(RecCtrlInt(CTRL_qvx_device), DEVICE_QV6);
    }
  });
  // Another dyno type was picked above; the flag must not stay set once the window has closed.
  EXPECT_FALSE(DynoTypeChanged);
}

TEST_F(Configuration, StaysOpenWhenEnterBringsARefusalAndStoresTheAddressesWithOk) {
  Configure([&](Form& window) {
    Type(window, "web_address", " www.dyno.example ");
    Type(window, "sender_email", "hall2@dyno.example");
    // Replace is used and not Type, because Type takes the focus away and would end the edit
    // before Return is pressed.
    auto* field = Reach<QLineEdit>(window, "coasting_pct");
    Replace(field, "300");
    QTest::keyClick(field, Qt::Key_Return);
    ASSERT_TRUE(window.isVisible());
    // The refused 300 must hold back the whole OK, so even the valid address typed earlier is not
    // stored yet; Stored answers "missing" for an absent key.
    EXPECT_EQ(Stored("print", "web_address"), "missing");
    Replace(field, "35");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_FALSE(window.isVisible());
  });
  EXPECT_EQ(Stored("record", "coasting_pct") + ' ' + Stored("print", "web_address"), "35 www.dyno.example");
  Configure([](Form& window) { EXPECT_EQ(Shown(window, "sender_email"), "hall2@dyno.example"); });
}

TEST_F(Configuration, TheTitleNamesTheFolderThatAFileHasBrought) {
  const QString brought = folder.path() + '/';
  // Sets the folders directly while the window is open. The title is read only after the window
  // has closed and must name the new folder by then.
  Configure([&](Form&) { Config.save_path = TestFolder = brought; });
  EXPECT_TRUE(program.Window().windowTitle().endsWith(brought));
}

TEST_F(Configuration, TheWheelChoosesNothingInAList) {
  Configure([](Form& window) {
    const int type = Config.DynoType;
    // A delta of -120 is one notch of the wheel downwards, which would move a plain QComboBox on
    // to its next entry. The event goes straight to the list, without depending on where the
    // pointer is.
    QWheelEvent wheel({5, 5}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(Reach<QComboBox>(window, "cmbDynoType"), &wheel);
    EXPECT_EQ(Config.DynoType, type);
  });
}

TEST_F(Configuration, AddsAndDeletesProfiles) {
  // Stored before the profile is added, to show that a new profile starts as a copy of the
  // selected one, including keys that this window is not asked to edit here.
  SaveSettingValue(settingsOwner, "dyno1", "Brake_map", " 1500; 30;");
  Configure([&](Form& window) {
    Click(window, "cmdAddProfile");
    Type(window, "txtDiameter(0)", "500");
  });
  EXPECT_EQ(Stored("dyno2", "Brake_map"), "1500; 30;");
  const frmMain& main = program.Window();
  EXPECT_TRUE(main.cmbProfiles->isVisible());
  // Both positions have to be in the same coordinates, so the corner of picREC is mapped to the
  // main window. The list that appears with a second profile must end above it.
  EXPECT_LT(main.cmbProfiles->geometry().bottom(), main.Find("picREC")->mapTo(&main, QPoint()).y());
  Configure([&](Form& window) {
    // Selects the first profile again, so that the deletion hits dyno1 and the second profile has
    // to move up.
    Pick(window, "cmbProfiles", "TV325");
    EXPECT_NE(Bench.RollerDiameter[0], 500);
    Click(window, "cmdDeleteProfile");
    EXPECT_EQ(Shown(window, "txtDiameter(0)"), "500");
    // The last profile cannot be deleted.
    EXPECT_FALSE(window.Find("cmdDeleteProfile")->isEnabled());
  });
  // One profile is left. It has moved from section dyno2 to dyno1 but keeps its name, so the
  // joined text is 1 and Dyno 2.
  EXPECT_EQ(Stored("main", "number_dynos") + Stored("dyno1", "name"), "1Dyno 2");
}

TEST_F(Configuration, APasswordGuardsAllButLanguageAndDisplayAndLeavesInNoFile) {
  const FileAnswers files({folder.filePath("bench.cfg")});
  Configure([&](Form& window) {
    Type(window, "txtPassword", "open sesame");
    Type(window, "txtPasswordAgain", "open sesam");
    Click(window, "cmdAceptar");
    // Two entries that differ keep the window open and set no password.
    EXPECT_TRUE(window.isVisible() && Config.ConfigurationPassword.isEmpty());
    for (const char* name : {"txtPassword", "txtPasswordAgain"}) Type(window, name, "open sesame");
    for (const char* name : {"txtServiceCode", "txtServiceCodeAgain"}) Type(window, name, "4711");
    Pick(window, "PasswordLevel", "0");
    Choose(window, "mnSaveAll");
  });
  // Turned to lower case so that the search for the secrets below finds a key however it is
  // written. The check for inertia0 comes first, since an empty export would hold no secrets
  // either.
  const QByteArray exported = platform::ReadFile(files.paths[0]).toLower();
  ASSERT_TRUE(exported.contains("inertia0"));
  for (const char* secret : {"sesame", "password", "servicecode"}) EXPECT_FALSE(exported.contains(secret)) << secret;

  // Answers the level that the password window returns. -2 is none of the results expected below,
  // so a call that never returned a level cannot pass for one.
  const auto levelAfter = [](const std::function<void(Form&)>& work) {
    int level = -2;
    Within(
        "frmPassword", [&] { level = AskConfigurationPassword(); }, work);
    return level;
  };
  const auto enter = [](Form& window, const char* text) {
    Type(window, "txtPassword", text);
    Click(window, "cmdAceptar");
  };
  // Escape gives -1, the user button 0, the password 2 and the service code 3.
  EXPECT_EQ(levelAfter([](Form& window) { QTest::keyClick(&window, Qt::Key_Escape); }), -1);
  EXPECT_EQ(levelAfter([](Form& window) { Click(window, "cmdUser"); }), 0);
  EXPECT_EQ(levelAfter([&](Form& window) { enter(window, "4711"); }), 3);
  // An empty entry counts as wrong and locks the field. After 5.1 seconds the right password must
  // be accepted in the same window.
  EXPECT_EQ(levelAfter([&](Form& window) {
              enter(window, "");
              EXPECT_TRUE(LooksRight(window));
              EXPECT_FALSE(window.Find("txtPassword")->isEnabled());
              program.Pass(5.1);
              enter(window, "open sesame");
            }),
            2);
  // The shortcut asks for the password first; only the right one brings up the load cell window.
  Within(
      "frmPassword", [&] { QTest::keyClick(&program.Window(), Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier); },
      [&](Form& window) { enter(window, "open sesame"); });
  EXPECT_TRUE(platform::LoadedForm("frmLoadCell"));
  // Opens the window at level 0, the one a user without the password gets. Units and line
  // thickness stay open, everything else named here is locked.
  Within(
      "frmConfiguration", [] { ShowConfiguration(0); },
      [](Form& window) {
        for (const char* name : {"txtPassword", "PasswordLevel", "txtTeeth(0)", "autosave", "cmdMaintenance"}) {
          EXPECT_FALSE(window.Find(name)->isEnabled()) << name;
        }
        EXPECT_FALSE(window.Find<QAction>("mnOpen")->isEnabled() || window.Find<QAction>("mnResetAll")->isEnabled());
        EXPECT_TRUE(window.Find("unit_hp")->isEnabled() && window.Find("line_thickness")->isEnabled());
      });
}

TEST_F(Configuration, AFileAddsOrReplacesProfilesAndABadOneChangesNothing) {
  const QString all = folder.filePath("all.cfg"), one = folder.filePath("one.cfg");
  Configure([&](Form& window) {
    // Each choice gets its own FileAnswers, which lasts just for that one menu entry.
    const auto use = [&](const char* entry, const QString& path) {
      const FileAnswers files({path});
      Choose(window, entry);
    };
    Click(window, "cmdAddProfile");
    Type(window, "txtDiameter(0)", "500");
    use("mnSaveAll", all);
    use("mnSaveSelected", one);
    // Set after both files were saved with 20, as a marker. A bad file that was applied even in
    // part could turn 33 back into 20.
    Config.decel_brake = 33;

    const QByteArray good = platform::ReadFile(all);
    // Returns a copy of the good file with one value exchanged: it skips the name, the tab and the
    // bar, then replaces all up to the carriage return. The name must occur in the file, and its
    // first occurrence is the one changed.
    const auto with = [&good](const QByteArray& name, const QByteArray& value) {
      const auto at = good.indexOf(name + "\t|") + name.size() + 2;
      return QByteArray(good).replace(at, good.indexOf('\r', at) - at, value);
    };
    // The first has good contents under a wrong ending. The others are empty, foreign, cut short,
    // overwritten in part with zero bytes, or hold a single value that is out of range or no
    // number. cut_at_line.cfg ends between two lines, so each line is whole but the second profile
    // is not.
    const std::pair<const char*, QByteArray> badFiles[] = {
        {"all.cfg.txt", good},
        {"empty.cfg", ""},
        {"foreign.cfg", "[main]\r\nautosave=0\r\n"},
        {"cut.cfg", good.chopped(3)},
        {"cut_at_line.cfg", good.left(good.indexOf("qv1_41\t|dyno2\t|inertia0"))},
        {"count.cfg", QByteArray(good).replace("number_dynos\t|2", "number_dynos\t|30000")},
        {"diameter.cfg", QByteArray(good).replace("diameter0\t| 500", "diameter0\t| -500")},
        {"no_diameter.cfg", QByteArray(good).replace("diameter0\t| 500", "diameter0\t| 0")},
        {"nan.cfg", QByteArray(good).replace("diameter0\t| 500", "diameter0\t|nan")},
        {"word.cfg", QByteArray(good).replace("diameter0\t| 500", "diameter0\t|abc")},
        {"teeth.cfg", QByteArray(good).replace("teeth0\t|", "teeth0\t|700")},
        {"type.cfg", QByteArray(good).replace("dyno_type\t|3", "dyno_type\t|77")},
        {"ratio.cfg", with("TestData\t|ratio", "-3")},
        {"mode.cfg", with("modes\t|Test_Type_Mode", "77")},
        {"gain.cfg", with("dyno1\t|PID_KP", "1e9")},
        {"weather.cfg", with("TestData\t|pressure", "10090")},
        {"standard.cfg", with("menu\t|correction", "none")},
        {"zeros.cfg", QByteArray(good).replace(500, 600, QByteArray(600, 0))}};
    for (const auto& bad : badFiles) {
      platform::WriteFile(folder.filePath(bad.first), bad.second);
      // Cleared for each file, so that each must bring exactly one message.
      messages.shown.clear();
      use("mnOpen", folder.filePath(bad.first));
      EXPECT_EQ(messages.shown.size(), 1u) << bad.first;
      EXPECT_EQ(Config.decel_brake, 33) << bad.first;
    }

    // The file with the single profile adds it as the third, with its diameter of 500. The marker
    // returns to 20, so the options came along as well.
    use("mnOpen", one);
    EXPECT_EQ(Stored("main", "number_dynos") + ' ' + Stored("dyno3", "diameter0"), "3 500");
    EXPECT_EQ(Config.decel_brake, 20);
    {
      // No is the answer only inside this block. The three profiles must survive it.
      const MessageAnswers no(Answer::No);
      use("mnOpen", all);
      EXPECT_EQ(Stored("main", "number_dynos"), "3");
    }
    program.Pass(0.2);
    // Marks the end of the log after the pending commands have arrived, so that only what the
    // import sends is searched below.
    const size_t before = program.bench.Log().size();
    use("mnOpen", all);
    program.Pass(0.2);
    // Reads as two profiles with the second selected: the full file replaces the three profiles
    // and does not add to them.
    EXPECT_EQ(Stored("main", "number_dynos") + Stored("main", "sel_dyno"), "22");
    EXPECT_TRUE(std::any_of(program.bench.Log().begin() + long(before), program.bench.Log().end(),
                            [](const virtualbench::Command& command) { return command.key == CMD_RPM_FILTER; }));
  });
}

TEST_F(Configuration, AFileBringsItsAlarmsAndNothingThatBelongsToItsBenchOrComputer) {
  const char* const hot = "42,Water,200,210,0,Higher,220,0,,0,";
  const QString path = folder.filePath("other.cfg");
  // The alarm goes into the settings and is loaded before the export, so that the file carries it.
  SaveSettingValue(settingsOwner, "alarms", "alarm1", hot);
  hooks::LoadAlarms();
  Configure([&](Form& window) {
    // One path for the export and one for each of the two imports.
    const FileAnswers files({path, path, path});
    Choose(window, "mnSaveAll");
    QByteArray text = platform::ReadFile(path);
    // Changes the text in place, from behind the bar up to the carriage return. The values set
    // with it differ from those of this bench and computer, so taking one over would show.
    const auto set = [&text](const QByteArray& name, const QByteArray& value) {
      const auto at = text.indexOf(name + "\t|") + name.size() + 2;
      text.replace(at, text.indexOf('\r', at) - at, value);
    };
    set("QVx_data\t|Teeth", "100");
    set("QVx_data\t|QVx Options 2", "1");
    for (const char* key : {"main\t|path", "main\t|default_folder", "main\t|save_path"}) set(key, "/home/nobody/runs/");
    set("main\t|unit_hp", "1");
    platform::WriteFile(path, text);

    // Empties the alarm here, so that finding it again later proves that it came from the file.
    SaveSettingValue(settingsOwner, "alarms", "alarm1", "");
    hooks::LoadAlarms();
    SaveSettingValue(settingsOwner, "constants", "3", " 2.5");
    EngineControl->GchKey(CH_POWER, ch_alarm_max, 100);
    // The three folders are joined into one text, and a change to one of them shows in a single
    // comparison.
    const QString folders = TestFolder + DefaultFolder + Config.save_path;
    const float options = UnitParameterOr(CMD_QVX_OPTIONS2, 0);
    const MessageAnswers no(Answer::No);
    Choose(window, "mnOpen");
    // The alarm comes in although questions are answered with No, while teeth, options and folders
    // stay as they were.
    EXPECT_EQ(Stored("alarms", "alarm1"), hot);
    EXPECT_EQ(GetUnitParameter(CMD_TEETH), 60);
    EXPECT_EQ(UnitParameterOr(CMD_QVX_OPTIONS2, 0), options);
    EXPECT_EQ(TestFolder + DefaultFolder + Config.save_path, folders);
    EXPECT_EQ(EngineControl->Constant(3), 2.5f);
    // The limit is converted along with the unit: 100 times 0.746, the kilowatts in one HP, is
    // 74.6.
    EXPECT_NEAR(EngineControl->GchKey(CH_POWER, ch_alarm_max).toFloat(), 74.6, 0.1);  // HP

    // A copy of the English texts under another name gives the program a language that differs
    // from the one in the file.
    const QString own = platform::DataFolder() + "Own.lan";
    ASSERT_TRUE(platform::CopyFile(platform::FindFile("English.lan"), own));
    LanguageSettings.name = "Own";
    // Cuts out the whole language line. sizeof counts the closing zero of the literal, hence the 1
    // taken off.
    text.remove(text.indexOf("qv1_41\t|menu\t|language"), int(sizeof("qv1_41\t|menu\t|language\t|English\r\n")) - 1);
    // Leaves out everything from the first alarm line up to the first line of dyno1, so the file
    // no longer says anything about alarms.
    platform::WriteFile(path, text.left(text.indexOf("qv1_41\t|alarms")) + text.mid(text.indexOf("qv1_41\t|dyno1")));
    Choose(window, "mnOpen");  // a file tells nothing about what it does not hold
    EXPECT_EQ(Stored("alarms", "alarm1"), hot);
    EXPECT_EQ(LanguageSettings.name, "Own");
    QFile::remove(own);
  });
}

TEST_F(Configuration, ResetAllForgetsProfilesOptionsAndChannels) {
  // A scale that is not the default; after the reset it must read 1 again.
  EngineControl->GchKey(CH_ANA3, ch_user_scale, 7);
  EngineControl->GchKey(CH_ANA3, ch_changed, 1);
  Configure([&](Form& window) {
    Click(window, "cmdAddProfile");
    Type(window, "txtDiameter(0)", "500");
    Config.decel_brake = 33;
    // The reset asks for the language in a second modal window, so one Within runs inside the
    // other and the menu entry is what opens the inner one.
    Within(
        "frmLanguage", [&] { Choose(window, "mnResetAll"); }, [](Form& language) { Click(language, "cmdAceptar"); });
    EXPECT_EQ(Shown(window, "txtDiameter(0)"), "325");
  });
  EXPECT_EQ(Stored("main", "number_dynos") + ' ' + Stored("modes", "decel_brake"), "1 20");
  EXPECT_EQ(EngineControl->GchKey(CH_ANA3, ch_user_scale).toFloat(), 1);
}

TEST(ConfigurationOfTwoInputs, NamesTheRollersByWhatTheInputsMeasure) {
  platform::ApplyLooks(*qApp);
  const MessageAnswers messages{Answer::Ok};
  // A unit with two inputs, so the second column of rollers can be in use and the labels depend on
  // the dyno type.
  WholeProgram program({.model = DEVICE_QV5});
  program.Start();
  ASSERT_TRUE(program.AwaitConnection());
  Within(
      "frmConfiguration", [&] { program.Choose("mnConfiguracion"); },
      [](Form& window) {
        const auto names = [&window] { return Shown(window, "lblRollers(0)") + ", " + Shown(window, "lblRollers(1)"); };
        EXPECT_EQ(names(), "Front, Rear");
        Pick(window, "cmbDynoType", "Car, one axle, two sensors");
        EXPECT_EQ(names(), "First sensor, Second sensor");
        // Two sensors on one axle open the second inertia field but not the third, which needs the
        // second axle.
        EXPECT_TRUE(window.Find("txtInertia(1)")->isEnabled());
        EXPECT_FALSE(window.Find("txtInertia(2)")->isEnabled());
        EXPECT_TRUE(LooksRight(window, "frmConfiguration-two-sensors"));
        Pick(window, "cmbDynoType", "Car, two axles");
        EXPECT_EQ(names(), "Front, Rear");
        EXPECT_TRUE(window.Find("txtInertia(2)")->isEnabled());
      });
}

// Before the first connection nobody knows which unit will come.
TEST(ConfigurationOfOneInput, LocksTheColumnOfRollersThatTheUnitDoesNotMeasure) {
  platform::ApplyLooks(*qApp);
  const MessageAnswers messages{Answer::Ok};
  WholeProgram program({.model = DEVICE_QV4}, WholeProgram::Fresh);
  // Unplugged before Start, so the program comes up without having seen a unit.
  program.bench.Unplug();
  program.Start();
  Within(
      "frmConfiguration", [&] { program.Choose("mnConfiguracion"); },
      [&](Form& window) {
        // Checks all fields that depend on the second input in one go, open or locked.
        const auto expectOpen = [&window](bool isOpen) {
          for (const char* name : {"txtDiameter(1)", "txtTeeth(1)", "txtInertia(1)", "txtInertia(2)", "txtInertia(3)"})
            EXPECT_EQ(window.Find(name)->isEnabled(), isOpen) << name;
        };
        // Works while the model is unknown: a value for the second column can be typed in and the
        // fields stay open.
        Type(window, "txtInertia(1)", "6");
        expectOpen(true);
        EXPECT_EQ(Shown(window, "lblRollers(0)"), "Front");
        // The unit arrives while the window is open. The fields must lock and the label must
        // change without reopening it; the pause gives the window time to follow.
        program.bench.Plug();
        ASSERT_TRUE(program.AwaitConnection());
        program.Pass(1);
        expectOpen(false);
        EXPECT_EQ(Shown(window, "lblRollers(0)"), "Rollers");
        EXPECT_TRUE(LooksRight(window, "frmConfiguration-one-input"));
      });
}

}  // namespace
