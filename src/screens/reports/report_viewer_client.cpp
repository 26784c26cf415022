#include "screens/reports/report_viewer_client.h"

#include "app/desk_devices.h"
#include "app/rights.h"
#include "base/text/language.h"
#include "hotel/report/report_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "remote/compress.h"
#include "ui/fields/file_choice.h"
#include "ui/input/shortcut.h"
#include "ui/panels/callout_panel.h"
#include "ui/panels/the_alert.h"
#include "ui/report/printer_util.h"
#include "ui/theme/theme.h"

static void fetchReportPages(const ReportRequest &report, const ReportDocument::PageRange &pages,
                             const ReportView::PagesXmlCallback &answer)
{
    const auto answerWithXml = [answer](ROResult reply) {
        CompressedUtil::tryDecompressROResult(reply);
        answer(reply.result.toString());
    };
    const HotelIds hotel(UserManager::getHotelGroupId(), report.hotelId);
    ReportFacadeService::getXmlReportByHotelId.forHotel(hotel)(report.reportCode, report.listMetaCode, report.filterSql,
                                                               report.paramMap, pages.first, pages.last,
                                                               {answer, answerWithXml});
}

ReportViewerClient::ReportViewerClient()
    : exportBtn(createPushButton("export", this, [this] { openFormatMenu(); }))
{
    auto *printBtn = createPushButton("print", this, [this] { printReport(ReportView::AllPages); });
    setStyleClass(printBtn, "primary");
    bindShortcut(printBtn, Qt::ALT | Qt::Key_P);
    reportView = new ReportView(
        {exportBtn, createPushButton("print_page", this, [this] { printReport(ReportView::ShownPage); }), printBtn});
    Column{noMargin, {reportView, 1}}.attachTo(this);
}

void ReportViewerClient::dealWithData(const QVariant &request)
{
    if (request.isValid()) // otherwise, shows the previous report again
        displayedRequest = toRecord<ReportRequest>(request);
}

// Loads the report whenever the user opens the screen or returns to it.
void ReportViewerClient::opened()
{
    exportBtn->setVisible(UserManager::hasRights("rep!out,rep!sa"));
    reportView->open(std::bind_front(fetchReportPages, displayedRequest),
                     PageZoom::fromHotelOption(optionValue("system", "report_scaling")));
    reportView->setFocus(Qt::OtherFocusReason);
}

void ReportViewerClient::printReport(ReportView::PagesToPrint pages)
{
    const bool printsWithoutGateway = PrinterUtil::isInAppPrint();
    if (printsWithoutGateway) {
        const auto showFailure = [](bool isPrinted) {
            if (!isPrinted)
                TheAlert::show(Language::text("print_faild", Language::text("printer_missing")));
        };
        constexpr int copies = 1;
        reportView->print(displayedRequest.reportDescript, copies, {this, showFailure}, pages);
        return;
    }
    // The device gateway, a separate program, fetches the report itself.
    auto parameters = displayedRequest.paramMap.toMap();
    if (pages == ReportView::ShownPage) {
        const int shownPage = reportView->currentPageIndex();
        parameters["startpage"] = shownPage;
        parameters["endpage"] = shownPage;
    }
    auto origin = DeskDevices::currentWorkstationAndUser();
    origin.hotelId = displayedRequest.hotelId;
    DeskDevices::print(IntSocketUtil::printReport(origin, {.code = displayedRequest.reportCode,
                                                           .listMetaCode = displayedRequest.listMetaCode,
                                                           .filterSql = displayedRequest.filterSql,
                                                           .parameters = parameters}),
                       displayedRequest.reportDescript);
}

void ReportViewerClient::openFormatMenu()
{
    auto *formatMenu = new CalloutPanel;
    Column buttons{};
    constexpr struct
    {
        const char *text, *format, *suffix;
    } formats[] = {
        {"report_as_pdf", "PDF", "pdf"}, {"report_as_excel", "EXCEL", "xls"}, {"report_as_word", "WORD", "doc"}};
    for (const auto &choice : formats)
        buttons->addWidget(
            formatMenu->createMenuItemButton(choice.text, [this, choice] { exportAs(choice.format, choice.suffix); }));
    buttons.attachTo(formatMenu->content());
    formatMenu->arrowStyle = "top";
    formatMenu->open(exportBtn);
}

void ReportViewerClient::exportAs(const QString &format, const QString &suffix)
{
    const auto saveFile = [this, name = displayedRequest.reportDescript + u'.' + suffix](ROResult file) {
        CompressedUtil::tryDecompressROResult(file);
        const auto content = file.result.toByteArray();
        if (content.isEmpty())
            TheAlert::show(Language::text("data_exception_quit"));
        else
            FileUtil::saveFileAs(this, name, content);
    };
    const HotelIds hotel(UserManager::getHotelGroupId(), displayedRequest.hotelId);
    ReportFacadeService::exportToFileByHotelId.forHotel(hotel)(
        format, displayedRequest.reportCode, displayedRequest.listMetaCode, displayedRequest.filterSql,
        displayedRequest.paramMap, {this, saveFile});
}
