#pragma once

#include <gtest/gtest.h>

#include "app/channels/channels.h"
#include "app/config/config.h"
#include "app/services/services.h"
#include "platform/files.h"
#include "platform/places.h"
#include "shared/channel_fields.h"
#include "shared/channel_keys.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"

// A new installation: no settings yet, and the channels as the engine makes them.
struct LiveTable : testing::Test {
  LiveTable() {
    platform::Settings().DeleteApplication(app::settingsOwner);
    app::Config = {};
    app::DisconnectHooks();
    app::ConnectionState = app::LINK_DOWN;
    Restart();
  }

  // The program ends and starts again.
  void Restart() {
    control = std::make_unique<engine::QVView41>();
    app::EngineControl = control.get();
    app::LoadChannelSettings();
  }

  QVariant Get(int key, int item) const { return control->GchKey(key, item); }
  float Number(int key, int item) const { return Get(key, item).toFloat(); }
  void Set(int key, int item, const QVariant& value) { control->GchKey(key, item, value); }

  static QString Stored(const QString& section, const QString& key) {
    return platform::Settings().Get(app::settingsOwner, section, key, "(none)");
  }
  static void Store(const QString& section, const QString& key, const QString& value) {
    platform::Settings().Set(app::settingsOwner, section, key, value);
  }

  std::unique_ptr<engine::QVView41> control;
};
