/*
 * Gives the gateway one interface to different CAN adapters. After Open succeeds, frames are sent
 * and fetched one at a time until Close; IsOpen also tells whether the connection still stands.
 */
#pragma once

#include <deque>

#include "devicelib/linkbox40/codecs/slcan_codec.h"
#include "devicelib/linkbox40/device_link.h"

namespace devicelib {

using platform::CanFrame;

class CanAdapter {
 public:
  virtual bool Open(int channel, int kbit) = 0;
  virtual bool Send(const CanFrame& frame) = 0;
  virtual std::optional<CanFrame> Receive() = 0;
  virtual void Close() = 0;
  virtual bool IsOpen() const = 0;
  virtual ~CanAdapter() = default;

  // Stays empty for an adapter that finds none; the gateway then leaves it out of its status text.
  QByteArray serialNumber;
};

// Any adapter that the system has a driver for.
class CanviaAdapter : public CanAdapter {
 public:
  ~CanviaAdapter() override { Close(); }
  bool Open(int channel, int kbit) override;
  bool Send(const CanFrame& frame) override;
  std::optional<CanFrame> Receive() override;
  // Final because the destructor calls it: a further override would not be reached from there.
  void Close() final;
  bool IsOpen() const override { return opened && Canvia_IsOpen(); }

 private:
  bool opened = false;  // by us: a host may use Canvia itself
};

// An adapter on a serial port.
class CanUsbAdapter : public CanAdapter {
 public:
  ~CanUsbAdapter() override { Close(); }
  bool Open(int channel, int kbit) override;
  bool Send(const CanFrame& frame) override { return link.Write(SlcanCodec::Line(frame)) > 0; }
  std::optional<CanFrame> Receive() override;
  void Close() final;
  bool IsOpen() const override { return link.IsOpen(); }

 private:
  FtdiLink link;
  SlcanCodec codec;
  // Frames already decoded but not yet fetched, oldest first.
  std::deque<CanFrame> received;
};

}  // namespace devicelib
