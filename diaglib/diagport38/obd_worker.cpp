#include "diaglib/diagport38/obd_worker.h"

#include <QElapsedTimer>
#include <QNetworkProxy>
#include <QSerialPort>
#include <QTcpSocket>
#include <QTimer>

#include "diaglib/diagport38/obd_messages.h"
#include "platform/ports.h"

namespace diaglib {

namespace {

constexpr int adapterBauds[] = {38400, 115200, 9600, 230400, 500000};  // as adapters leave their makers
constexpr int connectPatienceMs = 5000, longestReply = 4096, leastPauseMs = 2, simulatorPauseMs = 20;

// Carries the dialogue over a link. It lives in the worker's thread, and goes by real time.
class ObdConnection {
 public:
  ObdConnection(ObdBoard& board, const ObdWorker::Place& place) : board(board), dialogue(board) {
    clock.start();
    pause.setSingleShot(true);
    patience.setSingleShot(true);
    pause.callOnTimeout([this] { Send(); });
    patience.callOnTimeout([this] { Silence(); });
    if (!place.device.isEmpty()) {
      OpenSerial(place.device);
    } else if (!place.address.isNull()) {
      OpenNetwork(place);
    } else {
      Ask();
    }
  }
  ~ObdConnection() {
    if (link) link->disconnect();
  }

 private:
  void Use(QIODevice* device) {
    link.reset(device);
    QObject::connect(device, &QIODevice::readyRead, device, [this] { Take(link->readAll()); });
  }

  void OpenSerial(const QString& device) {
    Use(serial = new QSerialPort(device));
    serial->setBaudRate(adapterBauds[0]);
    if (!serial->open(QIODevice::ReadWrite)) return End();
    platform::PassOnAtOnce(serial->handle());
    QObject::connect(serial, &QSerialPort::errorOccurred, serial, [this](QSerialPort::SerialPortError error) {
      if (error != QSerialPort::NoError && error != QSerialPort::UnsupportedOperationError) End();
    });
    Ask();
  }

  void OpenNetwork(const ObdWorker::Place& place) {
    auto* socket = new QTcpSocket;
    Use(socket);
    socket->setProxy(QNetworkProxy::NoProxy);
    QObject::connect(socket, &QTcpSocket::errorOccurred, socket, [this] { End(); });
    QObject::connect(socket, &QTcpSocket::connected, socket, [this, socket] {
      socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
      Ask();
    });
    patience.start(connectPatienceMs);
    socket->connectToHost(place.address, place.tcpPort);
  }

  void Ask() {
    wasOpen = true;
    patience.stop();
    request = dialogue.Next();
    pause.start(std::max(request.pauseMs, link ? leastPauseMs : simulatorPauseMs));
  }

  void Send() {
    received.clear();
    patience.start(request.patienceMs);
    if (!link) return Take(SimulatedReply(request.text, Seconds()));
    link->write(request.text + '\r');
  }

  void Take(const QByteArray& bytes) {
    if (!patience.isActive()) return;  // nothing was asked
    received = (received + bytes).right(longestReply);
    const qsizetype prompt = received.indexOf('>');
    if (prompt < 0) return;
    received.truncate(prompt);
    // At a wrong speed any byte may look like the prompt.
    const bool isAdapter = received.contains("ELM") || received.contains("OK");
    if (serial && !isSpeedKnown && !isAdapter) return;
    isSpeedKnown = true;
    dialogue.TakeReply(received, Seconds());
    Ask();
  }

  void Silence() {
    const bool isSilentAgain = board.status == OBD_ADAPTER_SILENT;
    if (!wasOpen || (!serial && isSilentAgain)) return End();  // a wireless adapter leaves without a word
    if (serial && (isSilentAgain || !isSpeedKnown)) {
      isSpeedKnown = false;
      // Each speed twice: the first request may meet an adapter that is busy.
      serial->setBaudRate(adapterBauds[++silences / 2 % std::size(adapterBauds)]);
    }
    dialogue.TakeSilence();
    Ask();
  }

  void End() {
    pause.stop();
    patience.stop();
    dialogue.TakeSilence();
    board.status = wasOpen ? OBD_LOST : OBD_OPEN_FAILED;
    QThread::currentThread()->quit();
  }

  double Seconds() const { return double(clock.elapsed()) / 1000; }

  ObdBoard& board;
  ObdDialogue dialogue;
  ObdDialogue::Request request{};
  QByteArray received;
  QElapsedTimer clock;
  QTimer pause, patience;
  std::unique_ptr<QIODevice> link;
  QSerialPort* serial = nullptr;
  size_t silences = 0;
  bool wasOpen = false, isSpeedKnown = false;
};

}  // namespace

ObdWorker::~ObdWorker() {
  quit();
  wait();
}

void ObdWorker::run() {
  ObdConnection connection(board, place);
  exec();
}

}  // namespace diaglib
