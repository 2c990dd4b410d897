#pragma once

#include <QString>

namespace engine {

class Engine;

// What the computer's network adapters or its USB serial adapters offer (IPinfoType), as one text.
QString EnumIPs(int type);

// Closes the link, asks for a unit at this address and gives the address that answered, or an empty text. Everything
// stands still for half a second.
QString Broadcast(Engine& engine, const QString& address);

}  // namespace engine
