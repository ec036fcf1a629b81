#pragma once
#include "upgrade/steps/Steps.h"

namespace upgrade {
class Toolkit;

// The files without which the step would fail. Those that it only copies are not among them.
QStringList NeededFiles(const Step& step, const Toolkit& kit);

// Runs the step's operations and `last`, and writes its version, all in one transaction. If it fails, it throws the step's failure text.
void RunStep(const Step& step, Toolkit& kit, const std::function<void()>& last = {});

}
