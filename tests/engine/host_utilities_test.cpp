/*
 * Helpers that reach outside the program are tried on real surroundings: a small web server on the
 * local machine, a temporary folder with its own recycle bin, real windows and a clock that can be
 * put forward. Mind the results: InetGetFile gives 0 for success, RecycleBin gives 1.
 */
#include "engine/control/host_utilities.h"

#include <gtest/gtest.h>

#include <QTabWidget>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

#include "platform/clock.h"
#include "platform/files.h"

using namespace engine;

namespace {

// Gives every request the same reply and hangs up.
struct WebSite {
  explicit WebSite(const QByteArray& reply) {
    server.listen(QHostAddress::LocalHost);
    // The reply is captured by value, as the constructor's argument is gone by the time a client
    // connects.
    QObject::connect(&server, &QTcpServer::newConnection, [this, reply] {
      QTcpSocket* client = server.nextPendingConnection();
      QObject::connect(client, &QTcpSocket::readyRead, client, [client, reply] {
        // A blank line ends the header of an HTTP request; nothing is sent before it.
        if (!client->readAll().contains("\r\n\r\n")) return;
        client->write(reply);
        client->disconnectFromHost();
      });
    });
  }
  QString Address() const { return QString("http://127.0.0.1:%1/file").arg(server.serverPort()); }
  QTcpServer server;
};

TEST(InetGetFile, KeepsOnlyWholeFiles) {
  QTemporaryDir folder;
  const QString file = folder.filePath("update.txt");
  const QByteArray body(3000, 'x'), length = "Content-Length: 3000\r\n\r\n";
  ASSERT_TRUE(platform::WriteFile(file, "old"));

  // The server is a temporary and lives to the end of the whole expression, so it is there during
  // the download. It announces 3000 bytes and hangs up after 1000.
  EXPECT_EQ(InetGetFile(WebSite("HTTP/1.1 200 OK\r\n" + length + body.left(1000)).Address(), file), 1);
  EXPECT_EQ(InetGetFile(WebSite("HTTP/1.1 404 Gone\r\n" + length + body).Address(), file), 1);
  EXPECT_EQ(InetGetFile("file://" + file, file), 1);
  // None of the three failures may touch the file that was there before.
  EXPECT_EQ(platform::ReadFile(file), "old");

  const WebSite good("HTTP/1.1 200 OK\r\n" + length + body);
  EXPECT_EQ(InetGetFile(good.Address(), folder.filePath("missing/update.txt")), 1);
  EXPECT_EQ(InetGetFile(good.Address(), file), 0);
  EXPECT_EQ(platform::ReadFile(file), body);
}

TEST(RecycleBin, TakesFilesOnly) {
  QTemporaryDir folder;
  ASSERT_TRUE(QDir::setCurrent(folder.path()));
  qputenv("XDG_DATA_HOME", folder.filePath("new/data").toUtf8());  // a new account has none yet
  const QString file = folder.filePath("Test.qvx");
  ASSERT_TRUE(platform::WriteFile(file, "x"));
  EXPECT_EQ(RecycleBin(""), 0);
  EXPECT_EQ(RecycleBin(folder.path()), 0);
  // The name is found although its letters differ in case, and the file keeps its real name in the
  // bin.
  EXPECT_EQ(RecycleBin(folder.filePath("test.QVX")), 1);
  EXPECT_FALSE(QFile::exists(file));
  EXPECT_TRUE(QFile::exists(folder.filePath("new/data/Trash/files/Test.qvx")));
  EXPECT_EQ(RecycleBin(file), 0);
  // Leaves the folder before QTemporaryDir deletes it at the end of the case.
  QDir::setCurrent(QDir::tempPath());
}

TEST(SubClass, GivesAllWindowsTheLastColour) {
  QWidget first;
  QTabWidget second;
  second.addTab(new QWidget, "Rollers");
  EXPECT_NE(SubClass(&first, 0x0000FF), 0);
  // The same colour a second time changes nothing and gives 0.
  EXPECT_EQ(SubClass(&first, 0x0000FF), 0);
  EXPECT_NE(SubClass(&second, 0xFFF0F0), 0);
  for (QWidget* window : std::initializer_list<QWidget*>{&first, &second}) {
    window->resize(200, 200);
    // Colours are given as blue, green, red: 0xFFF0F0 is a light blue. The first window has it
    // too, though only the second one was passed.
    EXPECT_EQ(window->grab().toImage().pixelColor(100, 100), QColor(0xF0, 0xF0, 0xFF));
  }
}

TEST(GetTimer, StartsAgainAfterItsLastValue) {
  const float before = GetTimer();
  EXPECT_GT(before, 0);
  // One full round of the timer, 2^24 milliseconds, leads back to the same value.
  platform::SkipAhead(16777.216);
  EXPECT_NEAR(GetTimer(), before, 1);
  // Stops a fraction of a second before the end of the round, so that the ten seconds below lead
  // across it.
  platform::SkipAhead(16777 - GetTimer());
  EXPECT_GT(GetTimer(), 16770);
  platform::SkipAhead(10);
  EXPECT_LT(GetTimer(), 20);
}

}  // namespace
