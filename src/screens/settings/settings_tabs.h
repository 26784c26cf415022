#pragma once

#include <QStringList>

class QWidget;
class SuggestDataInput;

inline constexpr auto modifyRowOnEnter = "modify_label"; // the action for Enter and for a double click

// Create tabs for the settings screen. Each tab contains a list, and selected rows are edited in a dialog.
QWidget *createWorkstationTab();
QWidget *createOptionsTab();        // the hotel's settings
QWidget *createBillPrintersTab();   // the printers for each bill
QWidget *createBillsPerScreenTab(); // the bills that each screen offers
QWidget *createScreenTextsTab();
QWidget *createNameTranslationsTab(); // translations of names that the hotel group has defined

// Creates a field that offers the printers of this workstation and the names in `otherNames`. If the stored printer
// belongs to another workstation, it can stay selected.
SuggestDataInput *createPrinterInput(const QStringList &otherNames = {});
