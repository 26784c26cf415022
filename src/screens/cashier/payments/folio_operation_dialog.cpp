#include "screens/cashier/payments/folio_operation_dialog.h"

#include "base/constants.h"
#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/cashier/deposits.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/codes/code_lists.h"
#include "local/codes/transaction_codes.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/field_table.h"
#include "ui/grids/record_model.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

namespace {

// Finds another guest's account by room or name. Shows both, because two guests may have the same name.
constexpr CodeListDefinition guestAccountListDefinition{
    .key = "id",
    .descript = "roomAndName",
    .searchedFields = {"rmno", "name"},
    .columns = {{{"rmno", "room_no", 90}, {"name", "name", 200}, {"id", "accounts", 90}}},
    .isServerSearch = true,
    .inputHidesCode = true,
    .isForMoneyPosting = true}; // after an invalid input, the previous account isn't restored

struct EnteredFolioOperation
{
    CodeTransaction code;
    CodeArticle article;
    DecimalQuantity quantity;
    Money amount;
    QString target; // id of the account that gets the transferred lines
    QString reason, remark;
    QDateTime startedAt; // prevents posting the entry twice
};

using FolioLines = QList<AccountTransRmDto>;

Money folioLineAmount(const AccountTransRmDto &line) { return line.isPayment() ? line.pay : line.charge; }

QStringList folioLineIds(const FolioLines &lines)
{
    QStringList ids;
    for (const auto &line : lines)
        ids.append(line.id.toString());
    return ids;
}

// Describes one line by its name and amount, or several lines by their number and total.
QString describeFolioLines(const FolioLines &lines)
{
    if (lines.size() == 1)
        return localizedValue(QVariant::fromValue(lines[0]), "taDescript|taDescriptEn").toString() + "  " +
               folioLineAmount(lines[0]).toString();
    Money sum = 0;
    for (const auto &line : lines)
        sum += line.charge - line.pay;
    return Language::text("folio_lines", lines.size(), sum);
}

// Posts a charge. If the same charge is sent again after a failure, it isn't posted twice.
void postCharge(const FMasterDto &stay, const FolioLines &, const EnteredFolioOperation &entry,
                const Callback<QList<Num>> &done, const Callback<Fault> &failed)
{
    // toFolioLine() creates the line of a payment, which then becomes a charge.
    Deposits::EnteredPayment entered;
    entered.code = entry.code;
    entered.remark = entry.remark;
    entered.entryStartedAt = entry.startedAt;
    auto line = Deposits::toFolioLine(stay, entered);
    line.pay = 0;
    line.charge = entry.amount;
    line.reason = entry.reason;
    if (!entry.article.code.isEmpty()) {
        line.articleCode = entry.article.code;
        line.quantity = entry.quantity;
        const auto articleName = localizedValue(QVariant::fromValue(entry.article), "descript|descriptEn").toString();
        const auto remark = articleName + " × " + entry.quantity.toString() + ' ' + entry.remark;
        line.taRemark = remark.trimmed();
    }
    const auto reportPostedLine = [done](Num lineId) { done({lineId}); };
    Deposits::postPaymentOrCharge(line, {UserManager::sessionContext(), reportPostedLine}, failed);
}

struct FolioLineChange
{
    FolioChanges::SendRequest send;
    // Makes the same change in a copy of a line. If the reply gets lost and the server's line equals the copy, the
    // change has arrived.
    std::function<void(Account &line)> applyToCopy;
    QList<Num> resultLines{}; // selected in the folio afterwards
};

void sendFolioLineChange(const FolioLines &lines, const EnteredFolioOperation &entry, const FolioLineChange &change,
                         const Callback<QList<Num>> &done, const Callback<Fault> &failed)
{
    QList<Account> changedLines(lines.begin(), lines.end());
    std::ranges::for_each(changedLines, change.applyToCopy);
    const auto reportDone = [done, resultLines = change.resultLines] { done(resultLines); };
    FolioChanges::sendLineChangeRequest(changedLines, describeFolioLines(lines), entry.startedAt, change.send,
                                        {UserManager::sessionContext(), reportDone}, failed);
}

void reverseLines(const FMasterDto &stay, const FolioLines &lines, const EnteredFolioOperation &entry,
                  const Callback<QList<Num>> &done, const Callback<Fault> &failed)
{
    const auto sendReversal = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        AccountFacadeService::balanceAccountReason(folioLineIds(lines), stay.masterBase.id.toString(), entry.reason,
                                                   requestDone, requestFailed);
    };
    const auto apply = [](Account &line) { line.actFlag = Account::Reversal; };
    sendFolioLineChange(lines, entry, {.send = sendReversal, .applyToCopy = apply}, done, failed);
}

void splitFolioLine(const FMasterDto &, const FolioLines &lines, const EnteredFolioOperation &entry,
                    const Callback<QList<Num>> &done, const Callback<Fault> &failed)
{
    FolioOperationParameters request;
    request.lineToSplit = lines.first();
    request.splitAmount = entry.amount;
    const auto send = [request](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        AccountSubFacadeService::splitAccount(request.toAccountDto(), requestDone, requestFailed);
    };
    const auto apply = [part = request.splitAmount](Account &line) {
        auto &amount = line.isPayment() ? line.pay : line.charge;
        amount -= part;
    };
    sendFolioLineChange(lines, entry, {.send = send, .applyToCopy = apply, .resultLines = {request.lineToSplit.id}},
                        done, failed);
}

void transferLines(const FMasterDto &stay, const FolioLines &lines, const EnteredFolioOperation &entry,
                   const Callback<QList<Num>> &done, const Callback<Fault> &failed)
{
    const auto send = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        const QString targetKind = "F"; // the account of a guest
        AccountFacadeService::transferAccount(stay.masterBase.id.toString(), entry.target, targetKind,
                                              UserManager::getCashier(), entry.reason, folioLineIds(lines),
                                              entry.remark, requestDone, requestFailed);
    };
    const auto apply = [to = Num(entry.target.toDouble())](Account &line) {
        line.actFlag = Account::Transferred;
        line.transAccnt = to;
    };
    sendFolioLineChange(lines, entry, {.send = send, .applyToCopy = apply}, done, failed);
}

enum FolioOperationFormRow {
    TransactionCode = 1,
    Amount = 2,
    TargetAccount = 4,
    Reason = 8,
    Remark = 16,
    Article = 32 // the article and its quantity
};
using FolioOperationFunction = void (*)(const FMasterDto &stay, const FolioLines &lines,
                                        const EnteredFolioOperation &entry, const Callback<QList<Num>> &done,
                                        const Callback<Fault> &failed);
struct FolioOperationFormDefinition
{
    const char *title;
    int rows; // combines values of FolioOperationFormRow
    FolioOperationFunction send;

    bool hasRow(FolioOperationFormRow row) const { return rows & row; }
};
// Indexed by FolioOperationDialog::Kind.
constexpr FolioOperationFormDefinition formDefinitions[] = {
    {"folio_post", TransactionCode | Amount | Remark, postCharge},
    {"folio_article", Article | Remark, postCharge},
    {"folio_adjust", TransactionCode | Amount | Reason | Remark, postCharge},
    {"folio_reverse", Reason, reverseLines},
    {"folio_split", Amount, splitFolioLine},
    {"folio_transfer", TargetAccount | Reason | Remark, transferLines}};

// Returns the SQL condition for guests with this room or name. Spaces in Latin names are ignored. Nobody matches an
// empty text.
QString guestSearchCondition(const QString &typed)
{
    const auto pattern = '%' + typed + '%';
    return bindSqlValues(u"? <> '' AND (a.rmno = ? OR b.name LIKE ? OR REPLACE(b.name2, ' ', '') LIKE "
                         u"REPLACE(?, ' ', ''))",
                         {typed, typed, pattern, pattern});
}

// Returns the accounts that can get the lines. These are all except the accounts to which the lines belong.
SuggestedRecords transferTargets(const QVariantList &stays, const FolioLines &lines)
{
    const auto canReceiveLines = [&](const QVariant &account) {
        const Num id = value(account, "id").toDouble();
        return std::ranges::find(lines, id, &AccountTransRmDto::accnt) == lines.end();
    };
    QVariantList accounts;
    for (const auto &row : filterRows(stays, canReceiveLines)) {
        auto account = toMap(row);
        account["roomAndName"] = (valueToText(account["rmno"]) + ' ' + valueToText(account["name"])).trimmed();
        accounts.append(account);
    }
    // Enter selects the first row, so guests in house ("I") come before reservations ("R").
    const auto status = [](const QVariant &account) { return value(account, "sta").toString(); };
    std::ranges::stable_sort(accounts, {}, status);
    return SuggestedRecords(accounts);
}

// Creates the field for the account that gets the lines.
SuggestDataInput *createTransferTargetField(const FolioLines &lines)
{
    const auto fetchSuggestions = [lines](const QString &typed, const SuggestedRecordsCallback &showSuggestions) {
        const auto showAccounts = [=](const QVariantList &stays) { showSuggestions(transferTargets(stays, lines)); };
        // This list doesn't contain guests who have paid and left, to whom nothing can be posted.
        FCommonFacadeService::listBySyslistMeta("list_master_cur_f", guestSearchCondition(typed),
                                                {UserManager::sessionContext(), showAccounts});
    };
    return new SuggestDataInput(guestAccountListDefinition, fetchSuggestions);
}

} // namespace

FolioOperationDialog::FolioOperationDialog(Kind kind, const FMasterDto &stay, const QList<AccountTransRmDto> &lines,
                                           const Callback<QList<Num>> &done)
    : AbstractWnd(formDefinitions[kind].title)
    , kind(kind)
    , stay(stay)
    , lines(lines)
    , onDone(done)
    , startedAt(createUniqueTimestamp())
    , code(new SuggestDataInput(
          transactionCodeListDefinition,
          [] { return LocalDBUtil::getCodeTransactionCharge({.scope = StaticConst::APP_SCOPE_FRONT}); }))
    , article(new SuggestDataInput(articleListDefinition, [] { return LocalDBUtil::getCodeArticle(); }))
    , target(createTransferTargetField(lines))
    , quantity(new NumericTextinput)
    , amount(new NumericTextinput)
    , errorLabel(new QLabel)
{
    for (auto *field : {code, article})
        field->holdsFocusUntilLoaded = true; // until then, the field still has the previous code
    if (kind == PostAdjustment)
        setPlaceholder(amount, "adjust_example"); // "-50 takes 50 off"
    createFields();
    auto *linesLabel = new QLabel;
    if (!lines.isEmpty())
        linesLabel->setText(describeFolioLines(lines));
    errorLabel->setWordWrap(true);
    errorLabel->hide();
    const auto submit = [this] { FieldTable::submit({fields}, {this, &FolioOperationDialog::send}); };
    Column{linesLabel, fields->formForDialog(), errorLabel, createOkCancelButtons(submit)}.attachTo(content());
    linesLabel->setVisible(!lines.isEmpty());
    fields->show(QVariantMap{{"quantity", 1}});
    content()->setMinimumWidth(Theme::size(360));
}

void FolioOperationDialog::createFields()
{
    QWidget *reason = nullptr;
    if (kind == PostAdjustment)
        reason = new SuggestDataInput(SuggestDescReason, createServerListSource("descReason"));
    else
        reason = new QLineEdit;
    const auto hasRow = [this](FolioOperationFormRow row) {
        return [this, row] { return formDefinitions[kind].hasRow(row); };
    };
    const auto isCodeEntered = [this] { return !selectedChargeCode().code.isEmpty(); }; // an article has one, too
    const auto isQuantityEntered = [this] { return quantity->value() > 0; };
    const auto isAccountEntered = [this] { return !selectedTargetAccount().isEmpty(); };
    fields = new FieldTable(
        this,
        {{"article",
          "folio_item",
          article,
          {.check = errorUnless("folio_article_missing", isCodeEntered), .isShown = hasRow(Article)}},
         {"quantity",
          "article_num",
          quantity,
          {.check = errorUnless("folio_quantity_missing", isQuantityEntered), .isShown = hasRow(Article)}},
         {"code",
          "charge_code_colon",
          code,
          {.check = errorUnless("fee_code_not_null", isCodeEntered), .isShown = hasRow(TransactionCode)}},
         {"amount", "money_colon", amount, {.check = required("enter_amount"), .isShown = hasRow(Amount)}},
         {"target",
          "folio_target",
          target,
          {.check = errorUnless("folio_target_missing", isAccountEntered), .isShown = hasRow(TargetAccount)}},
         {"reason", "folio_reason", reason, {.check = required("folio_reason_missing"), .isShown = hasRow(Reason)}},
         {"remark", "remark", new QLineEdit, {.isShown = hasRow(Remark)}}});
}

// An article has a charge code of its own.
CodeTransaction FolioOperationDialog::selectedChargeCode() const
{
    if (!formDefinitions[kind].hasRow(Article))
        return code->selectedItem<CodeTransaction>();
    const auto codeOfArticle = article->selectedItem<CodeArticle>().taCode;
    return LocalDBUtil::getCodeTransactionByCode(codeOfArticle).value_or(CodeTransaction());
}

QString FolioOperationDialog::selectedTargetAccount() const
{
    const auto id = value(target->selectedItem(), "id").toDouble();
    return id > 0 ? Num(id).toString() : QString();
}

void FolioOperationDialog::send()
{
    const auto &form = formDefinitions[kind];
    EnteredFolioOperation entry{.code = selectedChargeCode(),
                                .article = article->selectedItem<CodeArticle>(),
                                .quantity = quantity->value(),
                                .amount = amount->value(),
                                .target = selectedTargetAccount(),
                                .reason = fields->text("reason"),
                                .remark = fields->text("remark"),
                                .startedAt = startedAt};
    if (form.hasRow(Article))
        entry.amount = entry.article.price.toDouble() * entry.quantity.toDouble();
    defaultButton()->setEnabled(false);
    const auto closeAndReport = [this](const QList<Num> &changedLineIds) {
        dismiss();
        onDone(changedLineIds);
    };
    form.send(stay, lines, entry, {this, closeAndReport}, {this, &FolioOperationDialog::handleFault});
}

void FolioOperationDialog::handleFault(const Fault &fault)
{
    defaultButton()->setEnabled(true);
    const bool canUserRetry = bool(fault.retry);
    const bool opensMessageBox = canUserRetry || PendingRequest::isAlreadyProcessedFault(fault);
    restoreFocusAfterFault(opensMessageBox);
    const bool isSessionLost = fault.kind == Fault::NoSession; // the lock window already tells the user
    if (!isSessionLost)
        refreshLinesOnScreen();
    // The server already has this entry, so it is done. The message below says so.
    if (PendingRequest::isDuplicateOfProcessedRequest(fault)) {
        dismiss();
        const QList<Num> unknownLines;
        onDone(unknownLines);
    }
    if (opensMessageBox) {
        MivoUtil::showFaultMessage(fault);
        return;
    }
    errorLabel->setText(faultText(fault));
    errorLabel->setHidden(isSessionLost);
}

// The default button was disabled during the request. If it had the focus, the dialog itself has it now.
void FolioOperationDialog::restoreFocusAfterFault(bool opensMessageBox)
{
    auto *focused = window()->focusWidget();
    const bool hasButtonLostFocus = focused == this;
    if (hasButtonLostFocus && opensMessageBox)
        defaultButton()->setFocus(Qt::PopupFocusReason); // like in a newly opened dialog
    else if (hasButtonLostFocus)
        setInitialFocus();
    else if (auto *focusedAmount = qobject_cast<SelectAllInput *>(focused))
        focusedAmount->selectAll(); // so that the next key press replaces the amount
}

// The server may have processed the request although it has failed, or a colleague may have changed the lines.
void FolioOperationDialog::refreshLinesOnScreen()
{
    QList<Num> lineIds;
    for (const auto &line : lines)
        lineIds.append(line.id);
    EventLocator::dispatchEvent(EventTypes::DATAGRID_REFRESH, lineIds);
}
