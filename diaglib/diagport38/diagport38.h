#pragma once

#include <cstdint>

// Diagport38: a vehicle's live values through an OBD-II adapter that speaks the ELM327 commands. The host calls from
// one thread and no call waits for the adapter: a worker thread talks to it. Texts are Windows-1252, end with a 0 and
// are cut to `size`; their functions answer the length.
extern "C" {

void OBDII_Reset();  // closes, and forgets the queries
void OBDII_Set_IP(const char* address, uint16_t port);
int16_t OBDII_Open(int16_t port);  // a number of platform/ports.h or an ObdPort; the status tells how it goes on
void OBDII_Close();
int16_t OBDII_Get_Status();  // an ObdStatus
int16_t OBDII_Get_Status_txt(char* text, int32_t size);
int16_t OBDII_Get_Protocol(char* text, int32_t size);  // as the adapter reports it, and a line feed

// Answers the slot, also of a query that is there already; -1 when the list is full or the request is refused. Without
// a request it is the PID of mode 01. A request is hex digits of a reading service (01, 21, 22); its answer, like that
// of a PID without a known scaling, is taken as one number.
int16_t OBDII_Add_Query(int16_t pid, const char* request);
void OBDII_Clear_Queries();

// A slot never moves. It is a shared::ValueSlot: exactly 0 means "no data".
float* OBDII_Get_PID_Address(int16_t slot);
float OBDII_Get_PID_Value(int16_t slot);
int16_t OBDII_Get_PID_Name(int16_t pid, char* name, char* unit, int32_t size);  // 0 when its scaling is not known
}

namespace diaglib {

enum ObdPort : int16_t { OBD_PORT_SIMULATOR = 1000, OBD_PORT_NETWORK = 1001, OBD_PORT_USB = 1002 };
constexpr uint16_t obdTcpPort = 35000;
constexpr int obdSlots = 48;

enum ObdStatus : int16_t {
  OBD_LOST = -2,  // after these two the host opens it again
  OBD_OPEN_FAILED = -1,
  OBD_CLOSED = 0,
  OBD_DATA = 1,
  OBD_CONNECTING = 2,
  OBD_ADAPTER_SILENT = 3,
  OBD_SEARCHING = 4,
  OBD_VEHICLE_SILENT = 5,
};

}  // namespace diaglib
