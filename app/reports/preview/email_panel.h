#pragma once

#include "app/services/services.h"
#include "app/testfiles/testfiles.h"

namespace app {

// Lies over the preview and sends its page to the customer of the selected test.
class EmailPanel : public QFrame {
 public:
  EmailPanel(QWidget* window, std::function<QImage()> page);
  void Open();

 private:
  void Remove();
  void Send();

  std::function<QImage()> page;
  TestId test = TestId::None;
  QLabel* lblEmailTest;
  QComboBox* cmbEmail;
};

}  // namespace app
