// The headers of Qt, GoogleTest and the standard library that the quick build compiles once.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTest>
#include <QtNetwork>
#include <QtWidgets>
