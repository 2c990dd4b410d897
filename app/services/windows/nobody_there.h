#pragma once

#include <QGuiApplication>

namespace app {

// For a test that answers the real boxes and dialogs itself.
inline bool IsOperatorPlayed = false;

// A question that nobody can see must not wait for an answer.
inline bool IsNobodyThere() {
  return !IsOperatorPlayed && QGuiApplication::platformName() == "offscreen";
}

}  // namespace app
