#include "screens/cashier/invoices/edit_taobao_match_master_wnd.h"

#include "app/open_stay.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/face_scan_service.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/stay/stay_service.h"
#include "ui/lists/list_view.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLineEdit>
#include <QPushButton>

namespace {

void fetchReservedStays(const QString &searchText, const Callback<Container> &show)
{
    constexpr int firstPage = 1, maxShownStays = 16; // to find others, the user types more of the name
    const TextOrNull defaultOrder;
    FMasterFacadeService::listReserve1(FaceMatch::buildReservedStayQueryFromText(searchText), firstPage, maxShownStays,
                                       StayLists::serverListNumber(StayLists::Reservations), defaultOrder, show);
}

// Asks a question with the buttons OK and Cancel.
void runAfterConfirmation(const QString &questionKey, const Callback<> &onConfirmed)
{
    const auto runIfConfirmed = [onConfirmed](TheAlert::Button pressed) {
        if (pressed == TheAlert::OK)
            onConfirmed();
    };
    TheAlert::ask(Language::text(questionKey), TheAlert::OK | TheAlert::CANCEL, {onConfirmed.owner(), runIfConfirmed});
}

} // namespace

// Lets the user select the reservation to which a face scan belongs.
EditTaobaoMatchMasterWnd::EditTaobaoMatchMasterWnd(QWidget *owner)
    : CalloutPanel("face_scan_match_title", owner)
    , searchTextTi(new QLineEdit) // the text to search for
    , reservationListView(
          new ListView({.source =
                            [](const ListQuery &query, const Callback<Container> &show) {
                                fetchReservedStays(query.fields.value("typed").toString(), show);
                            },
                        .columns = {{"rsvNo", "res_no_vy_now_arrive", 125},
                                    {"username", "guest_name", 115},
                                    {"rsvMan", "res_person" /* "Booker" */, 115},
                                    {"rmno", "room_no", 80},
                                    {"rmtype", "room_type", 90},
                                    {"arr", "arr_date", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                                    {"dep", "dep_date", 100, GridColumn::Text, DateUtils::dayAndTimeMask}},
                        .identity = "accnt",
                        .search = {{"face_scan_search", searchTextTi, "typed"}}}))
{
    auto *assignFaceScanButton = createPushButton("face_scan_match", this, [this] {
        const auto selectedStay = reservationListView->selected().value(0); // invalid if none is selected
        assignFaceScanToStay(selectedStay);
    });
    auto *checkInWithoutReservationButton =
        createPushButton("face_scan_create", this, [this] { confirmCheckInWithoutReservation(); });
    reservationListView->setMinimumSize(Theme::size(760), Theme::size(340));
    connect(reservationListView->grid, &Grid::rowActivated, this, &EditTaobaoMatchMasterWnd::assignFaceScanToStay);
    setStyleClass(assignFaceScanButton, "primary");
    Column{reservationListView, Row{checkInWithoutReservationButton, stretch, assignFaceScanButton,
                                    createPushButton("quit", this, [this] { dismiss(); })}}
        .attachTo(content());
}

void EditTaobaoMatchMasterWnd::openForFaceScan(const TaobaoFacescan &scan)
{
    faceScan = scan;
    reservationListView->clear();
    open();
    searchTextTi->setText(scan.guestName);
    reservationListView->submitSearch();
}

void EditTaobaoMatchMasterWnd::assignFaceScanToStay(const QVariant &stay)
{
    if (!stay.isValid()) { // none is selected
        TheAlert::show(Language::text("face_scan_no_stay"), TheAlert::noTitle);
        return;
    }
    const Num stayId = value(stay, "accnt").toDouble();
    auto matchedScan = faceScan;
    matchedScan.accnt = stayId.toString();
    runAfterConfirmation("face_scan_use" /* "Add the scanned document to this reservation?" */,
                         {this, [=, this] { saveMatchAndOpenStay(matchedScan, stayId); }});
}

void EditTaobaoMatchMasterWnd::saveMatchAndOpenStay(const TaobaoFacescan &matchedScan, Num stayId)
{
    const auto openMatchedStay = [this, stayId] {
        dismiss();
        openStay(stayId);
    };
    TaobaoFacescanFacade::updateScanResultToMaster(matchedScan, {this, openMatchedStay});
}

void EditTaobaoMatchMasterWnd::confirmCheckInWithoutReservation()
{
    runAfterConfirmation("face_scan_register" /* "Start a new stay with the scanned document?" */,
                         {this, &EditTaobaoMatchMasterWnd::startCheckInWithoutReservation});
}

void EditTaobaoMatchMasterWnd::startCheckInWithoutReservation()
{
    auto stay = DataUtil::generateInitFMasterDto();
    stay.masterGuest.name = faceScan.guestName;
    stay.masterGuest.name2 = faceScan.guestName; // the English name; the scan contains only one name
    stay.masterGuest.idNo = faceScan.certificateNum;
    FaceMatch::saveFaceScanUntilCheckIn(faceScan, stay); // then the server is told to which stay it belongs
    dismiss();
    const auto &checkInScreen = StaticConst::CLIENT_MASTER;
    Views::openClient(checkInScreen, QVariant::fromValue(stay));
}
