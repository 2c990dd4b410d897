#pragma once

#include <QString>

namespace platform {

// A lock between processes that ends with this object or with the process, however that ends. Its file stays and holds
// nothing, so neither a kill nor a full disk leaves a lock behind.
class ProcessLock {
 public:
  explicit ProcessLock(const QString& path);
  ~ProcessLock();
  ProcessLock(const ProcessLock&) = delete;
  ProcessLock& operator=(const ProcessLock&) = delete;

  // False only while another one holds it: where no lock can be had, nobody is in the way.
  bool Take(int waitMilliseconds = 0);

 private:
  int file;
};

}  // namespace platform
