#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <vector>

namespace app {

// Settings and unit parameters that a sequence, a step test or a tune needs for a while with other values than the
// operator's. Their owner gives them back wherever he ends, on every way out too (ways_out.h). A value that somebody
// else has set meanwhile stays. One that went back into a dead link is sent again at the next connection; one that was
// lent when the program was killed, at its next start.
class Borrowed {
 public:
  void Parameter(int key, float value);  // of the unit: sends it
  void Ratio(float ratio);               // of engine to rollers, above 0.05 and at most 127
  void Item(int item, float value);      // of the engine's run control
  void Item(int item);                   // the same for an item that others will change on behalf of the borrower
  template <class T>
  void Setting(T& setting, const T& value) {
    settings.push_back([&setting, own = std::exchange(setting, value), value] {
      if (setting == value) setting = own;
    });
  }
  void Keep();  // the operator has accepted all that is lent
  void GiveBack();

 private:
  struct LentItem {
    int item;
    float own;
    std::optional<float> lent;
  };
  std::vector<int> parameters;
  std::vector<LentItem> items;
  std::vector<std::function<void()>> settings;  // each gives one back
};

float OwnRatio();             // Bench.GearRatio, or the operator's while another one is lent
void WatchLoans();            // when the program starts
void EndLoan(int parameter);  // somebody sends the parameter: his value stays, and none is given back

}  // namespace app
