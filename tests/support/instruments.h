// What the instruments around the bench say, for the peers of peers.h:
//   peers::SerialPeer station(3);
//   station.Answer("D", peers::WeatherLine(25.4, 40, 1013.25));
#pragma once

#include <QtEndian>
#include <map>

#include "shared/crc.h"
#include "tests/support/peers.h"

namespace peers {

template <class Number>
QByteArray HighFirst(Number number) {
  QByteArray bytes(sizeof number, 0);
  qToBigEndian(number, bytes.data());
  return bytes;
}

// The answer to "D".
inline QByteArray WeatherLine(double celsius, double humidity, double millibar) {
  return QString("#%1,082.28,%2,078.60,%3,000001,0$\r\n")
      .arg(humidity, 0, 'f', 2)
      .arg(celsius, 0, 'f', 1)
      .arg(qRound(millibar * 100), 6, 10, QChar('0'))
      .toLatin1();
}

// The answer to "C\r\n".
inline QByteArray InfraredAnswer(double celsius) {
  return "C\r\n>" + QByteArray::number(celsius, 'f', 1) + "\r\n";
}

// A reply of a gas analyser with the framed protocol; status 2 is ready.
inline QByteArray GasFrame(double co, double co2, double o2, int hc, double nox, uint8_t status = 2) {
  return Hex("01 0F") + HighFirst(status) + Hex("00 00 00") + HighFirst<uint16_t>(qRound(co2 * 100)) +
         HighFirst<uint16_t>(qRound(co * 1000)) + HighFirst<int32_t>(hc) + HighFirst<uint16_t>(qRound(o2 * 100)) +
         HighFirst<uint16_t>(qRound(nox * 100)) + Hex("06");
}

inline QByteArray MotorPacket(const QByteArray& payload) {
  return Hex("02") + HighFirst<uint8_t>(payload.size()) + payload + HighFirst(shared::xmodemCrc.Of(payload)) +
         Hex("03");
}

// Frames of the MODBUS serial bus and of the fan inverter.
inline QByteArray WithCrc(const QByteArray& frame) {
  return frame + HighFirst(qbswap(shared::modbusCrc.Of(frame)));
}

// Slaves that answer reading requests, on the serial bus or on TCP: peer.Answer(std::ref(slaves)).
struct ModbusSlaves {
  std::map<int, std::map<int, uint16_t>> registers;  // by unit and address; other units are silent

  QByteArray operator()(const QByteArray& request) const {
    const bool onTcp = request.size() == 12;
    if (!onTcp && (request.size() != 8 || WithCrc(request.first(6)) != request)) return {};
    const QByteArray body = onTcp ? request.last(6) : request.first(6);
    const auto slave = registers.find(static_cast<uint8_t>(body[0]));
    if (slave == registers.end()) return {};
    const int first = qFromBigEndian<uint16_t>(body.data() + 2), count = qFromBigEndian<uint16_t>(body.data() + 4);
    QByteArray reply = body.first(2) + HighFirst<uint8_t>(2 * count);
    for (int address = first; address < first + count; ++address) {
      if (!slave->second.contains(address)) {
        reply = body.first(1) + HighFirst<uint8_t>(body[1] | 0x80) + Hex("02");
        break;
      }
      reply += HighFirst(slave->second.at(address));
    }
    return onTcp ? request.first(4) + HighFirst<uint16_t>(reply.size()) + reply : WithCrc(reply);
  }
};

}  // namespace peers
