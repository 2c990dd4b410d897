#pragma once

#include <cstdint>

#include "shared/slot.h"

// Linkbox40: the instruments around the bench. The host names a device by its ExtDeviceType and calls from one thread,
// whose events must run: the devices are polled on timers. An unknown device or channel answers 0 or null. Nothing is
// shown; what is still open when the application ends is closed.
//
// A value's slot never moves. Exactly 0 in it means "no data": a measured 0 is the smallest normal float. A device that
// falls silent or is unplugged has no data within about a second, a channel of DEV_CAN_ECU that comes more slowly after
// three of its pauses; an unplugged device is closed, and only a weather station opens itself again.
extern "C" {

// `port` is a number of platform/ports.h or an ExtPort; for DEV_CAN it is the adapter's channel. `option` is the
// GasProtocol or the CanAdapterKind. Not 0 when opened. Only a network port makes it wait, 3 s at most, unless the
// option is DEV_CONNECT_IN_BACKGROUND: it answers 0 then, and the status tells when the device is open.
int16_t COMM_Open_Connection(int32_t type, int16_t port, int16_t option);
int16_t COMM_Close_Connection(int32_t type);            // a weather station comes back until it is opened with port 0
int16_t COMM_Get_Status(int32_t type);                  // an ExtStatus
int16_t COMM_Get_Status_txt(int32_t type, char* text);  // gas analyser, MODBUS and CAN; answers the length

// `fresh` may be null. Weather stations and DEV_CAN_ANALOG tell whether the value is new, and take that mark off.
float COMM_Get_CH_Value(int32_t type, int16_t channel, int16_t* fresh);
float* COMM_Get_CH_Address(int32_t type, int16_t channel);  // see ChannelSlot
int32_t COMM_Get_CH_Raw(int32_t type, int16_t channel);
int16_t COMM_Get_CH_Timeout(int32_t type, int16_t channel);  // 0 when the channel's module of 8 has fallen silent

// Power supply and motor controller; Windows-1252, either may be null. Answers the length of the name.
int16_t COMM_Get_CH_Name(int32_t type, int16_t channel, char* name, char* unit);

// `attribute` is an ExtAttribute. The PID unit takes its PidAttribute as `channel`.
int16_t COMM_Set_CH_Attr(int32_t type, int16_t channel, int16_t attribute, float value, void* textOrAddress);
float COMM_Get_CH_Attr(int32_t type, int16_t channel, int16_t attribute, char* text);  // the CAN sets, the PID unit

int16_t COMM_Send_Command(int32_t type, int16_t command, int16_t value);

// For the next open. DEV_MODBUS: baud and period of all five links (9600, 100). DEV_CAN: kbit/s and period (250, 20).
int16_t COMM_Set_Baud_n_Refresh(int32_t type, int32_t baud, int16_t milliseconds);
int16_t COMM_Set_IP(int32_t type, const char* address, uint16_t port);  // MODBUS TCP modules; 1 when stored

// Single frames on DEV_CAN. Reading answers the length, 0 when none waits; it needs ECU_RECEPTION off.
int16_t COMM_Send_Raw(int32_t type, uint32_t id, const uint8_t* data, int16_t length);
int16_t COMM_Read_Raw(int32_t type, uint32_t* id, uint8_t* data, uint8_t* extended);
int16_t COMM_Get_Max_Interface(int32_t type);             // DEV_CAN: the number of adapter kinds
int16_t COMM_Set_Send_Queue(int32_t type, int16_t size);  // frames leave at once: it has no effect
float COMM_Get_Cycle_Time_ms(int32_t type);               // DEV_CAN_ECU: how long the last poll took

// From now on COMM_Get_CH_Value writes the ECU channels to this file, a line a second.
int16_t COMM_Set_Log_File(int32_t ignored, const char* path);

int16_t* COMM_Get_Addr(int16_t* flag);  // sets its lowest bit and gives it back
}

namespace devicelib {

enum ExtDeviceType : int32_t {
  DEV_INFRARED1 = 0,  // one temperature each, on any channel: -1 while closed
  DEV_INFRARED2 = 1,
  DEV_INFRARED3 = 2,
  DEV_GAS_ANALYSER = 3,
  DEV_POWER_SUPPLY = 4,
  DEV_WEATHER1 = 6,
  DEV_MODBUS = 7,  // the serial bus, link 0; it holds the definitions and values of all links
  DEV_CAN = 8,
  DEV_CAN_ANALOG = 9,  // these two are decoded from the frames of DEV_CAN
  DEV_CAN_ECU = 10,
  DEV_PID_UNIT = 11,
  DEV_FAN_INVERTER = 12,
  DEV_MOTOR_CONTROLLER = 13,
  DEV_WEATHER2 = 14,
  DEV_THROTTLE_BOX = 15,  // any port but none and the simulator is the real box; closed by itself means unplugged
  DEV_MODBUS_TCP1 = 16,   // links 1 to 4; they stay DEV_DATA while silent, their channels tell
  DEV_MODBUS_TCP2 = 17,
  DEV_MODBUS_TCP3 = 18,
  DEV_MODBUS_TCP4 = 19,
};

enum ExtPort : int16_t {
  DEV_PORT_NONE = 0,
  DEV_PORT_SIMULATOR = 1000,
  DEV_PORT_NETWORK = 1001,
  DEV_PORT_USB = 1002,  // the maker's own cable of a weather station or an infrared sensor
};

constexpr int16_t DEV_CONNECT_IN_BACKGROUND = -1;

enum ExtStatus : int16_t {
  DEV_OPEN_FAILED = -2,      // CAN only
  DEV_UNKNOWN_ADAPTER = -1,  // CAN only
  DEV_CLOSED = 0,
  DEV_DATA = 1,
  DEV_NO_DATA = 2,
};

// Room that the host's buffers need, with the closing 0.
constexpr int statusTextSize = 50, channelNameSize = 14, channelUnitSize = 4;

constexpr int gasChannels = 6, supplyChannels = 10, motorChannels = 10, throttleBoxChannels = 7;
constexpr int modbusChannels = 32, modbusLinks = 5, canAnalogChannels = 32, ecuChannels = 48, channelsPerModule = 8;

enum ExtAttribute : int16_t {
  // Rules of DEV_CAN_ECU. The first open of DEV_CAN, and one with another kind of adapter, clears the identifiers of
  // rules 13 to 47 and the attributes of DEV_CAN_ANALOG: set them afterwards.
  ATTR_ID = 0,          // 0 not in use, below 0 ends the list; CANopen: the index
  ATTR_START_BYTE = 1,  // CANopen: the sub-index
  ATTR_SIZE = 2,        // bytes: 1, 2, 4, or 0 for a bit field; MODBUS: 2 or 4
  ATTR_SIGNED = 4,      // also DEV_CAN_ANALOG
  ATTR_NAME = 5,        // 9 characters
  ATTR_UNIT = 6,        // 3 characters
  ATTR_SPARE = 7,
  ATTR_SCALE = 8,   // also MODBUS, DEV_CAN_ANALOG, motor controller and throttle box; at first 0 in rules
  ATTR_OFFSET = 9,  // also MODBUS, DEV_CAN_ANALOG, weather stations and throttle box
  ATTR_MULTIPLEXER = 10,
  ATTR_ID_HIGH = 11,  // 29 bits do not fit a float
  ATTR_ID_LOW = 12,
  ATTR_START_BIT = 13,
  ATTR_BIT_LENGTH = 14,
  ATTR_BYTE_ORDER = 15,  // an EcuByteOrder

  ATTR_STEP = 16,  // levers of the throttle box

  // Definitions of DEV_MODBUS, with size, name, unit, spare, scale and offset. A reply fills the definition's channel
  // and those after it.
  ATTR_SLAVE = 0,  // 0 not in use
  ATTR_REGISTER = 1,
  ATTR_REGISTER_COUNT = 3,
  ATTR_FUNCTION = 4,
  ATTR_LINK = 17,
};

enum WeatherChannel : int16_t {
  WEATHER_NEXT_BYTE = -1,
  WEATHER_TEMPERATURE = 0,
  WEATHER_HUMIDITY = 1,
  WEATHER_PRESSURE = 2,
  WEATHER_STATION_FLAG = 3,
  WEATHER_SILENCE = 4,  // -6 after a good line, one more for each second without; at 0 the port is opened anew
};

enum GasProtocol : int16_t { GAS_FRAMED = 0, GAS_WORD_SUM = 1, GAS_BYTE_SUM = 2 };
enum GasChannel : int16_t { GAS_CO, GAS_CO2, GAS_O2, GAS_HC, GAS_LAMBDA, GAS_NOX };
enum GasCommand : int16_t { GAS_STOP = 0, GAS_START = 1, GAS_ZERO = 2 };

// The last three are answers to commands: each is read once, and is -1 then.
enum SupplyChannel : int16_t {
  SUPPLY_TARGET,
  SUPPLY_CURRENT,
  SUPPLY_BUS_VOLTAGE,
  SUPPLY_PWM,
  SUPPLY_TEMPERATURE,
  SUPPLY_OUTPUT_VOLTAGE,
  SUPPLY_TIME,
  SUPPLY_MAX_VOLTAGE,
  SUPPLY_MAX_CURRENT,
  SUPPLY_CAN_BASE,
};

enum ModbusCommand : int16_t { MODBUS_POLL = 4 };  // value 1 starts polling; ignored while no link is open

// Kinds 1, 3 and 4 are all the computer's first CAN interface. The serial adapter's channel is its port number, or 0
// for the one described as "CANUSB".
enum CanAdapterKind : int16_t { CAN_NO_ADAPTER = 0, CAN_QM_USB = 1, CAN_SERIAL = 2, CAN_PCAN = 3, CAN_CANVIA = 4 };
constexpr int16_t canSimulatorChannel = 256;  // and above, with any kind but none

// Commands of DEV_CAN_ECU.
enum EcuSetting : int16_t {
  ECU_RECEPTION = 1,   // on at first; off, no frame is read for either set
  ECU_BYTE_ORDER = 2,  // of rules that have none
  ECU_MULTIPLEXED = 3,
  ECU_CANOPEN = 4,
  ECU_CANOPEN_NODE = 5,
  ECU_CANOPEN_ASKING = 6,
  ECU_SEND_THROTTLE = 7,
  ECU_MULTIPLEXER_BYTE = 8,
};
enum EcuByteOrder : int16_t { ECU_DEFAULT_ORDER = 0, ECU_LOW_FIRST = 1, ECU_HIGH_FIRST = 2 };
enum EcuChannel : int16_t {
  ECU_HIGHEST_ID = -2,  // with ATTR_ID: the window of identifiers, when neither is 0
  ECU_LOWEST_ID = -1,
  ECU_THROTTLE = 47,  // the host writes this slot, and its rule says how it is sent
};

// Beside these it takes the unit's keys CMD_RAMP_RATE, CMD_TD, CMD_MIN_RPM, CMD_MAX_RPM, CMD_TI, CMD_MODE and CMD_KP.
enum PidAttribute : int16_t {
  PID_INTEGRAL = 0,
  PID_DERIVATIVE = 1,
  PID_OUTPUT = 2,
  PID_MEASURED_ADDRESS = 3,  // floats of the host, which outlive the open unit; a ramp writes the setpoint
  PID_SETPOINT_ADDRESS = 4,
};
enum PidCommand : int16_t { PID_HOLD_OFF = 0 };  // output 0 for 0.8 s

// Each frame to the inverter takes 30 ms. Its channels are asked for in the call: -1 without a good answer.
enum InverterCommand : int16_t {
  INVERTER_PARAMETER_DATA = 0,  // remembered for the next INVERTER_WRITE_PARAMETER
  INVERTER_READ_PARAMETER = 1,
  INVERTER_WRITE_PARAMETER = 2,
  INVERTER_CONTROL = 3,
  INVERTER_READ_STATUS = 4,
  INVERTER_FREQUENCY = 5,  // in 0.01 Hz
};
constexpr int16_t InverterParameterChannel(int parameter) {
  return static_cast<int16_t>(0x8000 | parameter);
}

enum MotorCommand : int16_t { MOTOR_VALUES = 4, MOTOR_DUTY = 5 };  // 1000 is full duty
enum MotorChannel : int16_t {
  MOTOR_FAULT,
  MOTOR_ERPM,
  MOTOR_TEMPERATURE,
  MOTOR_CURRENT,
  MOTOR_INPUT_CURRENT,
  MOTOR_DUTY_CYCLE,
  MOTOR_INPUT_VOLTAGE,
  MOTOR_MOSFET_TEMPERATURE,
  MOTOR_AMPERE_HOURS,
  MOTOR_POSITION,
};

enum ThrottleBoxChannel : int16_t {
  BOX_LEVER1,
  BOX_LEVER2,
  BOX_LEVER3,
  BOX_SWITCH1,
  BOX_SWITCH2,
  BOX_SWITCH3,
  BOX_KEYS
};

// COMM_Get_CH_Address as the engine takes it.
inline shared::ValueSlot* ChannelSlot(int32_t type, int channel) {
  return reinterpret_cast<shared::ValueSlot*>(COMM_Get_CH_Address(type, static_cast<int16_t>(channel)));
}

}  // namespace devicelib
