#pragma once

#include <QDir>
#include <QLockFile>

// Units answer the network search on one fixed port: tests that use it run one after the other.
class DiscoveryPort {
 public:
  DiscoveryPort() { lock.lock(); }

 private:
  QLockFile lock{QDir::temp().filePath("torvane-discovery-port.lock")};
};
