/*
 * Keeps two tables that RegisterControl fills: one leads from a creation name to its factory, the
 * other from a Qt type to the function that reaches its members. CreateControl may load a library
 * first, so that its names get registered; Invoke starts from the type of the object and needs no
 * name.
 */
#include "platform/controls.h"

#include <QCoreApplication>
#include <QLibrary>

#include "platform/named_list.h"
#include "platform/places.h"

namespace platform {

// Built at first use, because registrations may run in static constructors, before a plain static
// of this file would exist.
static NamedList<std::function<QObject*()>>& Factories() {
  static NamedList<std::function<QObject*()>> factories;
  return factories;
}

static QHash<const QMetaObject*, ControlMembers>& Members() {
  static QHash<const QMetaObject*, ControlMembers> members;
  return members;
}

void RegisterControl(const QStringList& names, const QMetaObject& type, std::function<QObject*()> create,
                     ControlMembers members) {
  for (const QString& name : names) Factories()[name] = create;
  Members()[&type] = std::move(members);
}

QObject* CreateControl(const QString& name) {
  if (!Factories().Find(name)) {
    // A creation name starts with the library's own name or with that of its type library, which adds "Lib".
    QString library = name.section('.', 0, 0);
    // "Dialix41Lib.Dialix41" tries libDialix41Lib.so, then libDialix41.so; the first that loads
    // ends the search.
    for (const bool isTypeLibrary : {false, true}) {
      if (isTypeLibrary && !library.endsWith("Lib", Qt::CaseInsensitive)) break;
      if (isTypeLibrary) library.chop(3);
      if (library.isEmpty() || library.contains('/') || library.contains('\\')) break;
      if (QLibrary(FindPath(QCoreApplication::applicationDirPath() + "/lib" + library + ".so")).load()) break;
    }
  }
  const auto* create = Factories().Find(name);
  return create ? (*create)() : nullptr;
}

QVariant Invoke(QObject* control, int id, Access access, const QVariantList& arguments) {
  // An unregistered subclass answers with the members of its nearest registered base.
  for (const QMetaObject* type = control ? control->metaObject() : nullptr; type; type = type->superClass()) {
    const auto members = Members().constFind(type);
    if (members != Members().cend()) return (*members)(*control, id, access, arguments);
  }
  throw ControlError{438, "This object has no members that can be reached by number."};
}

}  // namespace platform
