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

// `operation` is AddPoints or AdjustPoints.
void openPointsInputForm(const ShownCard &view, const CompletionHandler &done, CardOperation operation)
{
    const bool isAdjustment = operation == CardOperation::AdjustPoints;
    auto *pointsInput = new NumericTextinput;
    const auto sendPoints = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                     const CompletionHandler &entered) {
        const auto amountText = Money(pointsInput->value()).toString(), reason = formValues["reason"].toString();
        auto change = view.makeBalanceChangeRequest("card_points_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forPointsChange(view.card.cardBase, pointsInput->value());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::adjustPoint(view.card.cardBase.innerCardNo, amountText,
                                           isAdjustment ? "ADJUST" : "INPUT", reason, DateUtils::bizDate, done, failed);
        };
        change(entered, entered);
    };
    (new FormDialog(isAdjustment ? "card_points_adjust" : "card_points_enter", QVariantMap(),
                    {view.createCardDescriptionField(),
                     {"points", "mem_point_amount", pointsInput,
                      isAdjustment ? requireNonZero(pointsInput, "adjust_point_entry")
                                   : requireAboveZero(pointsInput, "mem_point_entry_amount")},
                     {"reason", isAdjustment ? "folio_reason" : "remark", new QLineEdit,
                      FieldRules{.check = isAdjustment ? required("folio_reason_missing") : nullptr}}},
                    sendPoints))
        ->open(done);
}

void openPointTransferForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *pointsInput = new NumericTextinput;
    auto *targetCardInput = new MemberCardInput;
    targetCardInput->purpose = "point";
    const auto sendPointTransfer = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                            const CompletionHandler &transferred) {
        const auto amountText = Money(pointsInput->value()).toString();
        const auto targetCardNo = targetCardInput->member().cardInfoDto.cardBase.innerCardNo;
        auto change = view.makeBalanceChangeRequest("card_points_of", amountText, startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forPointsChange(view.card.cardBase, -pointsInput->value());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::transferPoint(view.card.cardBase.innerCardNo, targetCardNo, amountText, "",
                                             formValues["remark"].toString(), DateUtils::bizDate, done, failed);
        };
        change(transferred, transferred);
    };
    (new FormDialog(
         "jifen_move", QVariantMap(),
         {view.createCardDescriptionField(),
          createTargetCardField(targetCardInput, view),
          {"points", "trans_point_amount_label", pointsInput,
           requireAtMost(pointsInput, view.card.cardBase.points(), "mem_point_entry_amount", "trans_point_not_enough")},
          {"remark", "remark", new QLineEdit}},
         sendPointTransfer))
        ->open(done);
}

constexpr CodeListDefinition exchangeArticleListDefinition{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"point", "mem_point_amount", 80}}}};

void openPointExchangeForm(const ShownCard &view, const CompletionHandler &done)
{
    auto *articleInput =
        new SuggestDataInput(exchangeArticleListDefinition, createServerListSource("exchange_item_list_f"));
    auto *countInput = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    auto *requiredPointsLabel = new QLabel;
    const auto requiredPoints = [=] {
        return Money(value(articleInput->selectedItem(), "point").toDouble() * countInput->value());
    };
    const auto showRequiredPoints = [=] { requiredPointsLabel->setText(requiredPoints().toString()); };
    QObject::connect(articleInput, &SuggestDataInput::selectedItemChanged, requiredPointsLabel, [=] {
        countInput->setValue(1);
        showRequiredPoints();
    });
    QObject::connect(countInput, &NumericTextinput::valueChanged, requiredPointsLabel, showRequiredPoints);
    const auto validateRequiredPoints = [=, balance = view.card.cardBase.points()](const QVariant &) {
        if (!(countInput->value() > 0))
            return "exchange_entry_number";
        return requiredPoints() > balance ? "card_point_not_enough" : "";
    };
    const auto sendPointExchange = [=, startedAt = createUniqueTimestamp()](const QVariantMap &formValues,
                                                                            const CompletionHandler &exchanged) {
        CardExchange exchange;
        exchange.cardId = view.card.cardBase.id.toString();
        exchange.itemCode = formValues["article"].toString();
        exchange.itemName = localizedValue(articleInput->selectedItem(), "descript|descriptEn").toString();
        exchange.amount = QString::number(int(countInput->value()));
        exchange.channel = formValues["channel"].toString();
        exchange.addr = formValues["addr"].toString();
        exchange.remark = formValues["remark"].toString();
        exchange.disHotel = "";
        auto change =
            view.makeBalanceChangeRequest("card_points_of", requiredPoints().toString(), startedAt, formValues);
        change.resultingEntryQuery = CardEntryQuery::forPointsChange(view.card.cardBase, -requiredPoints());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::pointExchange(exchange, "front", done, failed);
        };
        change(exchanged, exchanged);
    };
    (new FormDialog(
         "jifeng_exchange", QVariantMap{{"count", 1}},
         {view.createCardDescriptionField(),
          {"article", "exchange_article_label", articleInput,
           FieldRules{.check = required("exchange_select_article"), .unknownCodeError = "exchange_article_not_exist"}},
          {"channel", "exchange_channel_label", new CodeBaseInput("exchangeChannel"),
           FieldRules{.check = required("exchange_select_channel"), .unknownCodeError = "exchange_channel_not_exist"}},
          {"count", "exchange_number_label", countInput, FieldRules{.check = validateRequiredPoints}},
          {"", "exchange_use_point_label", requiredPointsLabel},
          {"addr", "exchange_address_label", new QLineEdit},
          {"remark", "remark", new QLineEdit}},
         sendPointExchange))
        ->open(done);
}

} // namespace

QList<Action<ShownCard>> cardPointActions()
{
    using enum CardOperation;
    return {
        addCardPermissionChecks(
            AddPoints, "member!pointinput",
            {.caption = "card_points_enter",
             .icon = "add",
             .execute = [](const ShownCard &view,
                           const CompletionHandler &done) { openPointsInputForm(view, done, AddPoints); }}),
        addCardPermissionChecks(TransferPoints, "member!pointtrans",
                                {.caption = "jifen_move", .icon = "move", .execute = openPointTransferForm}),
        addCardPermissionChecks(
            AdjustPoints, "member!pointAdjust",
            {.caption = "card_points_adjust",
             .icon = "edit",
             .execute = [](const ShownCard &view,
                           const CompletionHandler &done) { openPointsInputForm(view, done, AdjustPoints); }}),
        addCardPermissionChecks(ExchangePoints, "member!pointchange",
                                {.caption = "jifeng_exchange",
                                 .icon = "gift",
                                 .execute = openPointExchangeForm,
                                 .successMessage = "exchange_success"}),
        createPrintEntriesAction(
            {.creditAmountField = "produce",
             .debitAmountField = "apply",
             .creditBillName = "MC_POINT_PRODUCE",
             .debitBillName = "MC_POINT_APPLY",
             .report = "GREP!POINT_LIST",
             .cardReportParameterName = "CARD_NO",
             .reportedCardId = [](const ShownCard &view) { return view.card.cardBase.innerCardNo; }}),
        createOpenScreenAction("list_mem_account_label", "wallet", StaticConst::CLIENT_CARDACCOUNT),
        createReturnToHomeScreenAction<ShownCard>(),
    };
}
