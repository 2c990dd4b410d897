#pragma once

#include <cstdint>

// KLN_DLL: the ECU of a motorcycle. It knows no maker's K-line protocol yet: only its simulator opens. The host calls
// from one thread, whose events must run. Texts are Windows-1252, end with a 0 and are cut to `size`; their functions
// answer the length.
extern "C" {

void KLN_Reset();                 // closes, and chooses the first make
void KLN_Set_Make(int16_t make);  // a KlnMake; any other changes nothing
int16_t KLN_Open(int16_t port);   // 1 when opened
void KLN_Close();
int16_t KLN_Get_Status();  // a KlnStatus
int16_t KLN_Get_Status_txt(char* text, int32_t size);
int16_t KLN_Read_Response(char* text, int32_t what, int32_t size);  // klnEcuType; any other is empty

// Channels are numbered like the ECU channels of a test, with gaps. A slot never moves. It is a shared::ValueSlot:
// exactly 0 means "no data".
float* KLN_Get_Ch_Address(int16_t channel);  // null in a gap
float KLN_Get_Ch_Value(int16_t channel);
int16_t KLN_Get_Ch_Name(int16_t channel, char* name, char* unit, int32_t size);
}

namespace diaglib {

enum KlnMake : int16_t { KLN_SUZUKI, KLN_HONDA, KLN_KAWASAKI, KLN_API_TECH, KLN_YAMAHA, KLN_BMW };
constexpr const char* klnMakeNames[] = {"Suzuki", "Honda", "Kawasaki", "API Tech", "Yamaha", "BMW"};

enum KlnStatus : int16_t { KLN_REFUSED = -1, KLN_CLOSED = 0, KLN_CONNECTED = 1 };

constexpr int16_t klnSimulatorPort = 1000, klnChannels = 13;
constexpr int32_t klnEcuType = 2;

}  // namespace diaglib
