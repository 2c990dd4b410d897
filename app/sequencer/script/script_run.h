#pragma once

#include "app/sequencer/script/interpreter.h"
#include "app/services/services.h"

// Scripts on the real bench.
namespace app {

// Reads the file, makes it the sequencer's script and shows it in the window. A failure is shown, and gives no program.
std::optional<ScriptProgram> LoadSequenceScript(const QString& path);

// The script's conditions are in shown units, and stay as its author wrote them: he is told of those to adapt.
void TellOfScriptUnits(const UnitChange& units);

ScriptBench& LiveScriptBench();

}  // namespace app
