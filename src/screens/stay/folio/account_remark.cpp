#include "screens/stay/folio/account_remark.h"

#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/record_model.h"

#include <QLabel>

void AccountRemarkWnd::open(const AccountTransRmDto &line, bool history)
{
    const auto row = QVariant::fromValue(line);
    const QStringList what{line.rmno, localizedValue(row, "taDescript|taDescriptEn").toString(),
                           (line.isPayment() ? line.pay : line.charge).toString(), folioFlags(row)};
    // What a terminal wrote there stays, and so do the digits of cards that aren't shown.
    const auto shown = [](Account line) {
        line.taRemark = LineRemark::of(line.taRemark).maskedText();
        return line;
    };
    const auto remark = std::make_shared<LineRemark>();
    const RecordStore<Account> lines{
        .find =
            [=](const Account &one, const Callback<std::optional<Account>> &now) {
                const auto take = [=](const Account &found) {
                    *remark = LineRemark::of(found.taRemark);
                    now(shown(found));
                };
                (history ? AccountFacadeService::findAccountHistoryById
                         : AccountFacadeService::findAccountById)(one.id, {UserManager::sessionContext(), take});
            },
        .change =
            [=](const Account &line, const RecordStore<Account>::SaveCallback &saved) {
                (history ? AccountFacadeService::updateHistoryTaremark
                         : AccountFacadeService::updateTaremark)(line.id, remark->withEditedText(line.taRemark), saved);
            }};
    auto *dialog = new FormDialog(
        "remark", shown(line),
        {{{}, nullptr, new QLabel(what.join("  ").trimmed())}, {"taRemark", nullptr, new TextAreaCanEnter}}, lines);
    if (line.transAccnt.orZero() > 0)
        dialog->addLink("folio_open_other",
                        [accnt = line.transAccnt] { EventLocator::dispatchEvent(EventTypes::OPEN_ME, accnt); });
    const auto read = [id = line.id] { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {id}); };
    dialog->open(CompletionHandler(UserManager::sessionContext(), read, [read](const Fault &) { read(); }));
}
