#pragma once

#include <gtest/gtest.h>

#include <QWidget>

// Shows a window as small as it can be, as it opens and large, with each of its tabs. Fails on text that is cut off, on
// controls that overlap or leave their container, and on a window that a screen of 1366 x 768 can not hold:
//   EXPECT_TRUE(LooksRight(*Get<frmAbout>()));
// With TORVANE_PICTURES it keeps NAME.png, NAME-small.png, NAME-large.png and NAME-tabs-N.png; the name is the window's
// unless one is given. `overlays` names controls that lie over others on purpose. The window stays open, as it was.
testing::AssertionResult LooksRight(QWidget& window, const QString& name = {}, const QStringList& overlays = {});
