/*
 * Converts the steps of a step test between the text that the settings keep and a list of numbers,
 * and generates evenly spaced engine speeds. The shared StepTestSettings hold the text, so
 * SpeedsOfSteps parses it anew at each call and SaveStepList replaces it before saving.
 */
#include "app/testsetup/step_list.h"

#include <QRegularExpression>
#include <algorithm>

#include "app/config/config.h"
#include "app/services/services.h"
#include "app/testsetup/run_limits.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

StepTestValues StepTestSettings;

bool StepsHaveThrottle() {
  return Config.TestTypeMode == shared::TM_STEP_TEST && Config.show_throttle && StepTestSettings.StepThrottle > 0;
}

float ThrottleOfSteps() {
  return StepsHaveThrottle() ? StepTestSettings.StepThrottle : UnitParameterOr(shared::CMD_THR1, 0);
}

StepList SpeedsOfSteps() {
  return ReadStepList(StepTestSettings.step_list_RPM, HeldSpeeds());
}

StepList ReadStepList(const QString& text, const Plausible& range) {
  static const QRegularExpression ends("[|\r\n]");
  StepList list;
  // A written "|" and line end leave an empty piece between them; a piece without a valid number
  // adds no step.
  for (QString entry : text.split(ends)) {
    if (const auto value = TypedNumber(entry.remove('%'), range)) list.push_back(*value);
  }
  return list;
}

QString StepListLines(const StepList& list, const QString& unit) {
  QString text;
  for (const float value : list) text += PlainNumber(value) + unit + '\n';
  return text;
}

QString WriteStepList(const StepList& list, const QString& unit) {
  return StepListLines(list, unit + '|');
}

StepList GenerateStepList(int first, int last, int step) {
  StepList list;
  // The clamp also makes the loop end when the step is 0 or negative. From 2000 to 3200 by 500
  // gives 2000, 2500 and 3000: the last speed is included only when a step meets it.
  for (int rpm = first; rpm <= last; rpm += std::clamp(step, smallestRpmStep, largestRpmStep)) {
    list.push_back(float(rpm));
  }
  return list;
}

void SaveStepList(const StepList& speeds) {
  StepTestSettings.step_list_RPM = WriteStepList(speeds);
  SaveSettingValue(settingsOwner, "step_test", "step_list_RPM", StepTestSettings.step_list_RPM);
}

}  // namespace app
