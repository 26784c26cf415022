#include "screens/rooms/doorcard/door_card_owner_window.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/housekeeping/room_check.h"
#include "hotel/housekeeping/room_check_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"

using namespace DoorcardFacadeService;

DoorCardOwnerWindow::DoorCardOwnerWindow(const QString &title, const QString &text,
                                         const QList<GuestAction> &guestActions)
    : AbstractWnd(QString()) // setTitleText() sets the title
    , noGuestLabel(new QLabel)
    , possibleCardOwnersGrid(new Grid({{"rmno", "room_no", 80},
                                       {"name", "guest_name", 150},
                                       {"arr", "arr", 140, GridColumn::Text, DateUtils::dateAndTimeMask},
                                       {"dep", "dep", 140, GridColumn::Text, DateUtils::dateAndTimeMask},
                                       {"cardNum", "door_card_made", 60}}))
{
    setTitleText(title);
    showTitleBar(true);
    auto *note = new QLabel(text);
    if (text.isEmpty())
        note->hide();
    Row actions{stretch};
    for (const auto &action : guestActions) {
        auto *button = createPushButton(action.caption, this, [this, action] { runGuestAction(action); });
        button->setEnabled(false);
        actions->addWidget(button);
        guestActionButtons.append(button);
    }
    actions->addWidget(createPushButton("close_label", this, [this] { dismiss(); }));
    setStyleClass(guestActionButtons[0], "primary");
    setDefaultButton(guestActionButtons[0]);
    connect(possibleCardOwnersGrid, &Grid::rowActivated, this,
            [this, first = guestActions[0]] { runGuestAction(first); });
    possibleCardOwnersGrid->setFixedSize(Theme::size(600), Theme::size(130));
    setText(noGuestLabel, "door_card_nobody");
    noGuestLabel->hide();
    Column{note, possibleCardOwnersGrid, noGuestLabel, actions}.attachTo(content());
}

void DoorCardOwnerWindow::show(const QVariantList &guests)
{
    possibleCardOwnersGrid->setRows(guests);
    for (auto *button : guestActionButtons)
        button->setEnabled(!guests.isEmpty());
    noGuestLabel->setVisible(guests.isEmpty());
    if (guests.isEmpty())
        return;
    possibleCardOwnersGrid->selectRow(0);
    possibleCardOwnersGrid->setFocus();
}

void DoorCardOwnerWindow::runGuestAction(const GuestAction &action)
{
    const auto guest = possibleCardOwnersGrid->selectedItem();
    if (!guest.isValid())
        return;
    const auto runAction = action.handleGuest; // a copy, because closing the window can delete `action`
    if (action.keepsOpen)
        setInitialFocus(); // back to the list, for the next action
    else
        dismiss();
    runAction(toRecord<DoorcardReadMasterDto>(guest));
}

// With this focus reason, a text field below the window keeps its selection.
void DoorCardOwnerWindow::setInitialFocus() { possibleCardOwnersGrid->setFocus(Qt::PopupFocusReason); }

// Asks housekeeping to check the room before the guest checks out.
static void requestRoomCheck(const DoorcardReadMasterDto &guest)
{
    RoomCheckReportFacadeService::addRoomCheck(
        {RoomCheck::forDeparture(guest.rmno, guest.id.toDouble())},
        {UserManager::sessionContext(), [] { TheAlert::show(Language::text("door_card_check_sent")); }});
}

// Shows the guest that the encoder has reported. If it only knows the room, shows all guests of the room.
static void fetchAndShowPossibleOwners(const DoorCardOwner &owner, DoorCardOwnerWindow *ownerWindow)
{
    const auto showGuest = [ownerWindow](const std::optional<DoorcardReadMasterDto> &guest) {
        ownerWindow->show(guest ? QVariantList{QVariant::fromValue(*guest)} : QVariantList());
    };
    const auto showGuests = [ownerWindow](const QList<DoorcardReadMasterDto> &guests) {
        ownerWindow->show(toVariantRows(guests));
    };
    const auto showStays = [ownerWindow, rmno = owner.rmno](QVariantList stays) {
        // The window needs `id` and `rmno`. These rows have the id in `masterId`, and no room number.
        for (auto &stay : stays) {
            setValue(stay, "id", value(stay, "masterId"));
            setValue(stay, "rmno", rmno);
        }
        ownerWindow->show(stays);
    };
    const bool isStayKnown = owner.stayId.toLongLong() > 0;
    // The server has separate requests for encoders without a gateway.
    if (isStayKnown)
        getCardReadMasterByAccnt(owner.stayId, {ownerWindow, showGuest});
    else if (DoorCardManager::instance()->encoder.link() == EncoderLink::WithoutGateway)
        getCardReadMasterByRmno(owner.rmno, {ownerWindow, showGuests}); // guests who have a card for the room
    else
        FMasterFacadeService::findMasterBaseByrmno(owner.rmno, {ownerWindow, showStays}); // all guests of the room
}

void showOwnerOfReadCard(const DoorCardOwner &owner, AbstractWnd *cardWindow)
{
    const auto openStayStep = [cardWindow = QPointer(cardWindow)](const DoorcardReadMasterDto &guest,
                                                                  const QLatin1String &step) {
        if (cardWindow)
            cardWindow->dismiss();
        openStay(guest.id.toDouble(), StayScreenChoice::Automatic, step);
    };
    const auto folioStep = StaticConst::MASTER_STEP6; // the list of the guest's charges and payments
    const auto stayFormStep = StaticConst::MASTER_STEP5;
    const auto openFolio = [=](const DoorcardReadMasterDto &guest) { openStayStep(guest, folioStep); };
    const auto openStayForm = [=](const DoorcardReadMasterDto &guest) { openStayStep(guest, stayFormStep); };
    auto *ownerWindow = new DoorCardOwnerWindow(
        Language::text("door_card_read_title"), DoorCardManager::validityText(owner.rmno, owner.begin, owner.end),
        {{"account_handle", openFolio},
         {"door_card_open_stay", openStayForm},
         {.caption = "door_card_check_room", .handleGuest = requestRoomCheck, .keepsOpen = true}});
    ownerWindow->open();
    fetchAndShowPossibleOwners(owner, ownerWindow);
}
