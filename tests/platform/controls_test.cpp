/*
 * Checks that controls can be created from a registered name and driven through member numbers.
 * Invoke finds the function registered for the object's class, here InvokeLamp, which turns the
 * argument list into calls of Lamp.
 */
#include "platform/controls.h"

#include <gtest/gtest.h>

using namespace platform;

namespace {

class Lamp : public QObject {
  Q_OBJECT
 public:
  int Level(int lamp) const { return levels.value(lamp); }
  void Level(int lamp, int level) {
    if (level < 0) throw ControlError{5, "too dark"};
    levels[lamp] = level;
  }

 private:
  QMap<int, int> levels;
};

class BigLamp : public Lamp {
  Q_OBJECT
};

QVariant InvokeLamp(Lamp& lamp, int id, Access access, const QVariantList& arguments) {
  if (id != 1) return {};
  if (access == Access::Get) return lamp.Level(arguments.at(0).toInt());
  lamp.Level(arguments.at(0).toInt(), arguments.at(1).toInt());
  return {};
}

// Registers the class under both names before the tests run, as a global object.
const ControlClass<Lamp> lampClass({"Lights.Lamp.1", "Lights.Lamp"}, InvokeLamp);

TEST(Controls, AreCreatedByNameAndDrivenByNumber) {
  // Upper and lower case do not matter in the name.
  const std::unique_ptr<QObject> lamp(CreateControl("lights.LAMP"));
  ASSERT_TRUE(qobject_cast<Lamp*>(lamp.get()));
  EXPECT_FALSE(Invoke(lamp.get(), 1, Access::Put, {7, 40}).isValid());
  EXPECT_EQ(Invoke(lamp.get(), 1, Access::Get, {7}), QVariant(40));
  EXPECT_EQ(static_cast<Lamp*>(lamp.get())->Level(7), 40);
  try {
    // The exception has to pass through Invoke with its code unchanged.
    Invoke(lamp.get(), 1, Access::Put, {7, -1});
    ADD_FAILURE() << "no error came through";
  } catch (const ControlError& error) {
    EXPECT_EQ(error.code, 5);
  }

  BigLamp derived;
  // BigLamp is not registered itself; it is served by the entry of its base class. A lamp never
  // set reads 0.
  EXPECT_EQ(Invoke(&derived, 1, Access::Get, {7}), QVariant(0));
  QObject other;
  EXPECT_THROW(Invoke(&other, 1, Access::Get), ControlError);
  EXPECT_THROW(Invoke(nullptr, 1, Access::Get), ControlError);
}

TEST(Controls, UnknownNamesGiveNone) {
  for (const char* name : {"", "Nothing.Here", "../Lights.Lamp", "Lib.X"}) EXPECT_EQ(CreateControl(name), nullptr);
}

}  // namespace

#include "controls_test.moc"
