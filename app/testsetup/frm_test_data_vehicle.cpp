// The first page: who and what is tested. Beside the tabs: the rollers in use.
#include "app/analysis/analysis.h"
#include "app/corrections/corrections.h"
#include "app/devices/devices.h"
#include "app/gauges/gauges.h"
#include "app/testfiles/testfiles.h"
#include "app/testsetup/frm_test_data.h"
#include "app/testsetup/testsetup.h"
#include "shared/bench.h"
#include "shared/rec_ctrl.h"
#include "shared/test_fields.h"
#include "shared/unit_commands.h"

namespace app {

using namespace platform;
using namespace shared;

// Builds the page for vehicle, customer and comments and the panel for the rollers, and keeps both
// in step with the header of the next test. Most boxes are bound straight to fields of
// Config.CurrentTestHeader, so an edit is stored as it is made and LoadControls copies the header
// back into the page. Edits that may change the test's name end in ShowTestName, which leaves a
// name alone while the operator is typing it. Some calls can show messages or run events, so
// handlers that go on afterwards hold the form by a QPointer and test it.
Layout frmTestData::VehiclePage() {
  // The bindings below keep references to these fields beyond this call, which works because they
  // belong to Config and not to a local copy.
  NextTest& next = Config.CurrentTestHeader;
  const auto storeNumber = [this] {
    int32_t& number = Config.CurrentTestHeader.test_num;
    // If no number within the limits can be read, the old one is assigned again and ShowTestName
    // writes it back into the box.
    number = ToLong(TypedNumber(txtTestNum->text(), {0, 9999999}).value_or(number));
    ShowTestName();
  };
  const auto switchFolders = [this] {
    Config.ManageFolders = !Config.ManageFolders;
    UpdateFolderOption();
  };
  // The form may be gone by the time the comments dialog closes, hence the guarded pointer and the
  // test before storing.
  const auto editComments = [self = QPointer(this)] {
    ShowComment(self->txtComentario);
    if (self) self->StoreComments();
  };
  const auto storeInertia = [] {
    ApplyLiveTestInertias();
    SelTest();
  };

  const Fields names{
      {Caption("Test Name", 164),
       Row{txtTestName = Text("txtTestName", Validate{[this] { StoreTestName(); }}),
           txtTestNum = Text("txtTestNum", Chars{4}, RightAligned, Tip{"Test number"}, Validate{storeNumber})}},
      {Caption("Customer", 584), txtCustomer = Text("txtCustomer")},
      {Caption("Brand", 585), txtBrand = Combo("txtBrand", Editable)},
      {Caption("Model", 586), txtModel = Combo("txtModel", Editable)},
      {Caption("Plate", 587),
       Row{txtPlate = Text("txtPlate"), Caption("Year", 588), txtYear = Text("txtYear", Chars{5})}},
      {"E-mail", txtEmail = Text("txtEmail", OnEdit([this] {
                                   Config.CurrentTestHeader.vehicle_customer_email = txtEmail->text();
                                 }))},
      {ToEnd(Row{chkGenerateTestName = FlagBox("chkGenerateTestName", "Generate Test Name From Data",
                                               next.generate_testname, OnEdit([this] { UpdateFolderOption(); })),
                 Spring,
                 picFolder = IconButton("picFolder", "folders", switchFolders,
                                        Tip{"This button allows the SW to automatically create a folder for each field "
                                            "(Brand, Model, Customer)"})})},
  };
  // The position of an engine type in its list is the stored value: 0 is empty, 1 is petrol, which
  // ChooseEngineType tests for. Entries may be added at the end, but a new order would change the
  // meaning of stored tests.
  const Fields vehicle{
      {"Engine Type",
       cmbEngineType = Combo("cmbEngineType", OnEdit([this] { ChooseEngineType(); }),
                             Entries{{"", "Petrol / Gas", "Diesel", "Turbo-Petrol", "Turbo-Diesel", "Other"}}),
       HelpButton(93)},
      {Caption("Displacement", 136),
       cmbDisplacement = Combo("cmbDisplacement", OnEdit([this] { ChooseDisplacement(); })), "cc"},
      {lblEngInertia = Caption("Engine Inertia", 443),
       txtEngInertia = NumberBox("txtEngInertia", BoundTo(next.vehicle_engine_inertia), engineInertiaLimits, Chars{14},
                                 storeInertia),
       lblEngInertiaUnit = Caption(QStringLiteral("kg*m\u00B2"), {})},
      {Caption("Weight", 199),
       NumberBox("txtWeight", BoundTo(next.weight), weightLimits, NumberDecimals{0}, Chars{14},
                 Tip{"Weight is only informative"}),
       "kg"},
      {Caption("Wheel Base", 759),
       NumberBox("txtWheelBase", BoundTo(Config.WheelBaseTarget), wheelBaseLimits, NumberDecimals{0}, Chars{14}),
       Row{"mm", cmdWheelBaseGo = Named(new QToolButton, "cmdWheelBaseGo", Deliberate,
                                        Tip{"Move the rollers to this wheel base"}, [this] { MoveWheelBase(); })}},
      {"Tire Size", txtTireSize = Text("txtTireSize", Chars{14}, RightAligned, Tip{"Tire size D/W/% format"},
                                       OnEdit([this] { StoreTyreSize(); }))},
      {"Tire Diameter",
       txtTireDiameter = NumberBox("txtTireDiameter", BoundTo(next.tyre_diameter), tyreDiameterLimits, Chars{14},
                                   Tip{"Diameter (mm)"}, [this] { TakeTyreDiameter(); }),
       "mm"},
  };
  const Column comments{
      Row{Caption("Comments", 143), Spring,
          IconButton("cmdComments", "comment", Tip{"Open Comments Dialog"}, editComments)},
      txtComentario = SmallMemo("txtComentario", OnEdit([this] { StoreComments(); })),
      FlagBox("chkClearComments", "Clear comments each new test", next.clear_comment),
      Button("cmdCorrections", "Corrections", 65, [] { ShowCorrections(-1); }),
  };

  txtTireSize->setPlaceholderText("245/55/17");
  for (QComboBox* list : {txtBrand, txtModel}) {
    // Typed makes and models are accepted as text but do not become entries of the list.
    list->setInsertPolicy(QComboBox::NoInsert);
    // The width follows the 22 characters set below and not the longest entry, so filling the
    // lists does not widen the page.
    list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    list->setMinimumContentsLength(22);
  }
  WatchNamePart(txtCustomer, next.customer);
  WatchNamePart(txtBrand->lineEdit(), next.brand);
  WatchNamePart(txtModel->lineEdit(), next.model);
  WatchNamePart(txtPlate, next.plate);
  WatchNamePart(txtYear, next.year);
  platform::Give(txtBrand->lineEdit(), OnEdit([this] { ListModels(); }));
  const Row page{names, Gap(8), vehicle, Gap(8), comments};
  // Names and comments share the spare width, while the vehicle column gets no stretch. The cast
  // is not checked: page has to stay a row whose layout is a box layout.
  static_cast<QBoxLayout*>(page.layout)->setStretchFactor(names.layout, 1);
  static_cast<QBoxLayout*>(page.layout)->setStretchFactor(comments.layout, 1);
  return page;
}

void frmTestData::LoadVehicleLists() {
  const Loading loading(this);
  const NextTest& next = Config.CurrentTestHeader;
  // The makes are filled in once; the displacements below are rebuilt on each call from the
  // current table.
  if (txtBrand->count() == 0) txtBrand->addItems(VehicleMakes);
  cmbEngineType->setCurrentIndex(next.engine_type);
  cmbDisplacement->clear();
  for (const EngineInertia& row : InertiaTable) cmbDisplacement->addItem(PlainNumber(row.displacement));
  // A displacement that is not in the table gives -1, and the box then shows no choice.
  cmbDisplacement->setCurrentIndex(cmbDisplacement->findText(QString::number(next.displacement)));
}

void frmTestData::LoadControls() {
  const Loading loading(this);
  const NextTest& next = Config.CurrentTestHeader;
  txtComentario->setPlainText(DecodeCommentText(next.comment));
  txtCustomer->setText(next.customer);
  // A make outside the list gives index -1, which empties the text, so the text is set after the
  // index.
  txtBrand->setCurrentIndex(txtBrand->findText(next.brand));
  txtBrand->setEditText(next.brand);
  // The models depend on the text of the make and this call may clear the old model, so it stands
  // between the two.
  ListModels();
  txtModel->setEditText(next.model);
  txtPlate->setText(next.plate);
  txtYear->setText(next.year);
  txtEmail->setText(next.vehicle_customer_email);
  txtTireSize->setText(next.tyre_size);
  RefreshNumberFields(stab->widget(VehicleTab));
  ShowFlags();
  ShowTestName();
  LoadWeatherFields();
  UpdateGearsList();
}

// --- The name of the test --------------------------------------------------------------------------------------------

void frmTestData::ShowTestName() {
  // A name that is being typed is not overwritten. Setting the text from here leaves the box
  // unmodified, so later calls may replace it again.
  if (!txtTestName->isModified()) txtTestName->setText(BuildTestName());
  // The number is filled up to three digits: 7 appears as "007", while 1234 stays as it is.
  txtTestNum->setText(QString::number(Config.CurrentTestHeader.test_num).rightJustified(3, '0'));
}

void frmTestData::AskTestName() {
  stab->setCurrentIndex(VehicleTab);
  txtTestName->setFocus();
}

void frmTestData::StoreTestName() {
  // Leaving the box without an edit changes nothing as long as it shows the stored name.
  if (!txtTestName->isModified() && txtTestName->text() == Config.CurrentTestHeader.test_name) return;
  // The mark has to go before ShowTestName, which would otherwise take the text for unfinished
  // typing and leave it.
  txtTestName->setModified(false);
  const QPointer<frmTestData> self = this;
  QString name = txtTestName->text();
  // With generated names the typed text is not stored, and ShowTestName puts the built name back.
  if (!Config.CurrentTestHeader.generate_testname) Config.CurrentTestHeader.test_name = SanitizeFileName(name);
  if (self) ShowTestName();
}

// A field that may become part of a file's name holds only what such a name can.
void frmTestData::WatchNamePart(QLineEdit* box, QString& part) {
  platform::Give(box, OnEdit([self = QPointer(this), box, &part] {
                   QString text = box->text();
                   const int caret = box->cursorPosition();
                   part = SanitizeFileName(text);  // may show a message
                   if (!self) return;
                   // The box is written only if cleaning changed the text, and the caret goes back
                   // to its place, as setting the text moves it to the end.
                   if (text != box->text()) {
                     box->setText(text);
                     box->setCursorPosition(caret);
                   }
                   self->ShowTestName();
                 }));
}

void frmTestData::UpdateFolderOption() {
  int16_t& generates = Config.CurrentTestHeader.generate_testname;
  // Folders require generated names, so the flag is forced on and its box locked. Switching the
  // folders off again unlocks the box but leaves the flag on.
  if (Config.ManageFolders) generates = 1;
  ShowFlags();
  picFolder->setAutoRaise(!Config.ManageFolders);
  BackColour(picFolder, Config.ManageFolders ? 0xFFA0A0 : windowColour);
  chkGenerateTestName->setEnabled(!Config.ManageFolders);
  txtTestName->setReadOnly(generates);
  BackColour(txtTestName, generates ? derivedColour : typedColour);
  hooks::UpdateButtons();
  ShowTestName();
}

void frmTestData::StoreComments() {
  // The editor ends its lines with "\n"; they are stored with "\r\n", and encoded after that.
  Config.CurrentTestHeader.comment = EncodeCommentText(txtComentario->toPlainText().replace("\n", "\r\n"));
}

// --- The vehicle -----------------------------------------------------------------------------------------------------

// A model that was chosen from the list goes with its make; one that was typed stays.
void frmTestData::ListModels() {
  QStringList models;
  for (QString line : VehicleList) {
    // Each line holds a make and a model parted by ';'. PopToken takes the make off the copy, so
    // "BrandA;ModelB" leaves "ModelB" to be added when the make matches, whatever its case.
    if (PopToken(line, ';').compare(txtBrand->currentText(), Qt::CaseInsensitive) == 0) models << line;
  }
  const QString model = txtModel->currentText();
  // This has to be settled before the list is cleared. A text that is not among the old entries
  // was typed and stays; one that is stays only if the new make has it too.
  const bool stays = txtModel->findText(model) < 0 || models.contains(model);
  {
    const Loading loading(this);
    txtModel->clear();
    txtModel->addItems(models);
    // Filling an empty box selects its first entry, so the choice is removed before the old text
    // is put back.
    txtModel->setCurrentIndex(-1);
    txtModel->setEditText(model);
  }
  if (!stays) txtModel->clearEditText();
}

// An operator who may not set the test up gets the ramp that suits the engine.
void frmTestData::ChooseEngineType() {
  constexpr int petrol = 1;
  // The type is stored for everybody; only the proposal of a ramp below depends on the level and
  // the settings.
  const int type = Config.CurrentTestHeader.engine_type = cmbEngineType->currentIndex();
  if (Config.UserLevel >= 2 || !Config.enable_auto_rpm_assign || !OfferOfTestType(TM_RAMP).enabled) return;
  RecCtrl(CTRL_stopmode, SM_STOP_LOWER);
  // Petrol gets 2000 to 6000 RPM, every other entry 1500 to 4000, the empty one and Turbo-Petrol
  // included. At 500 RPM/s that makes 8 seconds for petrol and 5 for the rest.
  SetLimitRpm(Limit::Start, type == petrol ? 2000 : 1500);
  SetLimitRpm(Limit::End, type == petrol ? 6000 : 4000);
  // Setting 1 makes the acceleration the given value. It is stored before MarkTestType, which
  // applies the ramp and shows its fields.
  Config.ramp_setting = 1;
  Config.RampRate = 500;
  MarkTestType(TM_RAMP);
}

void frmTestData::ChooseDisplacement() {
  NextTest& next = Config.CurrentTestHeader;
  next.displacement = ToLong(TextValue(cmbDisplacement->currentText()));
  // Without this option the displacement is only noted, and an inertia entered by hand stays.
  if (!Config.update_engine_inertia_table) return;
  next.vehicle_engine_inertia = InertiaLookup(next.displacement);
  ApplyLiveTestInertias();
  SelTest();
}

void frmTestData::ShowEngineInertia() {
  txtEngInertia->Refresh();
  // The three controls have different types, so the list has to name their common base.
  for (QWidget* control : std::initializer_list<QWidget*>{lblEngInertia, txtEngInertia, lblEngInertiaUnit}) {
    control->setVisible(Config.engine_corr_enable);
  }
}

void frmTestData::StoreTyreSize() {
  NextTest& next = Config.CurrentTestHeader;
  next.tyre_size = txtTireSize->text();
  // The size replaces the diameter, even one typed by hand, and then takes the same way as a typed
  // diameter.
  next.tyre_diameter = TyreDiameter(next.tyre_size);
  txtTireDiameter->Refresh();
  TakeTyreDiameter();
}

void frmTestData::TakeTyreDiameter() {
  ApplyLiveTestDiameters();
  // The colour tells whether TyreOnHubs now gives a usable figure, so it is asked after the
  // diameters are applied.
  BackColour(txtTireDiameter, TyreOnHubs() > 0 ? goodColour : colours::white);
  if (IsHubBench()) LoadRampBoxes();
}

void frmTestData::MoveWheelBase() {
  // One button does both: in any state but idle it stops the drive.
  WheelBaseState() == WHEEL_BASE_IDLE ? StartWheelBaseDrive() : StopWheelBaseDrive();
  ShowWheelBaseDrive();
}

void frmTestData::ShowWheelBaseDrive() {
  // tmrRatio_Timer calls this as well, so the button returns to "Go" when the drive ends without a
  // click.
  const bool moves = WheelBaseState() != WHEEL_BASE_IDLE;
  cmdWheelBaseGo->setText(moves ? "Stop" : "Go");
  cmdWheelBaseGo->setEnabled(Config.EnableWheelBase);
  BackColour(cmdWheelBaseGo, moves ? red : Config.EnableWheelBase ? derivedColour : colours::paleOffline);
}

// --- The rollers in use ----------------------------------------------------------------------------------------------

QWidget* frmTestData::DriveModePanel() {
  picDriveMode =
      Panel("picDriveMode",
            Row{chkLinkActive = Check("chkLinkActive", "AWD Link Active", OnEdit([this] { SwitchAwdLink(); })),
                imgLinkHelp = HelpButton(94), lblAWDmode = Label("lblAWDmode", "Roller Channels", 565),
                cmbAWDmode = Combo("cmbAWDmode", [this] { cmbAWDmode_Click(); })});
  return picDriveMode;
}

void frmTestData::LoadDriveModes() {
  const Loading loading(this);
  // The list is filled only once, so the choice of text for a two-hub bench is made at the first
  // call.
  if (cmbAWDmode->count() == 0)
    FillComboFromList(cmbAWDmode, Config.DynoType == DT_CAR_HUB2 ? "2-HUB" : LangText(texts::DriveModes));
  FillDriveModeCombo(cmbAWDmode, lblAWDmode);
  // A negative mode matches no entry and leaves the selection as it is.
  if (const float mode = GetUnitParameter(CMD_DRIVE_MODE); mode >= 0) SelectComboByCode(cmbAWDmode, PlainNumber(mode));
  ShowAwdLink();
}

// The unit may be in a mode that this bench does not offer.
void frmTestData::MatchDriveMode() {
  // Nothing is corrected before the form is loaded, in a run state beyond the gauges, or without a
  // selected mode.
  if (!IsLoaded() || RunState() > WM_GAUGES || cmbAWDmode->currentIndex() < 0) return;
  // The first character of an entry is its code, so codes have one digit. If the unit is in
  // another mode, the selected one is sent as if the operator had chosen it.
  if (TextValue(cmbAWDmode->currentText().left(1)) != GetUnitParameter(CMD_DRIVE_MODE)) cmbAWDmode_Click();
}

void frmTestData::cmbAWDmode_Click() {
  // The link controls follow the selection even while loading, so this comes before the early
  // return.
  ShowAwdLink();
  int mode = ValToInteger(cmbAWDmode->currentText().left(1));
  if (cargando || cmbAWDmode->currentIndex() < 0) return;
  // Setting the mode runs events, and the gauges must not refresh in the middle of the change.
  PauseGaugeRefresh(true);
  SetDriveMode(this, mode);  // runs events
  PauseGaugeRefresh(false);
}

void frmTestData::ShowAwdLink() {
  const Loading loading(this);
  chkLinkActive->setVisible(Config.DynoLinkedType != 0);
  imgLinkHelp->setVisible(Config.DynoLinkedType != 0);
  chkLinkActive->setChecked(Config.AwdLinkActive);
  // The link can be switched only for modes with a code up to WD_REAR; for the others the box is
  // disabled but keeps its state.
  chkLinkActive->setEnabled(ValToInteger(cmbAWDmode->currentText().left(1)) <= WD_REAR);
}

void frmTestData::SwitchAwdLink() {
  // The flag changes first, so the saved profile already contains the new state, and the channels
  // are updated last, when the correction has been applied.
  Config.AwdLinkActive = chkLinkActive->isChecked();
  SaveDynoProfile();
  ApplyAwdLinkCorrection(-1, Config.AwdLinkActive);
  EngineControl->Test(-1, TD_rollers_array, 0);
  UpdateChannelAvailability();
}

}  // namespace app
