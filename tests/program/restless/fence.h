#pragma once

#include <QStringList>

// Keeps this process to itself, whatever is typed or clicked, and needs no rights for it: no connection but the one to
// its own bench, no port of its own, no name server, no device, no other program, no file written outside its home.
class Fence {
 public:
  explicit Fence(quint16 benchPort);
  ~Fence();
  Fence(const Fence&) = delete;

  bool Holds() const;                 // tries each way out
  QStringList RefusedWrites() const;  // the program has no business there

  // The bench keeps its port meanwhile: were it given up, another test's bench might get it.
  void CutCable();
  void MendCable();
  bool IsCableCut() const;
};
