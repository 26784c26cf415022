#include "screens/cashier/invoices/taobao_facescan_wnd.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/face_scan_service.h"
#include "screens/cashier/invoices/edit_taobao_match_master_wnd.h"
#include "ui/fields/check_box.h"

#include <QCheckBox>

namespace {

// The captions of the statuses. The index is the status that the server sends, see FaceScanStatus.
constexpr const char *faceScanStatusCaptions[] = {"face_scan_open" /* "Not matched" */, "face_scan_matched",
                                                  "face_scan_in_house"};

QVariant faceScanAssignmentStatusText(const QVariant &row)
{
    bool isNumber = false;
    const int status = value(row, "status").toString().toInt(&isNumber);
    const bool isKnown = isNumber && status >= 0 && status < int(std::size(faceScanStatusCaptions));
    return Language::text(isKnown ? faceScanStatusCaptions[status] : "face_scan_unknown");
}

// Shows only the last four characters. maskCardAndIdNumbers() would show short passport numbers in full.
QVariant maskedDocumentNumber(const QVariant &row)
{
    const auto documentNumber = value(row, "certificateNum").toString();
    return documentNumber.isEmpty() ? documentNumber : "****" + documentNumber.right(4);
}

} // namespace

// Guests who booked on the online marketplace can have their face scanned for the check-in. This screen assigns the
// scans to their reservations.
TaobaoFacescanWnd::TaobaoFacescanWnd()
    : list(new ListView(
          {.source = [this](const ListCallback &show) { fetchFaceScans(show); },
           .columns =
               {{"guestName", "guest_name", 160},
                {.field = "certificateNum", .title = "id_no_gridColumn", .width = 190, .text = maskedDocumentNumber},
                {.title = "status", .width = 105, .text = faceScanAssignmentStatusText},
                {"orderId", "face_scan_order", 160},
                {"accnt", "accounts", 90},
                {"createDatetime", "datetime", 130, GridColumn::Text, DateUtils::dateAndTimeMask}},
           .rowCountTextKey = "face_scans_counted"}))
    , stayMatchWnd(new EditTaobaoMatchMasterWnd(this))
{
    Row statusCheckBoxRow{noMargin};
    for (const auto *statusTextKey : faceScanStatusCaptions) {
        auto *statusCheckBox = new QCheckBox;
        setText(statusCheckBox, statusTextKey);
        connect(statusCheckBox, &QCheckBox::clicked, this, &TaobaoFacescanWnd::refresh);
        statusCheckBoxRow->addWidget(statusCheckBox);
        statusCheckBoxes.append(statusCheckBox);
    }
    statusCheckBoxes.first()->setChecked(true);       // the scans that aren't assigned to a stay yet
    constexpr auto actionOnEnter = "face_scan_match"; // also run by a double click
    auto *actions = new SelectedRowActions(
        list,
        {{.caption = "face_scan_match",
          .icon = "identity",
          .isEnabled = &QVariant::isValid, // also for a scan that is already matched
          .execute = [this](const QVariant &scan) { stayMatchWnd->openForFaceScan(toRecord<TaobaoFacescan>(scan)); }},
         {.caption = "refurbish" /* "Refresh" */, .icon = "refresh", .execute = [this] { refresh(); }},
         createReturnToHomeScreenAction()},
        actionOnEnter);
    Column{noMargin, Row{noMargin, statusCheckBoxRow, stretch, new ActionBar(actions)}, {list, 1}}.attachTo(this);
}

void TaobaoFacescanWnd::opened()
{
    list->clear(); // prevents clicks on outdated rows
    list->setFocus();
    refresh();
}

// If the server couldn't be told to which stays some scans belong, first tells it again.
void TaobaoFacescanWnd::refresh()
{
    FaceMatch::retryLinkingFaceScansToStays({this, [this] { list->search(); }});
}

void TaobaoFacescanWnd::fetchFaceScans(const ListCallback &show)
{
    // The server expects a comma before each status, such as ",0,2". If no box is ticked, it expects an empty text, not
    // null.
    QString tickedStatuses = "";
    for (int status = 0; status < statusCheckBoxes.size(); ++status)
        if (statusCheckBoxes[status]->isChecked())
            tickedStatuses += u',' + QString::number(status);
    TaobaoFacescan criteria;
    criteria.muiltSta = tickedStatuses;
    TaobaoFacescanFacade::list(criteria, show);
}
