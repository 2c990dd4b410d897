/*
 * Serves the host program with window colours, the recycle bin, downloads and a timer. The
 * functions stand alone; the windows coloured so far are the one state kept between calls.
 */
#include "engine/control/host_utilities.h"

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QPointer>
#include <QWidget>
#include <memory>

#include "engine/trace.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/wait.h"

namespace engine {

intptr_t SubClass(QWidget* window, uint32_t colour) {
  static QList<QPointer<QWidget>> coloured;
  if (!window) return 0;
  const bool isNew = !coloured.contains(window);
  if (isNew) coloured.append(window);
  // A QPointer turns null when its window is deleted, so dead windows leave the list before the
  // loop uses it.
  coloured.removeAll(nullptr);
  for (QWidget* one : coloured) {
    QPalette palette = one->palette();
    palette.setColor(QPalette::Window, QColor(colour & 255, colour >> 8 & 255, colour >> 16 & 255));
    one->setPalette(palette);
    one->setAutoFillBackground(true);
  }
  return isNew ? reinterpret_cast<intptr_t>(window) : 0;
}

int16_t RecycleBin(const QString& fileName) {
  return platform::MoveToTrash(fileName) ? 1 : 0;
}

int16_t InetGetFile(const QString& url, const QString& localFile) {
  const QUrl address(url);
  if (address.scheme() != "http" && address.scheme() != "https") return 1;
  QNetworkAccessManager manager;
  manager.setProxy(QNetworkProxy::NoProxy);
  manager.setTransferTimeout(30000);  // without a byte
  // Declared after its manager, so it is destroyed first; otherwise the manager would delete the
  // reply as its child and the pointer would delete it again.
  const std::unique_ptr<QNetworkReply> reply(manager.get(QNetworkRequest(address)));

  platform::ReplaceFile file(platform::FindPath(localFile));
  bool written = true;
  QObject::connect(reply.get(), &QNetworkReply::readyRead, [&] {
    written = file.Write(reply->readAll());
    // Aborting finishes the reply, which also ends the loop below.
    if (!written) reply->abort();
  });
  QEventLoop loop;
  QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
  // The call blocks its caller, but other events of the program are still handled meanwhile. A
  // reply that is already finished would not signal again and the loop would never end.
  if (!reply->isFinished()) loop.exec();

  // The order matters: the remaining bytes are written before the commit, which is not reached
  // after an error.
  const bool good =
      written && reply->error() == QNetworkReply::NoError && file.Write(reply->readAll()) && file.Commit();
  qCDebug(trace, "Download of %s: %s", qPrintable(url), qPrintable(good ? QString("complete") : reply->errorString()));
  return good ? 0 : 1;
}

float GetTimer() {
  // The system ran before the program did: a deadline of 0 has always passed.
  const auto milliseconds = static_cast<uint64_t>((platform::Now() + 60) * 1000);
  // A float holds 24 bits exactly, so each millisecond count converts without loss.
  return static_cast<float>(milliseconds & 0xFFFFFF) * 0.001F;
}

}  // namespace engine
