#include "screens/stay/folio/deposit_transfer.h"

#include "hotel/folio/folio_service.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_lists.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/callout_panel.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

namespace {

class DepositRecipientPanel : public DialogWithResult<Num>
{
public:
    explicit DepositRecipientPanel(QList<FMasterDto> stays)
        : DialogWithResult("trans_account_lable")
    {
        // Only guests in the house can get the deposit, because expected guests may never arrive. At least one guest is
        // in the house: see StayLists::depositTransferTargets().
        stays.removeIf([](const FMasterDto &stay) { return stay.masterBase.sta != StaySta::IN_HOUSE; });
        auto *roomGrid = new Grid({{"masterBase.rmno", "room_no", 80}, {"masterGuest.name", "guest_name", 180}});
        roomGrid->setRowIdentity("masterBase.id");
        roomGrid->setRows(stays);
        roomGrid->setMinimumSize(Theme::size(300), Theme::size(240));
        roomGrid->selectRow(0);
        const auto finishWithSelectedRoom = [this, roomGrid] {
            closeWithResult(value(roomGrid->selectedItem(), "masterBase.id").value<Num>());
        };
        connect(roomGrid, &Grid::rowActivated, this, finishWithSelectedRoom);
        Column{roomGrid, createOkCancelButtons(finishWithSelectedRoom)}.attachTo(content());
    }
};

void transferDepositToStay(Num reservation, Num stay, const Callback<> &refresh)
{
    StaticVar::updatedByMe.insert(stay.toId());
    const auto handleFault = [refresh](const Fault &fault) { showFaultOfChange(fault, refresh); };
    // In this name, "MB" is the stay that gets the deposit.
    AccountFacadeService::transAccountCreditToMB(reservation, stay, refresh,
                                                 {UserManager::sessionContext(), handleFault});
}

} // namespace

void transferDepositAfterCheckIn(const FMasterDto &reservation, const char *question, const Callback<> &refresh)
{
    const auto stays = StayLists::depositTransferTargets(reservation); // also those of guests who are still expected
    const bool canTransferDeposit = !stays.isEmpty();
    if (!canTransferDeposit)
        return;
    const auto transferDeposit = [refresh, reservationId = reservation.masterBase.id](Num stay) {
        transferDepositToStay(reservationId, stay, refresh);
    };
    const bool hasRoomWithoutGuest =
        std::ranges::any_of(reservation.rsvSrcList, [](const RsvSrc &block) { return block.rmnum > 0; });
    const bool hasReservedGuest =
        std::ranges::any_of(stays, [](const FMasterDto &stay) { return stay.masterBase.sta == StaySta::RESERVED; });
    const bool expectsMoreGuests = hasRoomWithoutGuest || hasReservedGuest;
    if (stays.size() == 1 && !expectsMoreGuests)
        return transferDeposit(stays[0].masterBase.id);
    auto *login = UserManager::sessionContext();
    const auto chooseStay = [=] {
        auto *panel = new DepositRecipientPanel(stays);
        QWidget *const noAnchor = nullptr;
        panel->open(noAnchor, {login, transferDeposit});
        TypeAhead::requireReading(panel); // a second Enter would choose the first guest
    };
    // If more guests are expected, the first one would get the whole deposit. The default answer is No then, so that a
    // late Enter doesn't confirm the transfer.
    if (expectsMoreGuests)
        TheAlert::confirmDefaultNo(Language::text(question), {login, chooseStay});
    else
        TheAlert::confirm(Language::text(question), {login, chooseStay});
}
