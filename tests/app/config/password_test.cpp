/*
 * Checks that a password's record does not show it, and that an empty or damaged record does not
 * accept even the empty password.
 */
#include "app/config/password.h"

#include <gtest/gtest.h>

using namespace app;

TEST(Password, IsCheckedButNotKept) {
  const QString record = ProtectPassword("Dyno | ñ");
  EXPECT_FALSE(record.contains("Dyno"));
  // Two records of one password differ, so records cannot be compared directly.
  EXPECT_NE(record, ProtectPassword("Dyno | ñ"));
  EXPECT_TRUE(PasswordMatches("Dyno | ñ", record));
  EXPECT_FALSE(PasswordMatches("dyno | ñ", record));
  EXPECT_FALSE(PasswordMatches("", record));
  EXPECT_EQ(ProtectPassword(""), "");
  for (const char* damaged : {"", "::", "1:2", "secret", "-1:00:00"}) EXPECT_FALSE(PasswordMatches("", damaged));
}
