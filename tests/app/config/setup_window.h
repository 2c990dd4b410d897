/*
 * Gives the program a set-up window without controls, whose state the tests read from plain
 * fields. Choices of a test type go straight into the global Config, and requests that matter to
 * no test do nothing.
 */
#pragma once

#include "app/config/config.h"
#include "shared/test_fields.h"

// In place of the set-up window: it notes what is asked of it.
struct SetupWindow : platform::Form, app::TestSetupWindow {
  explicit SetupWindow() : Form("frmTestData") { EnsureLoaded(); }
  // Enabling or disabling also withdraws an offer to unblock, so OfferUnblock has to come after
  // it.
  void SetEnable(bool enabled) override { isEnabled = enabled, offersUnblock = false; }
  void OfferUnblock() override { offersUnblock = true; }
  bool OffersUnblock() const override { return offersUnblock; }
  void PrepareStart() override {}
  void AskTestName() override { ++askedForName; }
  void ShowTestName() override {}
  void LoadControls() override {}
  bool AreTestTypesLocked() const override { return !isEnabled; }
  void ChooseInertialTest() override { app::Config.TestTypeMode = shared::TM_INERTIAL; }
  void ChooseTestType(int mode) override { app::Config.TestTypeMode = int16_t(mode); }
  void TakeSteadyTarget(float rpm) override { steadyTarget = rpm; }
  void ShowTestTypeTab() override {}
  void ReleaseBrakeSlider() override {}
  bool isEnabled = true, offersUnblock = false;
  int askedForName = 0;
  float steadyTarget = 0;
};
