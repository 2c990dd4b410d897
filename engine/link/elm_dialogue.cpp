#include "engine/link/elm_dialogue.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>

#include "engine/link/hex_byte.h"
#include "shared/channel_keys.h"

namespace engine {

using namespace shared;

namespace {

struct Source {
  int pid, bytes, offset;
  float scale;
  int key;
};

// PIDs from 0x90 on carry values of the bench, which a vehicle does not have.
constexpr Source sources[] = {
    {0x04, 1, 0, 2.55f, CH_OBD_CALC_LOAD},
    {0x05, 1, 40, 1, CH_OBD_ENGINE_TEMP},
    {0x0C, 2, 0, 4, CH_OBD_ENGINE},
    {0x0B, 2, 0, 1, CH_OBD_INTAKE_AIR_PRES},
    {0x0D, 1, 0, 1, CH_OBD_SPEED_KMH},
    {0x0F, 1, 40, 1, CH_OBD_INTAKE_AIR_TEMP},
    {0x11, 1, 0, 2.55f, CH_OBD_THROTTLE},
    {0x1F, 1, 0, 10, CH_OBD_BATTERY},
    {0x90, 2, 0, 1, CH_ROLLER_M},
    {0x91, 2, 0, 2, CH_ENGINE},
    {0x92, 2, 0, 10, CH_POWER},
    {0x93, 2, 0, 10, CH_TORQUE},
    {0x95, 2, 0, 1, CH_CALC_RPM},
    {0x99, 2, 0, 10, CH_TERMO1},
    {0x9A, 2, 0, 100, CH_LAMBDA1},
};

// Which of the 31 PIDs after the base are there; the last bit tells of any later ones.
uint32_t SupportedAfter(int base) {
  uint32_t supported = 0;
  for (const Source& source : sources) {
    const int distance = source.pid - base;
    if (distance > 31) supported |= 1;
    if (distance >= 1 && distance <= 31) supported |= 1U << (32 - distance);
  }
  return supported;
}

int PairAt(const QByteArray& text, int position) {
  return text.size() >= position + 2 ? HexByte(text[position], text[position + 1]) : 0;
}

}  // namespace

QByteArray ElmDialogue::Reply(const QByteArray& request) {
  const int mode = PairAt(request, 0);
  if (mode == 0x01) return ReplyToPid(PairAt(request, 2));
  if (mode == 0x09) return "NO DATA\r>";  // a bench has no vehicle number
  return ReplyToCommand(request);
}

QByteArray ElmDialogue::ReplyToCommand(const QByteArray& request) {
  QByteArray command = request;
  const auto end = std::find_if(command.begin(), command.end(), [](char c) { return c == ' ' || c == ';'; });
  std::transform(command.begin(), end, command.begin(), [](char c) { return c >= 'a' && c <= 'z' ? c - 32 : c; });

  if (command == "ATZ\r") {
    spaces = true;
    headers = false;
    return "\r\nELM Simulator v1.0\n>";
  }
  if (command == "ATI\r") return "ELM Simulator v1.0\n>";
  if (command == "AT@1\r") return "Mirelco\n>";
  if (command == "ATRV\r") return "14.3V\n>";
  if (command == "ATDPN\r") return "6\n>";
  if (command == "ATDP\r") return "AUTO, ISO 15765-4 (CAN 11/500)\n>";
  if (command == "ATS0\r" || command == "ATS1\r") spaces = command[3] == '1';
  if (command == "ATH0\r" || command == "ATH1\r") headers = command[3] == '1';
  return "OK\n>";
}

QByteArray ElmDialogue::ReplyToPid(int pid) const {
  if (pid == 0x1C) return "411C06\r>";
  const auto answer = [&](int length, std::initializer_list<int> bytes, const char* end) {
    const QByteArray space = spaces ? " " : "";
    QByteArray text = headers ? "7E8 0" + QByteArray::number(length) + space : QByteArray();
    text += "41" + space + QByteArray(1, char(pid)).toHex().toUpper();
    for (const int byte : bytes) text += space + QByteArray(1, char(byte)).toHex().toUpper();
    return text + end;
  };

  if (pid <= 0x60 && pid % 0x20 == 0) {
    const uint32_t bits = SupportedAfter(pid);
    return answer(6, {int(bits >> 24), int(bits >> 16), int(bits >> 8), int(bits)}, "\n\r>");
  }
  const auto source = std::find_if(std::begin(sources), std::end(sources), [pid](auto& one) { return one.pid == pid; });
  if (source == std::end(sources)) return answer(6, {0}, "\r>");
  const float value = liveValue(source->key) * source->scale + static_cast<float>(source->offset);
  const auto whole = value > 0 && value < 1e18f ? static_cast<int64_t>(value) : 0;
  const int low = static_cast<int>(whole & 255), high = static_cast<int>(whole >> 8 & 255);
  return source->bytes == 2 ? answer(4, {high, low}, "\n>") : answer(3, {low}, "\n>");
}

}  // namespace engine
