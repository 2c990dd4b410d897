#pragma once

#include <QString>
#include <QWidget>
#include <cstdint>
#include <span>

#include "gauge/dialix41.h"

namespace app {

// Gauges that update themselves read the engine's live values by address, which only a connected unit fills.
extern int16_t GaugeSuspendFlag;  // not 0: no bound gauge draws

void BindGaugeChannel(gauge::Dialix41* gauge, int slot, int key);
void BindGaugePeekAddresses(QWidget* window, bool clear);  // anew for all gauges of a window, by the keys they have

// A number that shows one channel, its key in hexadecimal; empty switches the gauge off.
void ConfigureChannelGauge(const QString& key, gauge::Dialix41* gauge);

void TakeChannelUnit(gauge::Dialix41* gauge);      // scale, offset and unit text of what it shows
void TakeChannelWarnings(gauge::Dialix41* gauge);  // the limits of its channel

// Gauges of roller channels show revolutions with Option 0 and vehicle speed with Option 1, up to the bound of the
// channel, if it has one; others stay as they are.
void ConfigureRollerGauge(gauge::Dialix41* gauge);
void ConfigureRollerGauges(std::span<gauge::Dialix41* const> gauges);

void EnableFormGauges(QWidget* window, bool enabled);
void EnableGaugesOnForms(bool enabled);  // of the gauges window, the PID monitor and the main window

// Takes scales from the channels: flag 1 of power, 2 of torque gauges; 0 all gauges, with their captions and units.
void ApplyFormGaugeScales(QWidget* window, int flags);
void UpdateGaugeScales(int flags);  // of the same three windows

}  // namespace app
