#include "screens/cards/card_points.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/calls/pending_request.h"
#include "hotel/member/card_service.h"
#include "screens/cards/card_forms.h"
#include "screens/cards/member_card_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"

#include <QLineEdit>

namespace {

constexpr auto transferPointsTextKey = "jifen_move", exchangePointsTextKey = "jifeng_exchange";

constexpr auto addedPoints = "INPUT", correctedPoints = "ADJUST"; // kinds of changes on the server

void sendPointsChange(const char *kind, const ShownCard &shownCard, const CardFormInput &input,
                      const CompletionHandler &changed)
{
    const auto pointsText = Money(input.amount).toString(); // points have two decimals, like money
    const auto reason = input.values["reason"].toString();
    auto request = shownCard.makeBalanceChangeRequest("card_points_of", pointsText, input.formOpenedAt, input.values);
    // If the reply gets lost, this query finds out whether the server has booked the change.
    request.resultingEntryQuery = CardEntryQuery::forPointsChange(shownCard.card.cardBase, input.amount);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        CardFacadeService::adjustPoint(shownCard.card.cardBase.innerCardNo, pointsText, kind, reason,
                                       DateUtils::bizDate, done, failed);
    };
    sendBalanceChange(request, changed);
}

void openAddPointsForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp(); // identifies the request, so that a retry isn't booked twice
    auto *pointsInput = new NumericTextinput;
    auto *dialog = new FormDialog(
        "card_points_enter", QVariantMap(),
        {shownCard.createCardDescriptionField(),
         {"points", "mem_point_amount", pointsInput, requireAboveZero(pointsInput, "mem_point_entry_amount")},
         {"reason", "remark", new QLineEdit}},
        [=](const QVariantMap &formValues, const CompletionHandler &changed) {
            sendPointsChange(addedPoints, shownCard, {formOpenedAt, pointsInput->value(), formValues}, changed);
        });
    dialog->open(done);
}

void openAdjustPointsForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *pointsInput = new NumericTextinput;
    auto *dialog = new FormDialog(
        "card_points_adjust", QVariantMap(),
        {shownCard.createCardDescriptionField(),
         {"points", "mem_point_amount", pointsInput, requireNonZero(pointsInput, "adjust_point_entry")},
         {"reason", "folio_reason", new QLineEdit, FieldRules{.check = required("folio_reason_missing")}}},
        [=](const QVariantMap &formValues, const CompletionHandler &changed) {
            sendPointsChange(correctedPoints, shownCard, {formOpenedAt, pointsInput->value(), formValues}, changed);
        });
    dialog->open(done);
}

void sendPointTransfer(const ShownCard &shownCard, const QString &targetInnerCardNo, const CardFormInput &input,
                       const CompletionHandler &transferred)
{
    const auto pointsText = Money(input.amount).toString();
    auto request = shownCard.makeBalanceChangeRequest("card_points_of", pointsText, input.formOpenedAt, input.values);
    request.resultingEntryQuery = CardEntryQuery::forPointsChange(shownCard.card.cardBase, -input.amount);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        CardFacadeService::transferPoint(shownCard.card.cardBase.innerCardNo, targetInnerCardNo, pointsText, unusedText,
                                         input.values["remark"].toString(), DateUtils::bizDate, done, failed);
    };
    sendBalanceChange(request, transferred);
}

void openPointTransferForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *pointsInput = new NumericTextinput;
    auto *targetCardInput = new MemberCardInput;
    targetCardInput->purpose = MemberSearchPurpose::PayWithPoints; // also finds cards without an account for money
    auto *dialog =
        new FormDialog(transferPointsTextKey, QVariantMap(),
                       {shownCard.createCardDescriptionField(),
                        createTargetCardField(targetCardInput, shownCard),
                        {"points", "trans_point_amount_label", pointsInput,
                         requireAtMost(pointsInput, shownCard.card.cardBase.points(), "mem_point_entry_amount",
                                       "trans_point_not_enough")},
                        {"remark", "remark", new QLineEdit}},
                       [=](const QVariantMap &formValues, const CompletionHandler &transferred) {
                           sendPointTransfer(shownCard, targetCardInput->member().cardInfoDto.cardBase.innerCardNo,
                                             {formOpenedAt, pointsInput->value(), formValues}, transferred);
                       });
    dialog->open(done);
}

constexpr CodeListDefinition exchangeArticleListDefinition{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"point", "mem_point_amount", 80}}}};

// Exchanges points for an article. `article` is its row in the server's list.
void sendPointExchange(const ShownCard &shownCard, const QVariant &article, int count, Money requiredPoints,
                       const QDateTime &formOpenedAt, const QVariantMap &formValues, const CompletionHandler &exchanged)
{
    CardExchange exchange;
    exchange.cardId = shownCard.card.cardBase.id.toString();
    exchange.itemCode = formValues["article"].toString();
    exchange.itemName = localizedValue(article, "descript|descriptEn").toString();
    exchange.amount = QString::number(count); // the number of articles
    exchange.channel = formValues["channel"].toString();
    exchange.addr = formValues["addr"].toString();
    exchange.remark = formValues["remark"].toString();
    exchange.disHotel = ""; // not used, but the server expects a text
    auto request =
        shownCard.makeBalanceChangeRequest("card_points_of", requiredPoints.toString(), formOpenedAt, formValues);
    request.resultingEntryQuery = CardEntryQuery::forPointsChange(shownCard.card.cardBase, -requiredPoints);
    request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
        constexpr auto atFrontDesk = "front";
        CardFacadeService::pointExchange(exchange, atFrontDesk, done, failed);
    };
    sendBalanceChange(request, exchanged);
}

void openPointExchangeForm(const ShownCard &shownCard, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    auto *articleInput =
        new SuggestDataInput(exchangeArticleListDefinition, createServerListSource("exchange_item_list_f"));
    auto *countInput = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    auto *requiredPointsLabel = new QLabel;
    const auto calculateRequiredPoints = [=] {
        return Money(value(articleInput->selectedItem(), "point").toDouble() * countInput->value());
    };
    const auto showRequiredPoints = [=] { requiredPointsLabel->setText(calculateRequiredPoints().toString()); };
    QObject::connect(articleInput, &SuggestDataInput::selectedItemChanged, requiredPointsLabel, [=] {
        countInput->setValue(1);
        showRequiredPoints(); // if the count was already 1, it hasn't changed
    });
    QObject::connect(countInput, &NumericTextinput::valueChanged, requiredPointsLabel, showRequiredPoints);
    const auto validateCount = [=, balance = shownCard.card.cardBase.points()](const QVariant &) {
        const bool isCountEntered = countInput->value() > 0;
        if (!isCountEntered)
            return "exchange_entry_number";
        return calculateRequiredPoints() > balance ? "card_point_not_enough" : "";
    };
    auto *dialog = new FormDialog(
        exchangePointsTextKey, QVariantMap{{"count", 1}},
        {shownCard.createCardDescriptionField(),
         {"article", "exchange_article_label", articleInput,
          FieldRules{.check = required("exchange_select_article"), .unknownCodeError = "exchange_article_not_exist"}},
         {"channel", "exchange_channel_label", new CodeBaseInput("exchangeChannel"),
          FieldRules{.check = required("exchange_select_channel"), .unknownCodeError = "exchange_channel_not_exist"}},
         {"count", "exchange_number_label", countInput, FieldRules{.check = validateCount}},
         {noFieldName, "exchange_use_point_label", requiredPointsLabel},
         {"addr", "exchange_address_label", new QLineEdit},
         {"remark", "remark", new QLineEdit}},
        [=](const QVariantMap &formValues, const CompletionHandler &exchanged) {
            sendPointExchange(shownCard, articleInput->selectedItem(), int(countInput->value()),
                              calculateRequiredPoints(), formOpenedAt, formValues, exchanged);
        });
    dialog->open(done);
}

} // namespace

QList<Action<ShownCard>> cardPointActions()
{
    using enum CardOperation;
    return {
        addCardPermissionChecks(AddPoints, "member!pointinput",
                                {.caption = "card_points_enter", .icon = "add", .execute = openAddPointsForm}),
        addCardPermissionChecks(TransferPoints, "member!pointtrans",
                                {.caption = transferPointsTextKey, .icon = "move", .execute = openPointTransferForm}),
        addCardPermissionChecks(AdjustPoints, "member!pointAdjust",
                                {.caption = "card_points_adjust", .icon = "edit", .execute = openAdjustPointsForm}),
        addCardPermissionChecks(ExchangePoints, "member!pointchange",
                                {.caption = exchangePointsTextKey,
                                 .icon = "gift",
                                 .execute = openPointExchangeForm,
                                 .successMessage = "exchange_success"}),
        createPrintEntriesAction(
            {.creditAmountField = "produce", // earned points
             .debitAmountField = "apply",    // used points
             .creditBillCode = "MC_POINT_PRODUCE",
             .debitBillCode = "MC_POINT_APPLY",
             .reportCode = "GREP!POINT_LIST",
             .reportParameterName = "CARD_NO",
             .reportParameterValue = [](const ShownCard &shownCard) { return shownCard.card.cardBase.innerCardNo; }}),
        createOpenScreenAction("list_mem_account_label", "wallet", StaticConst::CLIENT_CARDACCOUNT),
        createReturnToHomeScreenAction<ShownCard>(),
    };
}
