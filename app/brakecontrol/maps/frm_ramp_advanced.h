#pragma once

#include "app/config/config.h"
#include "platform/forms/plot.h"

namespace app {

// A ramp whose rate follows the engine speed, or the boost pressure. It sends nothing: the engine does, in the run.
class frmRampAdvanced : public ProgramWindow {
 public:
  frmRampAdvanced();

  void Load() override;

 private:
  enum Shape { PlainRamp, RateByRpm, RateByPressure };  // CTRL_ramp_map_enabled

  platform::Layout RpmPage();
  platform::Layout PressurePage();
  void ChooseShape(Shape shape, bool on);
  void PointsChanged();
  void FillRampTable();
  void AddEmptyRow();
  void DrawRpmRamp();
  void DropPoint(int index, QPointF value);
  void StoreCell(int col, QString& text);
  void DrawPressureRamp();
  bool HasRange() const { return Config.RampTime > 0 && RpmEnd > 0 && RpmEnd != RpmIni; }

  float RpmIni = 0, RpmEnd = 0;
  QCheckBox *chkRateRPMRamp, *chkRatePressRamp, *chkIncreaseRateOnly;
  QComboBox* cmbTurboChannel;
  platform::Plot *picRamp, *picRampPressure;
  grid oGrd;
  platform::FlexGrid* grdRamp;
};

}  // namespace app
