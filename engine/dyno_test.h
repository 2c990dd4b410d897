#pragma once

#include <QString>
#include <QVariant>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/channel_series.h"
#include "engine/losses_fit.h"
#include "engine/roller_power_calc.h"

namespace engine {

class Engine;

// What a test knows of itself beside its samples.
struct TestDataT {
  std::array<float, 5> inertia{1, 1, 1, 1, 1};   // [0] main roller, [1]..[4] rollers 1 to 4
  std::array<float, 5> diameter{1, 1, 1, 1, 1};  // the same
  float ratio_ = 1, weight = 1000, ws_corr_fact = 1, air_density = 0, version = 4.1f;
  float slip = 1.01f, slip_comp = 1;
  float slip_min_power = 0, slip_max_power = 0, slip_min_value = 1, slip_max_value = 1;
  float trans_corr = 0, awd_link_corr = 0;
  int16_t driven_axle = 0, update_losses_by_comp = 1;
  float timeOffset = 0;
  float AverageRPM = 0, AverageWHP = 0, AverageEHP = 0, AvTimeHP = 0, AverageTQ = 0, AvTimeTQ = 0;
  int16_t channels = 0;
  int32_t testsize = 0, power_pos = 0;
  int16_t RollerFilter = 0, HFfilter = 7, LPfilter = 20, EnhancedFilter = 0;
  int16_t freq0 = 50, teeth = 110, visible = 1, recalculable = 1, edited = 1, backup_done = 0;
  int16_t precount = 0, postcount = 0, qvx_device = 0, dyno_type = 0, rollers = 1;
  int32_t rollers_array = 0;  // enabled calculators, four bits each
  int16_t this_is_grid = 0, this_is_simul = 0;
  int16_t record_accel = 1, chk_errors = 0, hp_recorded = 0, histo_ch = 49, delay_comp = 0;
  int32_t test_mode = 0;
  QString test_name, full_path, track, mac;
  int32_t pos_negative = -1, pos_coasting = -1, valid_losses_pos = 0, start_valid = 0, pos_view = -1;
  int8_t _awd_mode = 0, transmission = 0, has_corr_channels = 0, RecalculateCoast = 1, UsePolynomCoast = 0;
  int16_t static_loss_enabled = 0, disable_cell_coast = 0, braked_coasting_val = 0, UsePolynomHP = 0, EndReached = 0;
  float clutch_filter = 0;
  int16_t enable_eng_inertia = 0;
  float engine_inertia = 0;
  int16_t GPS_valid_data = 0;
  float wheel_diameter = 100;
  std::array<ChannelSeries*, 256> pChannels{};  // by key, for keys from 32 on
  QString debug_info;
  int16_t add_losses_test = 1;
};

// One test in memory: its header, its channels in the order of their keys, and all that its calculation keeps.
class DynoTest {
 public:
  explicit DynoTest(Engine& engine);
  ~DynoTest();
  DynoTest(const DynoTest&) = delete;
  DynoTest& operator=(const DynoTest&) = delete;

  bool IsLive() const { return header.this_is_grid && !header.this_is_simul; }
  bool IsLiveOrSimulation() const { return header.this_is_grid || header.this_is_simul; }

  // Items by number (TD_ENUM), as the interface reads and writes them.
  QVariant Item(int item) const;
  void Item(int item, const QVariant& value);

  // Channels.
  int FindCh(int key) const;                // index, -1 when absent
  ChannelSeries* ChannelOf(int key) const;  // null when absent
  int AddCh(int key, int32_t count, int beforeKey = 0);
  ChannelSeries* AddWithAttributes(int key, int32_t count, int beforeKey = 0);
  void CopyLiveAttributes(int key);
  void RemoveCh(int index);
  QVariant ChannelInfo(int index, int item) const;
  void ChannelInfo(int index, int item, const QVariant& value);
  void HideInternalChannels();

  // Samples.
  void StoreFrame(const float* frame);  // one value per key, 256 of them
  float DataMatrix(int32_t position, int channelIndex) const;
  void DataMatrix(int32_t position, int channelIndex, float value);
  float DataMatrixF(int32_t position, int channelIndex) const;
  void DataMatrixF(int32_t position, int channelIndex, float value);
  int32_t TestSize() const;
  void TestSize(int32_t size);
  void CopyRing(DynoTest& source, int32_t sourcePosition);  // 50 samples of another test to the start of this one

  // Files (the body after the text header).
  bool Save(const QString& fileName, const QByteArray& header);
  struct LoadResult {
    bool read = false;      // the body was read
    bool complete = false;  // and no sample was missing
  };
  LoadResult Load(const QString& fileName);

  // Calculation.
  void Process(int32_t position, int option);  // PROC_INIT starts anew, then one sample after the other
  void CalculatePower(int options);
  void RecomputeDelays();
  void InterpolateObd(int32_t end);  // slowly updated channels become smooth curves up to there
  void RecomputeRollers();
  int32_t DefaultRollersArray() const;
  float EffectiveRatio();

  // Histogram of the gear ratio, and averages over a range.
  static constexpr int histogramSize = 5000;
  float GetHisto() const { return histogramRatio; }
  float GetHistoV(int position) const;
  void UpdateHistogram(int32_t position);
  float Duration() const;
  void SpeedAverages(float from, float to);
  void TimeAverages(float from, float to);
  int32_t PositionAtSpeed(float speed) const;

  Engine& engine;
  TestDataT header;
  int16_t index = 0;      // in the list of stored tests
  int32_t posRecord = 0;  // the sample that the next frame writes
  int16_t selectedChannel = 0;
  float xRatio = 1;
  std::vector<std::unique_ptr<ChannelSeries>> channels;
  // [0] main roller and sum, [1]..[4] rollers 1 to 4
  std::array<RollerPowerCalc, 5> calculators{{{*this, 0}, {*this, 1}, {*this, 2}, {*this, 3}, {*this, 4}}};
  std::array<float, 20> lossesSpeed{}, lossesValue{};
  std::array<float, 27> knotSpeed{}, knotPower{};  // the smoothed power curve
  LossesFit lossesFit;
  std::vector<float> histogram;
  float histogramTop = 0, histogramRatio = 0;

 private:
  void Rebind();  // the channels that the calculators work on, and the maps by key
  std::array<int16_t, 256> indexOfKey;
};

}  // namespace engine
