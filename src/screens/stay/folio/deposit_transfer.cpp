#include "screens/stay/folio/deposit_transfer.h"

#include "hotel/folio/folio_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_lists.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/panels/callout_panel.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

namespace {

class DepositRecipientPanel : public ResultPanel<Num>
{
public:
    explicit DepositRecipientPanel(QList<FMasterDto> stays)
        : ResultPanel("trans_account_lable")
    {
        // Only guests in the house can get the deposit, because expected guests may never arrive.
        stays.removeIf([](const FMasterDto &stay) { return stay.masterBase.sta != StaySta::IN_HOUSE; });
        auto *rooms = new Grid({{"masterBase.rmno", "room_no", 80}, {"masterGuest.name", "guest_name", 180}});
        rooms->setIdentity("masterBase.id");
        rooms->setRows(stays);
        rooms->setMinimumSize(Theme::size(300), Theme::size(240));
        rooms->selectRow(0);
        const auto take = [this, rooms] { finish(value(rooms->selectedItem(), "masterBase.id").value<Num>()); };
        connect(rooms, &Grid::picked, this, take);
        Column{rooms, okCancel(take)}.attachTo(content());
    }
};

} // namespace

void offerDepositTransfer(const FMasterDto &reservation, const char *question, const Callback<> &moved)
{
    const auto receivers = StayLists::depositRecipients(reservation);
    auto *login = UserManager::sessionContext();
    const auto move = [=, from = reservation.masterBase.id](Num stay) {
        StaticVar::updatedByMe.insert(stay.toId());
        AccountFacadeService::transAccountCreditToMB({}, from, stay, moved,
                                                     {login, [moved](const Fault &fault) { showFault(fault, moved); }});
    };
    // If more guests are expected, the first one must not get the whole deposit without a question, nor by just
    // pressing Enter.
    const bool expectsOthers =
        std::ranges::any_of(reservation.rsvSrcList, [](const auto &block) { return block.rmnum > 0; }) ||
        std::ranges::any_of(receivers, [](const auto &stay) { return stay.masterBase.sta == StaySta::RESERVED; });
    if (receivers.size() == 1 && !expectsOthers)
        return move(receivers[0].masterBase.id);
    const Callback<> chooseStay{login, [=] { (new DepositRecipientPanel(receivers))->open(nullptr, {login, move}); }};
    if (!receivers.isEmpty())
        expectsOthers ? TheAlert::confirmDefaultNo(Language::text(question), chooseStay)
                      : TheAlert::confirm(Language::text(question), chooseStay);
}
