#pragma once

#include <QByteArray>
#include <QSocketNotifier>
#include <QString>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>
#include <functional>
#include <memory>

namespace virtualbench {

// One way to reach the unit.
class Link {
 public:
  virtual ~Link() = default;
  virtual void Write(const QByteArray& bytes) = 0;
  virtual void Break() = 0;   // the present connection ends
  virtual void Unplug() = 0;  // nobody can reach it any more
  virtual bool Plug() = 0;

  std::function<void(QByteArrayView)> received;
  std::function<void()> connected;
};

// The last one who connects has the unit.
class TcpLink : public Link {
 public:
  explicit TcpLink(quint16 port) : port(port) {}
  void Write(const QByteArray& bytes) override;
  void Break() override;
  void Unplug() override;
  bool Plug() override;
  quint16 Port() const { return port; }

 private:
  void Accept();
  quint16 port;
  std::unique_ptr<QTcpServer> server;
  QTcpSocket* socket = nullptr;  // the server owns it
};

// A pseudo-terminal: the PC opens its other end like a serial port.
class SerialLink : public Link {
 public:
  explicit SerialLink(const QString& name) : name(name) {}
  ~SerialLink() override { Unplug(); }
  void Write(const QByteArray& bytes) override;
  void Break() override { Unplug(), Plug(); }
  void Unplug() override;
  bool Plug() override;
  QString Device() const { return name.isEmpty() ? device : name; }

 private:
  QString name, device;
  int master = -1, slave = -1;
  std::unique_ptr<QSocketNotifier> notifier;
};

// Answers the search for units. It has a thread of its own: a PC that searches stands still until it has an answer.
class Discovery : public QThread {
 public:
  explicit Discovery(quint16 port) : port(port) {}
  ~Discovery() override;
  bool Start();  // false when the port can not be had

 private:
  void run() override;
  const quint16 port;
  std::function<void(bool)> bound;
};

}  // namespace virtualbench
