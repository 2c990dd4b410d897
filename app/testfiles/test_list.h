#pragma once

#include <QObject>
#include <QString>
#include <array>
#include <vector>

#include "app/services/services.h"

namespace app {

// The columns of the test list, by the numbers under which settings keep their widths. Most hold a value of the test's
// file; the operator sees those that he chose.
namespace column {
enum Column : int {
  OnChart = 0,  // never a text: the test is on the chart while its TD_Visible is set
  Name = 1,     // the file name without its ending

  // Results, as RefreshTestResults writes them.
  PeakPower = 2,
  PeakTorque = 3,
  PeakAuxTorque = 4,
  AverageWheelPower = 5,
  AverageEnginePower = 6,
  AverageTorque = 7,
  OriginalPower = 8,  // as it was shown first
  OriginalTorque = 9,

  Customer = 10,
  Brand = 11,
  Model = 12,
  Plate = 13,
  Year = 14,
  EngineType = 15,
  Displacement = 16,
  EngineCorrected = 17,  // "Y" or "N"
  EngineInertia = 18,
  DrivetrainCorrected = 19,  // "Y" or "N"
  DrivetrainInertia = 20,
  TransmissionCorrection = 21,  // percent
  CompensationTable = 22,       // "-" when none is in use
  AwdLinkCorrection = 23,

  MaxSpeed = 24,
  MaxRollerRpm = 25,
  MaxEngineRpm = 26,
  FirstRatio = 27,  // when the test was made
  Ratio = 28,       // engine speed per roller speed
  RatioMode = 29,   // RPM_MODE
  GearsList = 30,

  Temperature = 31,       // degrees Celsius
  ShownTemperature = 32,  // in the operator's unit
  Humidity = 33,
  Pressure = 34,  // mbar
  ShownPressure = 35,
  CorrectionStandard = 36,
  CorrectionFactor = 37,  // empty: to be worked out from the weather
  AirDensity = 38,
  UpdateLosses = 39,
  TimeOffset = 40,
  Comments = 41,  // as EncodeCommentText gives them
  DateTime = 42,
  Weight = 43,
  WheelBase = 44,
  TyreSize = 45,
  TyreDiameter = 46,
  Channels = 47,  // their keys, one character each

  Diameter1 = 48,  // of rollers 1 to 4
  ClutchFilter = 52,
  EnhancedFilter = 53,
  Teeth1 = 54,
  Prescaler = 58,
  Inertia1 = 59,
  Slip = 63,
  SlipCompensation = 64,
  SlipTable = 65,
  Length = 66,    // samples
  Duration = 67,  // seconds
  Kind = 68,      // "vehicle" or "engine"
  Path = 69,
  ProgramDate = 70,
  ProgramVersion = 71,
  Firmware = 72,
  LegacyMode = 73,
  Errors = 74,
  UnitConfiguration = 75,  // "name:value|" for each parameter
  UnitModel = 76,
  TestMode = 77,
  InertiaDetails = 78,
  RampDetails = 79,
  RoadDetails = 80,
  AwdMode = 81,
  DriveMode = 82,
  UnitClock = 83,
  DynoName = 84,
  VehicleLink = 85,
  Email = 86,
  PolynomCoasting = 87,
  PolynomPower = 88,
  Losses = 89,
  RollerFilter = 90,
  HighFilter = 91,
  LowPassFilter = 92,
  CellCoasting = 93,
  BrakedCoasting = 94,
  AddLosses = 95,
  Mark = 96,  // "n" never saved, "r" renamed, "*" edited, empty: as in its file

  Count = 97
};
}  // namespace column

constexpr int lockedCell = 0xFFC0C0;

// A test for as long as it is loaded, whatever its number becomes. What is held while events run is this.
enum class TestId { None };

// The texts of every test that the engine holds, with the same numbers: the newest is 0. Many of its properties stand
// in the engine, too, which calculates by them: Number writes both. Reading outside the list gives empty values,
// writing there does nothing.
class TestList : public QObject {
  Q_OBJECT
 public:
  int Count() const { return int(rows.size()); }
  TestId Id(int test) const { return Has(test, 0) ? rows[size_t(test)].id : TestId::None; }
  int IndexOf(TestId id) const;  // -1 once it was removed

  const QString& Text(int test, int column) const;
  void Text(int test, int column, const QString& text);
  double Number(int test, int column) const { return TextValue(Text(test, column)); }
  // In the list and, by the table in test_numbers.cpp, in the engine. The text may have fewer digits or another form.
  void Number(int test, int column, double number, const QString& text);
  void Number(int test, int column, double number);
  void Number(int test, int column, const QString& text);  // what the text says

  // 0x00BBGGRR, 0 for none. A cell with a background of its own is not for editing.
  int BackColour(int test, int column) const;
  int TextColour(int test, int column) const;
  void Colours(int test, int column, int back, int text = 0);
  bool IsReadOnly(int test, int column) const { return BackColour(test, column) != 0; }

  const QString& Caption(int column) const;  // a column without one is never shown
  void Caption(int column, const QString& caption);

  enum Trait {
    Recorded,    // since the program was started, and not opened since
    HasFile,     // it was saved or loaded; else a file at its path is that of another test
    Damaged,     // samples are missing in its file: the program never writes such a test by itself
    AwaitsSave,  // automatically, see HoldAutomaticSaves
  };
  bool Is(int test, Trait trait) const;
  void Set(int test, Trait trait, bool on);

  // For AddTestToList and RemoveTestFromList, which keep the engine's tests in step.
  void Insert();
  void Remove(int test);

 Q_SIGNALS:
  void Inserted();  // test 0; the others move on by one
  void Removed(int test);
  void Changed(int test, int column);  // text or colour
  void CaptionChanged(int column);

 private:
  struct Cell {
    QString text;
    int back = 0, fore = 0;
  };
  struct Row {
    std::vector<Cell> cells = std::vector<Cell>(column::Count);
    std::array<bool, 4> traits{};
    TestId id = TestId::None;
  };
  const Cell& At(int test, int column) const;
  bool Has(int test, int column) const { return test >= 0 && test < Count() && column >= 0 && column < column::Count; }

  std::vector<Row> rows;
  int lastId = 0;
  std::array<QString, column::Count> captions;
};
extern TestList Tests;

inline bool HasTests() {
  return EngineControl->TestCount() > 0;
}

}  // namespace app
