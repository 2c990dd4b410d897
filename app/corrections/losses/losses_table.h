#pragma once

#include <QString>
#include <array>
#include <optional>
#include <vector>

// The friction of the bench as a torque for each roller speed.
namespace app {

struct LossPoint {
  float rpm = 0, loss = 0;  // N·m
  bool operator==(const LossPoint&) const = default;
};
constexpr int lossPoints = 20;
using StaticLossesTable = std::array<LossPoint, lossPoints>;  // in rising order; points that are not used are 0, 0

double LossPowerHp(double loss, double rpm);

StaticLossesTable LossesOfTest(int test);
// A stored test is marked as edited; the table of the live test goes into the bench profile.
void StoreLossesTable(int test, const StaticLossesTable& table);

// Both take the coefficients of e^(A + B × ω) as "A;B" or "KA;B", and give a point every 250 rpm.
StaticLossesTable CoastingCurve(const QString& text, int maxRpm);  // held within what a chart can show
// With one decimal. Those measured in a test tell what was lost beyond its own table, which is added to them.
StaticLossesTable LossesFromCoefficients(const QString& text, int maxRpm, int measuredIn = -1);

// A point for each 500 rpm of a test's coast-down; none without one. They may be more than a table holds.
std::vector<LossPoint> LossesOfCoastDown(int test);

// The rows of the clipboard after its headings. Nothing unless all of them are a speed and a torque, or empty.
std::optional<std::vector<LossPoint>> PastedLosses();

}  // namespace app
