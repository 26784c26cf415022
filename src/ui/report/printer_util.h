#pragma once

#include "hotel/report/report_document.h"

class QPrinter;

// Prints on a printer of this computer. Other workstations print through the device gateway, a separate program.
namespace PrinterUtil {
// Whether this workstation prints on its own printer, and not through the device gateway.
bool isInAppPrint();
// If the workstation's printer setting has this value, pages aren't printed, but written to PDF files in
// pdfOutputFolder().
inline const QString pdfPrinterName = QStringLiteral("PDF");
QString pdfOutputFolder();
// Whether a printer with this name exists. An empty name stands for the system's default printer. Call this before
// printing, because Qt would print on the default printer if the name is unknown.
bool isPrinterAvailable(const QString &name);
// Returns the printer that is set for this workstation. If none is set, returns the system's default printer.
QPrinter &getPrinter();
// Prints a report. Each copy of each page is a separate print job; all copies of a page are printed before the next
// page. If a page can't be printed, stops and returns false.
bool print(const ReportDocument &report, const QString &jobName, int copies = 1);
} // namespace PrinterUtil
