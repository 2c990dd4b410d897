#pragma once

#include <QByteArray>
#include <cstdint>

namespace engine {

// Which unit is connected, and what that model and firmware can do.
struct UnitIdentity {
  int16_t model = 0;  // DeviceModes
  int16_t lastModel = 0;
  int16_t firmware = 3;
  bool echoesCarryCheck = true;

  void ReadLine(const QByteArray& line);  // the unit's text lines tell model and firmware

  bool IsKnown() const { return model > 0 && firmware > 0; }            // the unit has told both
  bool SendsBareRecords() const { return model <= 3 && firmware < 5; }  // no frame around the channels
  bool SendsBlocks() const { return model >= 5; }
  bool HasPrescaler() const { return model == 1 || model == 3 || model == 4; }
  bool HasLpc() const { return !HasPrescaler(); }
  bool HasCells() const { return model > 1 && (model >= 3 || firmware >= 5); }
  bool HasCommands() const { return firmware >= 5 || (model != 1 && model != 3); }
  bool KnowsTeeth() const { return model >= 5 || (firmware >= 5 && model >= 3); }
  int BrakeOutputs() const;
  bool Takes(int commandKey) const;

 private:
  int16_t reportedModel = 0;  // by the first of two lines
  bool listsThermocouples = false;
};

}  // namespace engine
