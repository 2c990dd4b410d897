#pragma once

#include <QString>
#include <array>
#include <cstdint>

namespace engine {

class Engine;

// The unit's parameters as the PC knows them: what the unit sent last, what is in force here, and the limits, scales
// and names of all. They outlive the program in a backup file.
class UnitParamStore {
 public:
  static constexpr int firstKey = 160, lastKey = 252;

  explicit UnitParamStore(Engine& engine);
  ~UnitParamStore();
  UnitParamStore(const UnitParamStore&) = delete;
  UnitParamStore& operator=(const UnitParamStore&) = delete;

  float SetConfig(int16_t event, int16_t key, float value);  // CFG_TYPE
  float ReadConfig(int16_t item, int16_t key) const;
  static QString GetConfigName(int16_t key);

  float Current(int key) const;                 // the value in force, 0 when there is none
  bool IsLegacy() const;                        // a model 5 is set to work as the units before it
  static uint16_t ToRaw(int key, float value);  // as it travels
  static float FromRaw(int key, uint16_t raw);

 private:
  using Values = std::array<float, lastKey - firstKey + 1>;

  bool ReadBackup();
  void WriteBackup() const;

  Engine& engine;
  QString backupPath;
  Values received{}, current{};
  std::array<bool, lastKey - firstKey + 1> wasReceived{};
  bool transferOpen = false, backupValid = false;
};

}  // namespace engine
