#include "screens/cards/card_account_client.h"

#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/member/card_service.h"
#include "screens/cards/card_forms.h"

namespace {

QVariant accountBalance(const QVariant &row)
{
    const auto account = CardAccountMaster::fromListRow(row);
    return account.countsUses() ? QVariant(account.remainingUses()) : QVariant::fromValue(account.balance());
}

// Unlike the balance, includes the credit limit, and excludes frozen amounts.
QVariant accountAvailableAmount(const QVariant &row)
{
    const auto account = CardAccountMaster::fromListRow(row);
    return account.countsUses() ? QVariant(account.remainingUses()) : QVariant::fromValue(account.availableAmount());
}

QVariant accountStateText(const QVariant &row)
{
    return CardAccountMaster::fromListRow(row).isClosed() ? Language::text("card_account_closed") : QString();
}

bool isMainAccountRow(const QVariant &row) { return CardAccountMaster::fromListRow(row).tag == CardAccountTag::BASE; }

// Creates a column for the amount that an entry adds or deducts. If the account counts prepaid uses, the column shows
// their number.
GridColumn createEntryAmountColumn(const char *title, const char *moneyField, const char *usesField)
{
    return {.title = title, .width = 80, .text = [=](const QVariant &row) {
                const int uses = value(row, usesField).toInt();
                const Money amount = value(row, moneyField).toDouble();
                if (uses != 0)
                    return QVariant(uses);
                return amount == Money(0) ? QVariant() : QVariant::fromValue(amount);
            }};
}

} // namespace

CardAccountClient::CardAccountClient()
    : CardScreen(
          {{"balance", [](const CardInfoDto &card) { return card.cardBase.balance().toString(); }},
           {"freeze_gridColumn", [](const CardInfoDto &card) { return card.cardBase.freeze.toString(); }},
           {"credit_label", [](const CardInfoDto &card) { return card.cardBase.credit.toString(); }},
           {"card_availBalance", [](const CardInfoDto &card) { return card.cardBase.availableAmount().toString(); }}},
          cardMoneyActions())
    , accountListView(
          new ListView({.source = [this](const ListCallback &answer) { fetchAccounts(answer); },
                        .columns = {{"name", "card_accnt_name", 130},
                                    {.title = "balance", .width = 70, .text = accountBalance},
                                    {.title = "card_availBalance", .width = 70, .text = accountAvailableAmount},
                                    {.title = "status", .width = 60, .text = accountStateText}},
                        .identity = "accnt", // the account's id
                        .isInitialRow = isMainAccountRow}))
{
    createEntryList({.serverList = "ListCardAccount_f",
                     .hotelField = "a.hotel_id",
                     .createCardCondition = [this] { return entriesOfSelectedAccountCondition(); },
                     .columns = {{"biz_date", "biz_date", 85},
                                 {"ta_descript|ta_descript_en", "descript", 120},
                                 createEntryAmountColumn("card_paid_in", "pay", "times_pay"),
                                 createEntryAmountColumn("card_paid_out", "charge", "times_charge"),
                                 {"ta_remark", "remark", 110},
                                 {"create_user", "user", 60}}});
    connect(accountListView->grid, &Grid::rowSelectionChanged, this, &CardAccountClient::loadSelectedCardAccount);
    auto *pricePerUseRow = new QWidget;
    auto *pricePerUseLabel = new QLabel;
    Row{noMargin, "price_unin_gridColumn" /* "Unit price" */, pricePerUseLabel, stretch}.attachTo(pricePerUseRow);
    // When an account has loaded, loadSelectedCardAccount() refreshes the actions, which emits this signal.
    connect(actions, &ActionList::statesUpdated, pricePerUseRow, [=, this] {
        const auto &pricePerUse = shownCard.selectedAccount.chargePt;
        pricePerUseLabel->setText(pricePerUse);
        pricePerUseRow->setVisible(shownCard.selectedAccount.countsUses());
    });
    const Column accountColumn{noMargin, {accountListView, 1}, pricePerUseRow};
    constexpr int buttonsPerRow = 7;
    constexpr int accountWidth = 2, entryWidth = 3; // shares of the screen's width
    Column{header,
           new ActionBar(actions, buttonsPerRow),
           {Row{noMargin, {accountColumn, accountWidth}, {entryListView, entryWidth}}, 1}}
        .attachTo(this);
}

void CardAccountClient::fetchAccounts(const ListCallback &answer) const
{
    if (!shownCard.isLoaded())
        return answer(QVariantList());
    FCommonFacadeService::listBySyslistMeta(
        "list_card_accountMaster_f", bindSqlValues(u" card_id = ?", {shownCard.card.cardBase.id.toId()}), answer);
}

// Returns an empty condition if no account is selected. The list of entries is empty then.
QString CardAccountClient::entriesOfSelectedAccountCondition() const
{
    const auto &account = shownCard.selectedAccount;
    const bool isAccountSelected = !account.isNew();
    return isAccountSelected ? bindSqlValues(u" accnt = ?", {account.id.toId()}) : QString();
}

// Fetches the selected account, because the list contains only a part of its data. After a reload of the list, fetches
// the same account again.
void CardAccountClient::loadSelectedCardAccount()
{
    const auto id = valueToText(value(accountListView->selected().value(0), "accnt"));
    const bool isOtherAccountSelected = id != shownCard.selectedAccount.id.toString();
    if (isOtherAccountSelected) {
        shownCard.selectedAccount = {};
        shownCard.selectedEntry = {};
        entryListView->clear();
        actions->refresh();
    }
    latestAccountRequest.discardPending();
    if (id.isEmpty())
        return;
    const auto showAccount = latestAccountRequest([this](const std::optional<CardAccountMaster> &account) {
        shownCard.selectedAccount = account.value_or(CardAccountMaster());
        actions->refresh();
        entryListView->search();
    });
    CardFacadeService::findCardAccountMasterById(id, {contextWhileOpen(), showAccount});
}

void CardAccountClient::reloadOrClearCardLists()
{
    if (shownCard.isLoaded())
        return accountListView->reload(); // the selected account then loads its entries
    shownCard.selectedAccount = {};
    accountListView->clear();
    entryListView->clear();
}
