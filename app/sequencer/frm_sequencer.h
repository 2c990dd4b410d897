#pragma once

#include "app/config/config.h"
#include "app/sequencer/script/script_program.h"
#include "app/services/services.h"

namespace platform {
class Plot;
}

namespace app {

// Prepares and starts the fixed profile, a script or a drive profile, and holds the settings of the step test.
class frmSequencer : public ProgramWindow, public LiveWindow {
 public:
  frmSequencer();

  // The sequence that runs reports its progress here.
  void ActualizaBotones(bool estado_run);
  void ActualizaLinea(int fase, float timer_, float max_t);
  void actualizar(int curr_order);
  void UpdateLblLoop(int Index, int loop_val, bool visible_);
  void ShowChannelWait(int key, const QString& value);  // an empty value when the wait is over
  void ShowPlayback(double place);                      // seconds or metres

  // A file has been loaded.
  void ShowProgram(const ScriptProgram& program);  // unless there are changes that are not saved
  void ShowProgress(int row, int rows);
  void ShowProfile();

  void Load() override;
  void KeyDown(int& key, int shift) override;
  bool QueryUnload() override;
  void Unload() override;

  QTabWidget* stab;  // its first three pages are numbered as SequencerType

 private:
  void cmdRun_Click();
  QToolBar* BuildSequencerToolbar();
  QAction* StopOption(const char* name, const char* caption, const platform::Tag& tag, int16_t& option);
  QLineEdit* FileField(const char* name, QString& fileName);
  void ChangePage();
  template <class W>
  W* Locked(W* control) {  // cannot be edited while a sequence runs, and stays readable
    lockedControls << control;
    return control;
  }

  platform::Layout StandardPage();
  void DrawFixedProfile(std::optional<double> time = {});

  platform::Layout ProgramPage();
  void OpenProgramFile();
  bool SaveProgramFile(bool binary);
  bool AskSaveProgram();  // false when the operator cancels, or saving fails
  void MarkProgramChanged(bool changed = true);
  bool IsBinaryProgram() const;
  void InsertProgramRow();
  void RemoveProgramRow();

  platform::Layout ProfilePage();
  void OpenProfileFile();
  void DrawProfileChart();

  QList<QWidget*> lockedControls;
  QAction *run, *pause, *stop;

  std::array<QLabel*, 2> lblRamp;
  platform::Plot* pic;

  grid ogrd;
  platform::FlexGrid* grd;
  QLineEdit* txtFileSEQ;
  QPushButton *cmdSaveSEQ, *cmdSaveBinary;
  QWidget* fraHelp;
  QLabel *lbletloop, *lblch, *lblChannel;
  std::array<QLabel*, 5> lblLoop;
  bool programChanged = false;
  std::vector<ScriptLine> shownLines;
  QString shownFile;  // the file that the rows came from
  int markedRow = 0, markedRowBack = 0, rowsBeforeKey = 0;

  QLineEdit* txtFileCSV;
  NumberField* txtOriginalFreq;
  QLabel *lblCurrentTime, *lblSimulationTime, *lblTotalTime, *lblTotalSim;
  QProgressBar* pgr;
  platform::PictureBox *picSimulation, *picSimul, *picGPS, *picAUX;
};

QWidget* NewStepTestPage();

}  // namespace app
