#pragma once

#include "app/config/config.h"
#include "platform/forms/plot.h"

namespace app {

// The curves with which the engine shapes the brake control, one at a time, as a table and as a graph.
class frmPIDmap : public ProgramWindow, public FollowingWindow {
 public:
  enum MapTab { GainMap, BrakeMap, BrakeTimeMap, AirSpeedMap, MapCount };

  frmPIDmap();

  void Load() override;
  void Unload() override;
  void KeyDown(int& key, int shift) override;
  void SettingsChanged() override { Load(); }

  void SelectMap(MapTab tab) { ttab->setCurrentIndex(tab); }
  void UpdateBase(MapTab tab, float value);  // of the gain map or the brake map

  int map_type = GainMap;

 private:
  platform::Item AdvancedTdPanel();
  platform::Item FeedforwardPanel();
  void ClosePanel(QWidget* panel);
  void ShowMap();
  void FillTable();
  void DrawGraph();
  void StoreCell(int col, QString& text);
  void EditBase(float value);
  void StoreBase(int tab) const;
  void EnableMap(int tab);
  float Factor() const;  // from a map's value to what the unit gets

  std::array<float, 2> bases{1, 100};
  QTabBar* ttab;
  std::array<QCheckBox*, MapCount> chkEnable;
  QCheckBox *chkEnableAdvTd, *chkCellFFEnable;
  QWidget *fraAdvancedTd, *fraCellFeedforward;
  QLabel *lblBase, *lblExplanation;
  NumberField* txtBase;
  grid ogrd;
  platform::FlexGrid* grd;
  platform::Plot* picGraph;
};

}  // namespace app
