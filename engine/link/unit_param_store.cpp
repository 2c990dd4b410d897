#include "engine/link/unit_param_store.h"

#include <QFile>
#include <QtEndian>
#include <algorithm>
#include <cmath>

#include "engine/data/dyno_test.h"
#include "engine/engine.h"
#include "engine/link/crc16.h"
#include "engine/link/numbers.h"
#include "engine/link/unit_param_table.h"
#include "engine/trace.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/config_exchange.h"
#include "shared/unit_commands.h"

using namespace shared;

namespace engine {

namespace {

constexpr int16_t endMark = 255;

bool IsStored(int key) {
  return key >= UnitParamStore::firstKey && key <= UnitParamStore::lastKey;
}
size_t Index(int key) {
  return static_cast<size_t>(key - UnitParamStore::firstKey);
}

template <typename T>
void Append(QByteArray& bytes, T value) {
  value = qToLittleEndian(value);
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

}  // namespace

UnitParamStore::UnitParamStore(Engine& engine)
    : engine(engine), backupPath(platform::DataFolder() + "pid_config40.ini"), backupValid(ReadBackup()) {}

UnitParamStore::~UnitParamStore() {
  if (backupValid) WriteBackup();
}

float UnitParamStore::SetConfig(int16_t event, int16_t key, float value) {
  switch (event) {
    case CFG_START_OF_FRAME:
      transferOpen = true;
      received.fill(0);
      wasReceived.fill(false);
      break;
    case CFG_END_OF_FRAME_OK:
      if (!transferOpen) break;
      current = received;
      transferOpen = false;
      backupValid = true;
      break;
    case CFG_END_OF_FRAME_NOK:
      transferOpen = false;
      received = current;
      break;
    case CFG_TEMP_VALUE:
      if (!IsStored(key)) break;
      received[Index(key)] = value;
      wasReceived[Index(key)] = true;
      break;
    case CFG_CURR_VALUE: {
      if (!IsStored(key)) break;
      const UnitParam& param = *FindUnitParam(key);
      if (param.max > 0) value = std::min(value, param.max);
      if (param.min > 0) value = std::max(value, param.min);
      if (!param.isSigned) value = std::max(value, 0.f);
      if (key == CMD_APPROX && engine.Live().header.qvx_device <= 4) value = 0;
      return current[Index(key)] = value;
    }
  }
  return value;
}

float UnitParamStore::ReadConfig(int16_t item, int16_t key) const {
  const int stored = key | 0x80;
  if (!IsStored(stored)) return 0;
  const UnitParam& param = *FindUnitParam(stored);
  const float value = [&]() -> float {
    switch (item) {
      case CFG_TEMP_VALUE:
        return received[Index(stored)];
      case CFG_CURR_VALUE:
        return current[Index(stored)];
      case CFG_GET_MIN:
        return param.min;
      case CFG_GET_MAX:
        return param.max == 0 ? param.scale * 32767 : param.max;
      case CFG_GET_DECS:
        return param.decimals;
      case CFG_GET_ACCURACY:
        return static_cast<float>(param.accuracy) * param.scale;
      case CFG_GET_IS_CONFIG:
        return param.firstModel;
      case CFG_GET_IS_AVAIL:
        return wasReceived[Index(stored)];
      default:
        return 0;
    }
  }();
  return value <= -999999 ? 0 : std::min(value, 999999.f);
}

QString UnitParamStore::GetConfigName(int16_t key) {
  const UnitParam* param = FindUnitParam(key);
  return param ? QString::fromLatin1(param->name) : QString();
}

float UnitParamStore::Current(int key) const {
  return IsStored(key) ? current[Index(key)] : 0;
}

bool UnitParamStore::IsLegacy() const {
  return (Whole(Current(CMD_QVX_OPTIONS2)) & 1) == 0;
}

uint16_t UnitParamStore::ToRaw(int key, float value) {
  const UnitParam* param = FindUnitParam(key);
  if (!param) return static_cast<uint16_t>(Whole(value));
  const int64_t raw = Whole(value / param->scale + 0.5f);
  if (param->isSigned) return static_cast<uint16_t>(std::clamp<int64_t>(raw, -32767, 32767));
  return static_cast<uint16_t>(std::min<int64_t>(std::abs(raw), 65535));
}

float UnitParamStore::FromRaw(int key, uint16_t raw) {
  const UnitParam* param = FindUnitParam(key);
  if (!param) return raw;
  return param->scale * (param->isSigned ? static_cast<float>(static_cast<int16_t>(raw)) : static_cast<float>(raw));
}

// Records of key and value, then an end mark and the check. The values are kept as received ones: what is in force is
// for the program to say.
bool UnitParamStore::ReadBackup() {
  const QByteArray file = platform::ReadFile(backupPath);
  if (file.isNull()) return false;
  SetConfig(CFG_START_OF_FRAME, 0, 0);
  Crc16 crc(Crc16::Reflected);
  for (qsizetype at = 0; at + 6 <= file.size(); at += 6) {
    const char* record = file.constData() + at;
    const auto key = qFromLittleEndian<int16_t>(record);
    if (key == endMark) {
      if (qFromLittleEndian<uint16_t>(record + 2) != crc.Value()) break;
      transferOpen = false;
      return true;
    }
    crc.Update({record, 2});
    crc.Update({record + 2, 4});
    // Relays start off, whatever they were.
    SetConfig(CFG_TEMP_VALUE, key, key == CMD_RELAYS ? 0 : qFromLittleEndian<float>(record + 2));
  }
  SetConfig(CFG_END_OF_FRAME_NOK, 0, 0);
  return false;
}

void UnitParamStore::WriteBackup() const {
  QByteArray file;
  Crc16 crc(Crc16::Reflected);
  for (int16_t key = firstKey; key <= lastKey; ++key) {
    const qsizetype at = file.size();
    Append(file, key);
    Append(file, ReadConfig(CFG_CURR_VALUE, key));
    crc.Update(QByteArrayView(file).sliced(at, 2));
    crc.Update(QByteArrayView(file).sliced(at + 2, 4));
  }
  Append(file, endMark);
  Append(file, crc.Value());
  Append(file, uint16_t{0});
  QString error;
  if (!platform::WriteFile(backupPath, file, &error)) qCWarning(trace) << backupPath << error;
}

}  // namespace engine
