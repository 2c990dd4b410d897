#pragma once

#include <QString>

// Keeps each source as its settings say: opens it, and opens it again when it has gone.
namespace app {

bool RunIsOn();  // from Start to the end of the test; changed settings wait for that

void StartSource(int source);  // from now on it is kept open
void StopSource(int source);
bool IsSourceStarted(int source);
bool TendSource(int source);  // one step, at every tick and after a change of settings; true when it opened or closed

bool IsSourceChosen(int source);
bool IsSourceOpen(int source);
int OpenedPort(int source);  // 0 while none is chosen

struct SourceStatus {
  enum Level { Off, Ready, Waiting, Failed } level = Off;
  QString text;
};
SourceStatus StatusOfSource(int source);
QString SourceName(int source);

void SendObdiiQueries();
int ObdiiSlot(size_t query);  // -1 for one that the library has refused
void SendDefinitions();       // CAN rules and MODBUS definitions

}  // namespace app
