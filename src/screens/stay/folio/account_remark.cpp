#include "screens/stay/folio/account_remark.h"

#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/record_model.h"

#include <QLabel>

static RecordStore<Account> createFolioRemarkStore(bool isHistory)
{
    const auto findLine = [isHistory](const Account &line, const Callback<std::optional<Account>> &found) {
        const auto &findAccount =
            isHistory ? AccountFacadeService::findAccountHistoryById : AccountFacadeService::findAccountById;
        findAccount(line.id, {UserManager::sessionContext(), [found](const Account &current) { found(current); }});
    };
    const auto saveRemark = [isHistory](const Account &line, const QString &remark, const auto &saved) {
        const auto &updateRemark =
            isHistory ? AccountFacadeService::updateHistoryTaremark : AccountFacadeService::updateTaremark;
        updateRemark(line.id, remark, saved);
    };
    return createMaskedRemarkStore<Account>(findLine, saveRemark);
}

void AccountRemarkWnd::open(const AccountTransRmDto &line, bool isHistory)
{
    const auto row = QVariant::fromValue(line);
    const auto amount = line.isPayment() ? line.pay : line.charge;
    const QStringList details{line.rmno, localizedValue(row, "taDescript|taDescriptEn").toString(), amount.toString(),
                              settlementAndTransferMarks(row)};
    const QByteArray notInRecord;
    const FormField detailsField{notInRecord, noCaption, new QLabel(details.join("  ").trimmed())};
    const FormField remarkField{"taRemark", noCaption, new TextAreaCanEnter};
    const Account &storedLine = line; // without the fields that AccountTransRmDto adds for the list
    auto *dialog = new FormDialog("remark", withMaskedRemark(storedLine), {detailsField, remarkField},
                                  createFolioRemarkStore(isHistory));
    const bool wasTransferred = line.transAccnt.orZero() > 0;
    if (wasTransferred)
        dialog->addCloseLink("folio_open_other", [accnt = line.transAccnt] {
            EventLocator::dispatchEvent(EventTypes::OPEN_ACCOUNT_OF_TRANSFER, accnt);
        });
    const auto refreshFolio = [id = line.id] { EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, {id}); };
    // A failed request may still have changed the remark.
    const auto refreshAfterFault = [refreshFolio](const Fault &) { refreshFolio(); };
    dialog->open(CompletionHandler(UserManager::sessionContext(), refreshFolio, refreshAfterFault));
}
