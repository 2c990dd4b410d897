/*
 * Searches the chosen links for the unit, lists the candidates with their states and closes 3
 * seconds after a find. Load restores the two check boxes and starts the search; a change to
 * either box stores both and starts it anew. The search reports back through ShowSearch, which
 * redraws everything from its present state, and Unload stops it.
 */
#include "app/configwindows/unit/frm_auto_comms.h"

#include "platform/settings_store.h"

namespace app {

using namespace platform;

frmAutoComms::frmAutoComms()
    : ProgramWindow("frmAutoComms", "Automatic COM Port Detection", 372, Translated | EscCloses) {
  const auto store = [this] { StoreChoices(); };
  Content(Column{
      lblstatus = Label("lblstatus", " ", Bold),
      lstCOM = List("lstCOM", Growing),
      lblHint = Label("lblHint", " "),
      chkNotCOM = Check("chkNotCOM", "Do not include COMs", store),
      chkNoNetwork = Check("chkNoNetwork", "Do not include Network Addresses", 492, store),
      ButtonRow{Button("cmdAgain", "Again", 373, [this] { StartUnitSearch(); }),
                Button("cmdClose", "OK", 79, Confirms, [this] { close(); })},
  });
  lstCOM->setMinimumWidth(440);
  lstCOM->setSelectionMode(QAbstractItemView::NoSelection);
  lstCOM->setFocusPolicy(Qt::NoFocus);
}

void frmAutoComms::Load() {
  {
    // Without this the first setChecked could call StoreChoices, which would store the second box
    // before it was read and start a search too early.
    const Loading loading(this);
    // A choice that was never stored counts as "1", which leaves that kind of link out.
    chkNoNetwork->setChecked(TextValue(Settings().Get(settingsOwner, "auto", "not_network", "1")) != 0);
    chkNotCOM->setChecked(TextValue(Settings().Get(settingsOwner, "auto", "not_com", "1")) != 0);
  }
  StartUnitSearch();
}

void frmAutoComms::Unload() {
  search.Stop();
}

void frmAutoComms::StoreChoices() {
  if (cargando) return;
  Settings().Set(settingsOwner, "auto", "not_network", QString::number(chkNoNetwork->isChecked()));
  Settings().Set(settingsOwner, "auto", "not_com", QString::number(chkNotCOM->isChecked()));
  StartUnitSearch();
}

void frmAutoComms::StartUnitSearch() {
  // A find of the previous search may have started the closing timer, which would shut the window
  // in the middle of the new one.
  Timer1.stop();
  // The boxes say what to leave out, Start takes what to include, hence the negations.
  search.Start(!chkNoNetwork->isChecked(), !chkNotCOM->isChecked());
}

void frmAutoComms::ShowSearch() {
  // Indexed directly by the state, so the rows must keep the order of UnitSearch::State and cover
  // all its values.
  static constexpr struct {
    int text, colour;
  } looks[] = {{0, colours::offline},   {375, colours::waiting}, {376, colours::waiting},
               {377, colours::warning}, {379, colours::text},    {172, colours::ready}};  // by UnitSearch::State
  lstCOM->clear();
  for (const UnitSearch::Candidate& candidate : search.Candidates()) {
    auto* line = new QListWidgetItem(candidate.name + "   " + LangText(looks[candidate.state].text), lstCOM);
    line->setForeground(Colour(looks[candidate.state].colour));
    QFont font = lstCOM->font();
    font.setBold(candidate.state == UnitSearch::Found);
    line->setFont(font);
    // The last candidate that is no longer waiting wins, so the list follows the search downwards.
    if (candidate.state != UnitSearch::Waiting) lstCOM->scrollToItem(line);
  }

  const UnitSearch::Candidate* found = search.Result();
  const bool hasFailed = !found && !search.IsRunning();
  // A port number of 0 means that the unit was found at a network address.
  const QString where = !found ? QString() : found->port ? PortNumberToText(found->port) : found->address;
  lblstatus->setText(found ? LangText(texts::FoundAt) + ' ' + where
                           : LangText(hasFailed ? texts::NoUnitFound : texts::SearchingUnit));
  ForeColour(lblstatus, found ? colours::ready : hasFailed ? colours::warning : colours::text);
  const bool searchesAll = !chkNotCOM->isChecked() && !chkNoNetwork->isChecked();
  lblHint->setText(!hasFailed    ? " "
                   : searchesAll ? "Is the unit switched on, and its cable plugged in?"
                                 : "Clear a box below to search there too.");
  if (found) Timer1.start();
}

}  // namespace app
