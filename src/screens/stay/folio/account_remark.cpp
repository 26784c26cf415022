#include "screens/stay/folio/account_remark.h"

#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/grids/record_model.h"

#include <QLabel>

// A remark can also contain data from the card terminal. Shows only the text that users have entered, and masks card
// numbers.
static Account maskAccountRemark(Account account)
{
    account.taRemark = LineRemark::parse(account.taRemark).maskedText();
    return account;
}

// Fetches and saves lines with masked remarks. Saving keeps the hidden parts.
static RecordStore<Account> createMaskedRemarkStore(bool isHistory)
{
    const auto unmaskedRemark = std::make_shared<LineRemark>(); // set by `find`, which is always called before `update`
    return {.find =
                [=](const Account &account, const Callback<std::optional<Account>> &done) {
                    const auto handleAccount = [=](const Account &currentAccount) {
                        *unmaskedRemark = LineRemark::parse(currentAccount.taRemark);
                        done(maskAccountRemark(currentAccount));
                    };
                    const auto &findAccount = isHistory ? AccountFacadeService::findAccountHistoryById
                                                        : AccountFacadeService::findAccountById;
                    findAccount(account.id, {UserManager::sessionContext(), handleAccount});
                },
            .update =
                [=](const Account &edited, const RecordStore<Account>::SaveCallback &saved) {
                    const auto &updateRemark =
                        isHistory ? AccountFacadeService::updateHistoryTaremark : AccountFacadeService::updateTaremark;
                    updateRemark(edited.id, unmaskedRemark->fullTextAfterEdit(edited.taRemark), saved);
                }};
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
    auto *dialog = new FormDialog("remark", maskAccountRemark(storedLine), {detailsField, remarkField},
                                  createMaskedRemarkStore(isHistory));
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
