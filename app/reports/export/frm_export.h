#pragma once

#include "app/reports/export/test_export.h"
#include "app/services/services.h"

namespace app {

// Asks what the raw export writes. Every choice but the channels is remembered at once.
class frmExport : public ProgramWindow {
 public:
  frmExport();
  void Load() override;

  bool abort = true;  // until OK
  ExportOptions chosen;

 private:
  void Store(const char* key, int value) const;
  void Accept();

  platform::OptionGroup optSeparator, optDecimals, optChannels, optTests;
  QCheckBox* chkFileHeader;
  QLineEdit* lblTest;
  QListWidget* lstCanales;
};

}  // namespace app
