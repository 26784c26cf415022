#include "ui/report/printer_util.h"

#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "ui/report/report_page_widget.h"

#include <QDateTime>
#include <QDir>
#include <QPainter>
#include <QPrinter>
#include <QPrinterInfo>

namespace PrinterUtil {

bool isInAppPrint()
{
    // The setting says whether the device gateway prints: "N" or empty.
    return EncryptedLocalStoreUtil::getItem(EncryptedLocalStoreUtil::FLASHPRINT) == u"N";
}

QString pdfOutputFolder() { return storageFolder() + "/printed"; }

bool isPrinterAvailable(const QString &name)
{
    return name.isEmpty() || name == pdfPrinterName || QPrinterInfo::availablePrinterNames().contains(name);
}

QPrinter &getPrinter()
{
    static QPrinter printer(QPrinter::HighResolution);
    const auto printerName = EncryptedLocalStoreUtil::getItem(EncryptedLocalStoreUtil::PRINTER);
    if (printerName == pdfPrinterName) {
        QDir().mkpath(pdfOutputFolder());
        printer.setOutputFileName(pdfOutputFolder() +
                                  QDateTime::currentDateTime().toString("/yyyyMMdd-HHmmss-zzz'.pdf'"));
    } else if (printer.outputFileName().startsWith(pdfOutputFolder() + u'/')) {
        printer.setOutputFileName({}); // the setting was "PDF" before; prints on paper again
    }
    const auto paperPrinterName = printerName.isEmpty() ? QPrinterInfo::defaultPrinterName() : printerName;
    if (!paperPrinterName.isEmpty() && printerName != pdfPrinterName)
        printer.setPrinterName(paperPrinterName);
    return printer;
}

static bool printReportPage(const ReportDocument &report, const ReportPageItems &page, const QString &jobName)
{
    if (!isPrinterAvailable(EncryptedLocalStoreUtil::getItem(EncryptedLocalStoreUtil::PRINTER)))
        return false;
    auto &printer = getPrinter();
    printer.setDocName(jobName);
    printer.setPageOrientation(report.isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    QPainter painter;
    if (!printer.isValid() || !painter.begin(&printer))
        return false;
    const QSizeF paperSize(painter.viewport().size()), pageSize(report.pageWidth, report.pageHeight);
    const auto sizeOnPaper = pageSize.scaled(paperSize, Qt::KeepAspectRatio);
    const auto scale = sizeOnPaper.width() / pageSize.width();
    painter.scale(scale, scale);
    drawReportPage(painter, page);
    return painter.end() && printer.printerState() != QPrinter::Error;
}

bool print(const ReportDocument &report, const QString &jobName, int copies)
{
    for (const auto &page : report.pages)
        for (int i = 0; i < qMax(1, copies); ++i)
            if (!printReportPage(report, page, jobName))
                return false;
    return true;
}

} // namespace PrinterUtil
