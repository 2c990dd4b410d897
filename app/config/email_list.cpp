/*
 * Fills a combo box from a text file of addresses and writes its items back, one to a line.
 */
#include "app/config/email_list.h"

#include "app/services/services.h"
#include "platform/files.h"
#include "platform/places.h"
#include "platform/text.h"

namespace app {

static constexpr char emailFile[] = "emails.txt";

// Trimming comes before removal, so that an item of nothing but blanks becomes empty and goes too;
// a null QString equals an empty one.
static QStringList EmailAddresses(const QString& text) {
  QStringList addresses = CommaItems(text);
  for (QString& address : addresses) address = address.trimmed();
  addresses.removeAll(QString());
  return addresses;
}

void LoadEmailList(QComboBox* combo) {
  const QString path = platform::FindFile(emailFile);
  if (path.isEmpty()) return;
  QString error;
  const QByteArray bytes = platform::ReadFile(path, &error);
  if (!error.isEmpty()) return ShowMessage(error, MessageIcon::Warning);
  // Cleared only once the file has been read, so a failed read leaves the former items in place.
  combo->clear();
  combo->addItems(EmailAddresses(platform::FromBytes(bytes)));
}

void SaveEmailList(const QComboBox* combo) {
  QString text, error;
  for (int item = 0; item < combo->count(); ++item) {
    const QString address = combo->itemText(item);
    // Quotes keep a comma inside an item from looking like a separator.
    text += (address.contains(',') ? '"' + address + '"' : address) + "\r\n";
  }
  if (!platform::WriteFile(platform::FindPath(platform::DataFolder() + emailFile), platform::ToBytes(text), &error)) {
    ShowMessage(error, MessageIcon::Warning);
  }
}

}  // namespace app
