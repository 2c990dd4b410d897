#include "app/config/password.h"

#include <QPasswordDigestor>
#include <QRandomGenerator>
#include <QStringList>

namespace app {

constexpr int rounds = 50000;  // makes guessing slow, and a check still takes no noticeable time
constexpr int length = 32;

static QByteArray Hash(const QString& password, const QByteArray& salt, int times) {
  return QPasswordDigestor::deriveKeyPbkdf2(QCryptographicHash::Sha256, password.toUtf8(), salt, times, length);
}

QString ProtectPassword(const QString& password) {
  if (password.isEmpty()) return {};
  QByteArray salt(16, 0);
  for (char& byte : salt) byte = char(QRandomGenerator::system()->bounded(256));
  return QString("%1:%2:%3").arg(rounds).arg(salt.toHex(), Hash(password, salt, rounds).toHex());
}

bool PasswordMatches(const QString& typed, const QString& record) {
  const QStringList parts = record.split(':');
  if (parts.size() != 3) return false;
  const int times = parts[0].toInt();
  if (times < 1 || times > 100 * rounds) return false;
  return Hash(typed, QByteArray::fromHex(parts[1].toLatin1()), times).toHex() == parts[2].toLatin1().toLower();
}

}  // namespace app
