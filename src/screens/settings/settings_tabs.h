#pragma once

#include <QStringList>

class QWidget;
class SuggestDataInput;

// The tabs of the settings screen beside the codes; each is a list whose rows open in a dialog.
QWidget *workstationTab();  // this workstation's own settings
QWidget *optionsTab();      // the hotel's
QWidget *billPrintersTab(); // on which printers a bill is printed
QWidget *billScenesTab();   // which bills are offered where
QWidget *screenTextsTab();
QWidget *translationsTab(); // of what the hotel group calls things

// A printer of this workstation by its name, or something else that is offered; that of another one stays.
SuggestDataInput *printerInput(const QStringList &more = {});
