#pragma once

#include <QObject>
#include <QStringList>
#include <QVariant>
#include <functional>

namespace platform {

enum class Access { Get, Put, Call };

// Thrown by Invoke and by the members themselves.
struct ControlError {
  int code;
  QString text;
};

// A control by its creation name, such as "QVView41.QVView41Ctrl.1"; null when it is unknown. A library that lies
// beside the program and is named like the part before the dot is loaded for it.
QObject* CreateControl(const QString& name);

// Reaches a member by its dispatch id. A put passes the new value last; an invalid QVariant is the empty variant.
QVariant Invoke(QObject* control, int id, Access access, const QVariantList& arguments = {});

// What a library tells of a control, once, when it is loaded:
//   static const platform::ControlClass<Gauge> gauge({"Dialix41Lib.Dialix41"}, InvokeGauge);
using ControlMembers = std::function<QVariant(QObject& control, int id, Access access, const QVariantList& arguments)>;
void RegisterControl(const QStringList& names, const QMetaObject& type, std::function<QObject*()> create,
                     ControlMembers members);

template <class Control>
struct ControlClass {
  using Members = QVariant (*)(Control& control, int id, Access access, const QVariantList& arguments);
  ControlClass(const QStringList& names, Members members) {
    RegisterControl(
        names, Control::staticMetaObject, [] { return new Control; },
        [members](QObject& control, int id, Access access, const QVariantList& arguments) {
          return members(static_cast<Control&>(control), id, access, arguments);
        });
  }
};

}  // namespace platform
