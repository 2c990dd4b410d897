#pragma once

#include <QString>
#include <cstdint>

namespace engine {

class Engine;

// The unit's parameters as the PC knows them: current and temporary values, limits, scales; their exchange with the
// unit, and the backup file.
class UnitParamStore {
 public:
  explicit UnitParamStore(Engine& engine);
  ~UnitParamStore();

  float SetConfig(int16_t event, int16_t key, float value);
  float ReadConfig(int16_t event, int16_t key) const;
  QString GetConfigName(int16_t key) const;

  float Current(int key) const;               // the value in force, 0 when there is none
  uint16_t ToRaw(int key, float value) const;  // as it travels
  float FromRaw(int key, uint16_t raw) const;

 private:
  struct Data;
  Engine& engine;
  Data* data;
};

}  // namespace engine
