#pragma once

// Keys by the numbers that Form::KeyDown gets and settings store. Letters and digits are their capitals: 'A', '1'.
namespace platform::keys {

constexpr int Backspace = 8, Tab = 9, Enter = 13, Shift = 16, Ctrl = 17, Alt = 18, Pause = 19, Escape = 27, Space = 32;
constexpr int PageUp = 33, PageDown = 34, End = 35, Home = 36, Left = 37, Up = 38, Right = 39, Down = 40;
constexpr int Insert = 45, Delete = 46, Add = 107, Subtract = 109;
constexpr int F1 = 112, F2 = 113, F3 = 114, F4 = 115, F5 = 116, F6 = 117, F7 = 118, F8 = 119, F9 = 120, F10 = 121,
              F11 = 122, F12 = 123;

// The bits of `shift`.
constexpr int WithShift = 1, WithCtrl = 2, WithAlt = 4;

// Hears of every stroke before the window or box that has the keyboard; true keeps it from a window.
void SeeFirst(std::function<bool(int key, int shift)> handler);

bool IsRepeat();  // the key that a window is being told of is only held down

}  // namespace platform::keys
