#pragma once

#include <QString>
#include <cstdint>

class QWidget;

namespace engine {

// Small services that the engine's interface offers to the program.

// Paints the background of a window in a colour (0x00BBGGRR), from then on shared by all windows treated so.
// Answers 0 for a window that was treated before.
intptr_t SubClass(QWidget* window, uint32_t colour);

int16_t RecycleBin(const QString& fileName);                        // 1 when the file went to the recycle bin
int16_t InetGetFile(const QString& url, const QString& localFile);  // 0 when the whole file arrived
float GetTimer();                                                   // seconds, from 0 again after 16777.216

}  // namespace engine
