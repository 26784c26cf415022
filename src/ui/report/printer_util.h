#pragma once

#include "hotel/report/report_pages.h"

class QPrinter;

// Printing by the program itself, for workstations that don't print through the device gateway.
namespace PrinterUtil {
bool isInAppPrint();
// A setting that is no printer: it leaves files in a folder.
inline const QString filePrinter = QStringLiteral("PDF");
QString printedFilesFolder();
// Whether it is installed here; nothing stands for the system's. Another name would print on that one, too.
bool isPrinterAvailable(const QString &name);
// The one that this workstation's setting names, else the system's.
QPrinter &getPrinter();
// A job for each copy of a page, all copies of the first page before the second one. False when one can't be printed;
// the rest isn't tried then.
bool print(const ReportPages &report, const QString &jobName, int copies = 1);
} // namespace PrinterUtil
