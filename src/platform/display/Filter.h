#pragma once

#include "base/Ref.h"

/// Changes how a whole object looks. Several objects may share one.
class Filter : public Counted {};
