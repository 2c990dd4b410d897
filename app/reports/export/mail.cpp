/*
 * Sends a report page or a test file by starting an outside mail program with the mail as its
 * arguments. SendReport and SendTestFile collect addresses and text, and both end in StartSender,
 * which checks the addresses, starts the process and returns without waiting for the sending. The
 * result arrives later in a handler, which logs and shows a failure. Tests are held by id while
 * dialogs are open and their index is looked up again afterwards.
 */
#include "app/reports/export/mail.h"

#include <QFileInfo>
#include <QProcess>
#include <QTemporaryDir>

#include "app/config/config.h"
#include "app/reports/reports.h"
#include "app/services/services.h"
#include "platform/places.h"

namespace app {

namespace {

const QString mailSender = "Posvik.exe";

struct Mail {
  QString from, to, subject, body, attachment;
};

// Hands the condition back, so that a check and its message fit into one expression.
bool WarnUnless(bool good, const QString& text) {
  if (!good) ShowMessage(text, MessageIcon::Warning);
  return good;
}

bool SenderIsThere() {
  return WarnUnless(HasMailSender(),
                    "The program that sends e-mails is missing: " + platform::DataFolder() + mailSender);
}

// The sender would take it for a switch, or for further lines of the mail's head.
bool AreAddresses(const QStringList& addresses) {
  // Stops at the first bad address, so one warning appears even if several are wrong. An empty
  // address passes; callers that need one must test for it.
  return std::ranges::all_of(addresses, [](const QString& address) {
    // Characters below the blank include line breaks and tabs. The trimming below makes " -x"
    // count as a switch too.
    const bool isOneLine = std::ranges::none_of(address, [](QChar c) { return c < ' '; });
    return WarnUnless(isOneLine && !address.trimmed().startsWith('-'), "This is no e-mail address: " + address);
  });
}

// The ampersand has to go first. Done last, it would turn the "&lt;" made from "<" into
// "&amp;lt;".
QString AsHtml(QString text) {
  return text.replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;");
}

// The process has no owner, so that the mail still goes out when the program is closed. `folder` holds the attachment
// and is removed after the sending.
void StartSender(const Mail& mail, std::shared_ptr<QTemporaryDir> folder = {}) {
  // After this time the attachment's folder is removed even if the sender has not ended. The
  // process itself is not stopped.
  constexpr int longestSending = 10 * 60 * 1000;  // ms
  if (!AreAddresses({mail.from, Config.operators_email, mail.to})) return;
  auto* sender = new QProcess;
  sender->setProcessChannelMode(QProcess::ForwardedChannels);
  sender->setStandardInputFile(QProcess::nullDevice());
  // The arguments go as a list, so blanks and quotes in a subject or body do not split them.
  // simplified() also brings the subject onto one line.
  sender->start(platform::FindFile(mailSender), {"-f", mail.from, "-c", Config.operators_email, "-t", mail.to, "-s",
                                                 mail.subject.simplified(), "-b", mail.body, "-p", mail.attachment});
  // No handler is connected yet, so the process object must be deleted here. The error text is
  // read before that.
  if (!sender->waitForStarted()) {
    const QString error = sender->errorString();
    delete sender;
    return ShowMessage(mailSender + ": " + error, MessageIcon::Warning);
  }
  // Timer and handler share one outer pointer, so whichever comes first empties it for both. With
  // a plain copy of `folder` in each, the folder would stay until both copies were gone.
  const auto held = std::make_shared<std::shared_ptr<QTemporaryDir>>(std::move(folder));
  platform::Timer::singleShot(longestSending, sender, [held] { held->reset(); });
  QObject::connect(sender, &QProcess::finished, sender,
                   [sender, held, to = mail.to](int code, QProcess::ExitStatus status) {
                     held->reset();
                     if (code != 0 || status != QProcess::NormalExit) {
                       LogFailure(QString("%1 ended with %2").arg(mailSender).arg(code));
                       // While the program is closing, the failure goes to the log alone and no
                       // window is opened.
                       if (!ProgramClosing)
                         platform::Get<frmWarning>()->ShowWarning("The e-mail to " + to + " was not sent");
                     }
                     // The object is still emitting its signal here, so it is deleted later from
                     // the event loop.
                     sender->deleteLater();
                   });
}

QString DiagnosisMailAddress() {
  QString address = GetSettingValue(settingsOwner, "main", "DiagnosisMailAddress", {});
  if (!address.isEmpty()) return address;
  address = AskText("Please enter the email of your supplier's diagnosis service", "Diagnosis").value_or("").trimmed();
  // A cancelled question gives an empty address. It passes this check and is stored, and the
  // question comes again next time.
  if (!AreAddresses({address})) return {};
  SaveSettingValue(settingsOwner, "main", "DiagnosisMailAddress", address);
  return address;
}

}  // namespace

bool HasMailSender() {
  return !platform::FindFile(mailSender).isEmpty();
}

void AskOperatorsEmail() {
  if (!Config.operators_email.isEmpty()) return;
  const QString address = AskText("Please enter YOUR email", "Operator's email").value_or("");
  if (AreAddresses({address})) Config.operators_email = address;
}

void SendReport(TestId id, QString customer, const QImage& page) {
  if (!SenderIsThere() || !AreAddresses({customer}) || Tests.IndexOf(id) < 0) return;
  // A new address is kept with the test, which then counts as edited. The index is looked up
  // afresh for each step rather than held across them.
  if (Tests.Text(Tests.IndexOf(id), column::Email) != customer) {
    Tests.Text(Tests.IndexOf(id), column::Email, customer);
    MarkTestEdited(Tests.IndexOf(id));
  }
  const int test = Tests.IndexOf(id);
  if (test < 0) return;

  const auto folder = std::make_shared<QTemporaryDir>();  // that of the test may be read-only
  // Only the file name of the next save path is used; the folder is the temporary one.
  const QString path = folder->filePath(QFileInfo(NextSavePath(test)).fileName() + ".jpg");
  const QString error = Failure([&] { PicSave().mySavePicture(page, path, 70); });
  if (!WarnUnless(error.isEmpty(), error)) return;

  const QString subject = "Vedirad: " + Tests.Text(test, column::Name) + "-HP: " + Tests.Text(test, column::PeakPower) +
                          ", TQ: " + Tests.Text(test, column::PeakTorque);
  const QString body = "Hi!, I am sending you the Dyno Report<br>" + AsHtml(subject) +
                       "<br>Date: " + AsHtml(Tests.Text(test, column::DateTime)) +
                       "<br>This email IS NOT SUPERVISED. Please use <b>'Reply to ALL'</b> or reply to this email: " +
                       AsHtml(Config.operators_email);
  // Without a sender address in the settings the operator's own is used.
  const QString from = GetSettingValue(settingsOwner, "main", "sender_email", {});
  StartSender({from.isEmpty() ? Config.operators_email : from, customer, subject, body, path}, folder);
}

void SendTestFile() {
  const TestId id = Tests.Id(EngineControl->TestSelCUR());
  if (id == TestId::None || !SenderIsThere()) return;
  AskOperatorsEmail();
  const QString comment = AskText(
                              "Please add a comment to evaluate the test. Tests without a comment will be "
                              "considered a TRIAL and will be deleted!",
                              "Comment")
                              .value_or("");
  // An empty comment cancels the sending, and the mailbox is then not asked for.
  const QString mailbox = comment.isEmpty() ? QString() : DiagnosisMailAddress();
  if (mailbox.isEmpty()) return ShowMessage("Cancelled");

  int test = Tests.IndexOf(id);
  if (test < 0) return;
  // The attachment is the file on disk, so a test that has none is saved first. The index is then
  // looked up again.
  if (!(Tests.Is(test, TestList::HasFile) && QFile::exists(TestFilePath(test))) && !SaveTest(test)) return;
  test = Tests.IndexOf(id);
  if (test < 0) return;
  const QString subject = "TEST SENT FOR DIAGNOSIS: " + Tests.Text(test, column::Name);
  // The diagnosis mailbox is both sender and receiver; the operator gets the copy. No folder is
  // passed, so the test's own file is not removed afterwards.
  StartSender({mailbox, mailbox, subject, AsHtml(subject) + "<br>Comment: " + AsHtml(comment), TestFilePath(test)});
}

}  // namespace app
