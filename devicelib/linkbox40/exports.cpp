#include "devicelib/linkbox40/library.h"

using namespace devicelib;

static Driver& Device(int32_t type) {
  return TheLibrary().Device(type);
}

int16_t COMM_Open_Connection(int32_t type, int16_t port, int16_t option) {
  return static_cast<int16_t>(Device(type).Open(port, option));
}

int16_t COMM_Close_Connection(int32_t type) {
  Device(type).Close();
  return 0;
}

int16_t COMM_Get_Status(int32_t type) {
  return static_cast<int16_t>(Device(type).Status());
}

int16_t COMM_Get_Status_txt(int32_t type, char* text) {
  const std::optional<QByteArray> words = Device(type).StatusText();
  if (!words || !text) return 0;
  const QByteArray fitting = words->left(statusTextSize - 1);
  qstrcpy(text, fitting.constData());
  return static_cast<int16_t>(fitting.size());
}

float COMM_Get_CH_Value(int32_t type, int16_t channel, int16_t* fresh) {
  const float value = Device(type).Value(channel, fresh);
  TheLibrary().log.WriteIfDue(TheLibrary().can.ecu);
  return value;
}

float* COMM_Get_CH_Address(int32_t type, int16_t channel) {
  return reinterpret_cast<float*>(Device(type).Slot(channel));
}

int32_t COMM_Get_CH_Raw(int32_t type, int16_t channel) {
  return Device(type).Raw(channel);
}

int16_t COMM_Get_CH_Timeout(int32_t type, int16_t channel) {
  return static_cast<int16_t>(Device(type).Timeout(channel));
}

int16_t COMM_Get_CH_Name(int32_t type, int16_t channel, char* name, char* unit) {
  const ChannelName* known = Device(type).Name(channel);
  if (!known) return 0;
  if (name) qstrcpy(name, known->name);
  if (unit) qstrcpy(unit, known->unit);
  return static_cast<int16_t>(qstrlen(known->name));
}

int16_t COMM_Set_CH_Attr(int32_t type, int16_t channel, int16_t attribute, float value, void* textOrAddress) {
  Device(type).SetAttribute(channel, attribute, value, textOrAddress);
  return 0;
}

float COMM_Get_CH_Attr(int32_t type, int16_t channel, int16_t attribute, char* text) {
  return Device(type).Attribute(channel, attribute, text);
}

int16_t COMM_Send_Command(int32_t type, int16_t command, int16_t value) {
  return static_cast<int16_t>(Device(type).Command(command, value));
}

int16_t COMM_Set_Baud_n_Refresh(int32_t type, int32_t baud, int16_t milliseconds) {
  Library& library = TheLibrary();
  const int period = std::max<int>(milliseconds, 20);
  if (type == DEV_MODBUS) {
    library.modbus.baud = baud;
    library.modbus.periodMs = period;
  } else if (type == DEV_CAN) {
    library.can.kbit = baud;
    library.can.periodMs = period;
  }
  return 0;
}

int16_t COMM_Set_IP(int32_t type, const char* address, uint16_t port) {
  if (type == DEV_MODBUS) return -1;
  if (type < DEV_MODBUS_TCP1 || type > DEV_MODBUS_TCP4 || !address) return 0;
  TheLibrary().modbus.links[1 + type - DEV_MODBUS_TCP1].SetAddress(QString::fromLatin1(address), port);
  return 1;
}

int16_t COMM_Send_Raw(int32_t type, uint32_t id, const uint8_t* data, int16_t length) {
  if (type != DEV_CAN) return 0;
  if (const auto frame = CanFrame::Of(id, data, length)) TheLibrary().can.Send(*frame);
  return 0;
}

int16_t COMM_Read_Raw(int32_t type, uint32_t* id, uint8_t* data, uint8_t* extended) {
  if (type != DEV_CAN || !id || !data) return 0;
  const std::optional<CanFrame> frame = TheLibrary().can.Receive();
  if (!frame) return 0;
  *id = frame->id;
  std::copy_n(frame->data.begin(), frame->length, data);
  if (extended) *extended = frame->extended;
  return static_cast<int16_t>(frame->length);
}

int16_t COMM_Get_Max_Interface(int32_t type) {
  return type == DEV_CAN ? CAN_CANVIA : 0;
}

int16_t COMM_Set_Send_Queue(int32_t, int16_t) {
  return 0;
}

float COMM_Get_Cycle_Time_ms(int32_t type) {
  return type == DEV_CAN_ECU ? TheLibrary().can.CycleMs() : 0;
}

int16_t COMM_Set_Log_File(int32_t, const char* path) {
  TheLibrary().log.Open(QFile::decodeName(path));
  return 0;
}

int16_t* COMM_Get_Addr(int16_t* flag) {
  if (flag) *flag |= 1;
  return flag;
}
