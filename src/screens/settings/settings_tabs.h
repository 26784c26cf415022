#pragma once

#include <QStringList>

class QWidget;
class SuggestDataInput;

// Create tabs for the settings screen. Each tab contains a list, and selected rows are edited in a dialog.
QWidget *workstationTab();
QWidget *optionsTab();      // the hotel's settings
QWidget *billPrintersTab(); // the printers for each bill
QWidget *billScenesTab();   // the bills that each screen offers
QWidget *screenTextsTab();
QWidget *translationsTab(); // translations of names that the hotel group has defined

// Creates a field that offers the printers of this workstation and the names in `otherNames`. If the stored printer
// belongs to another workstation, it can stay selected.
SuggestDataInput *printerInput(const QStringList &otherNames = {});
