#pragma once

namespace shared {

// Events and items of the unit's parameter store.
enum CFG_TYPE : int {
  CFG_START_OF_FRAME = 0,
  CFG_END_OF_FRAME_OK = 1,   // take the received values as current
  CFG_END_OF_FRAME_NOK = 2,  // drop them
  CFG_TEMP_VALUE = 3,        // received from the unit
  CFG_CURR_VALUE = 4,        // valid on this side
  CFG_GET_MIN = 5,
  CFG_GET_MAX = 6,
  CFG_GET_DECS = 7,
  CFG_GET_ACCURACY = 8,
  CFG_GET_IS_CONFIG = 9,  // 0, or the lowest unit model that has the parameter
  CFG_GET_IS_AVAIL = 10,  // the connected unit has sent it
};

// Items of the unit's extended configuration; up to 6 the value is also the payload's length.
enum CONFIG_ID : int {
  CFG_DHCP = 1,
  CFG_PORT = 2,
  CFG_IP = 4,
  CFG_MAC = 6,
  CFG_AUTHEN = 16,  // up to 31
  CFG_SERIAL = 32,
  CFG_BRAKE_TABLE_CMD = 33,
  CFG_CAN_TX_CMD = 144,  // plus the number of data bytes
};

// Fields of a CAN channel definition.
enum CAN_FIELD : int {
  CAN_Word = 0,  // the fields from CAN_Ch_Enabled on, packed
  CAN_ID = 1,
  CAN_Bus = 2,  // not stored
  CAN_Ch_Enabled = 3,
  CAN_Data_Position = 4,
  CAN_DataSize = 5,
  CAN_BigEndian = 6,
  CAN_Shift = 7,
  CAN_Scale = 8,
};

// What to list of the computer's network adapters.
enum IPinfoType : int {
  IP_INF_BROADCAST = 0,
  IP_INF_IP_ACTUAL = 1,
  IP_INF_MAC = 2,
  IP_INF_MAC_DESC = 3,
  IP_INF_FTDI = 1000,  // USB serial adapters instead
};

}  // namespace shared
