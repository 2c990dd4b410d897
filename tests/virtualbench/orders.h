#pragma once

#include "virtualbench/bench/frames.h"
#include "virtualbench/bench/parameters.h"
#include "virtualbench/bench/virtual_bench.h"

// A command with its check byte, as a PC sends it.
inline QByteArray OrderBytes(int key, double value) {
  QByteArray bytes;
  virtualbench::AppendRecord(bytes, key, virtualbench::ToRaw(key, value));
  return bytes.append(char(virtualbench::Xor(bytes)));
}

inline void Order(virtualbench::VirtualBench& bench, int key, double value) {
  bench.Receive(OrderBytes(key, value));
}
