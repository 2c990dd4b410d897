#pragma once

class QWidget;

// How a window sees what happens to its controls; private to the forms.
namespace platform {

void WatchFocusAndKeys();                       // from the first window on
bool CommitFieldWithin(const QWidget* window);  // CommitField, when the field is one of this window

void ForgetField(const QWidget* window);  // its handlers may be gone already

}  // namespace platform
