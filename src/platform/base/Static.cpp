/*
 * Undoes the recorded changes when a run ends, latest first.
 */
#include "base/Static.h"

ProgramRun::~ProgramRun()
{
    for (auto i = _undo.rbegin(); i != _undo.rend(); ++i)
        (*i)->undo();
}
