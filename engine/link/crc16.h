#pragma once

#include <QByteArrayView>
#include <cstdint>

namespace engine {

// The 16-bit checksum of the unit's block frames (Direct) and of the parameter backup (Reflected).
class Crc16 {
 public:
  enum Form { Direct, Reflected };
  explicit Crc16(Form form) : form(form) {}

  // Both forms carry on over several calls. The reflected form turns its register around at the end of each, so that
  // the result depends on how the bytes are parted.
  uint16_t Update(QByteArrayView bytes);
  uint16_t Value() const { return value; }

 private:
  Form form;
  uint16_t value = 0;
};

}  // namespace engine
