#pragma once

class QWidget;
class QString;

#include "base/callback.h"

// The list in which a step of the night audit is settled, by the name of its window; none for one that isn't known
// here. `changed` hears of each row that was settled.
QWidget *createAuditStepPage(const QString &winName, const Callback<> &changed);
