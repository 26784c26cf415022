#pragma once

class QWidget;
class QString;

#include "base/reply.h"

// The list in which a step of the night audit is settled, by the name of its window; none for one that isn't known
// here. `changed` hears of each row that was settled.
QWidget *makeAuditStep(const QString &winName, const Reply<> &changed);
