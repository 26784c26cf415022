#pragma once

#include "base/callback.h"

class QWidget;
class QString;

// Creates the page for one step of the night audit, the closing of the business day. It lists the cases that the user
// has to settle in this step, such as guests who haven't arrived. Returns null if the program has no page for this step
// of the server. Calls `changed` whenever the user has settled a case.
QWidget *createAuditStepPage(const QString &stepName, const Callback<> &changed);
