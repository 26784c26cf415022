#include "screens/cards/card_points.h"

#include "app/records/list_actions.h"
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

void enterPoints(const CardView &view, const CompletionHandler &done, bool isAdjustment)
{
    auto *points = new NumericTextinput;
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &formValues, const CompletionHandler &entered) {
        const auto amountText = Money(points->value()).toString(), reason = formValues["reason"].toString();
        auto change = view.makeChange("card_points_of", amountText, startedAt, formValues);
        change.entryQuery = CardEntryQuery::forPoints(view.card.cardBase, points->value());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::adjustPoint(view.card.cardBase.innerCardNo, amountText,
                                           isAdjustment ? "ADJUST" : "INPUT", reason, DateUtils::bizDate, done, failed);
        };
        change(entered, entered);
    };
    (new FormDialog(isAdjustment ? "card_points_adjust" : "card_points_enter", QVariantMap(),
                    {view.cardField(),
                     {"points", "mem_point_amount", points,
                      isAdjustment ? requireNonZero(points, "adjust_point_entry")
                                   : requireAboveZero(points, "mem_point_entry_amount")},
                     {"reason", isAdjustment ? "folio_reason" : "remark", new QLineEdit,
                      FieldRules{.check = isAdjustment ? required("folio_reason_missing") : nullptr}}},
                    send))
        ->open(done);
}

void transferPoints(const CardView &view, const CompletionHandler &done)
{
    auto *points = new NumericTextinput;
    auto *target = new MemberCardInput;
    target->purpose = "point";
    const auto amountError = [=, balance = view.card.cardBase.points()](const QVariant &) {
        return !(points->value() > 0)             ? QStringLiteral("mem_point_entry_amount")
               : Money(points->value()) > balance ? QStringLiteral("trans_point_not_enough")
                                                  : QString();
    };
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &formValues,
                                                      const CompletionHandler &transferred) {
        const auto amountText = Money(points->value()).toString();
        const auto targetCardNo = target->member().cardInfoDto.cardBase.innerCardNo;
        auto change = view.makeChange("card_points_of", amountText, startedAt, formValues);
        change.entryQuery = CardEntryQuery::forPoints(view.card.cardBase, -points->value());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::transferPoint(view.card.cardBase.innerCardNo, targetCardNo, amountText, "",
                                             formValues["remark"].toString(), DateUtils::bizDate, done, failed);
        };
        change(transferred, transferred);
    };
    (new FormDialog("jifen_move", QVariantMap(),
                    {view.cardField(),
                     targetCardField(target, view),
                     {"points", "trans_point_amount_label", points, FieldRules{.check = amountError}},
                     {"remark", "remark", new QLineEdit}},
                    send))
        ->open(done);
}

constexpr CodeList exchangeItems{
    .columns = {{SuggestLists::code, SuggestLists::descript, {"point", "mem_point_amount", 80}}}};

void exchangePoints(const CardView &view, const CompletionHandler &done)
{
    auto *article = new SuggestDataInput(exchangeItems, serverList("exchange_item_list_f"));
    auto *count = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    auto *costLabel = new QLabel;
    const auto cost = [=] { return Money(value(article->selectedItem(), "point").toDouble() * count->value()); };
    const auto showCost = [=] { costLabel->setText(cost().toString()); };
    QObject::connect(article, &SuggestDataInput::selectedItemChanged, costLabel, [=] {
        count->setValue(1);
        showCost();
    });
    QObject::connect(count, &NumericTextinput::valueChanged, costLabel, showCost);
    const auto amountError = [=, balance = view.card.cardBase.points()](const QVariant &) {
        return !(count->value() > 0) ? QStringLiteral("exchange_entry_number")
               : cost() > balance    ? QStringLiteral("card_point_not_enough")
                                     : QString();
    };
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &formValues,
                                                      const CompletionHandler &exchanged) {
        CardExchange exchange;
        exchange.cardId = view.card.cardBase.id.toString();
        exchange.itemCode = formValues["article"].toString();
        exchange.itemName = localizedValue(article->selectedItem(), "descript|descriptEn").toString();
        exchange.amount = QString::number(int(count->value()));
        exchange.channel = formValues["channel"].toString();
        exchange.addr = formValues["addr"].toString();
        exchange.remark = formValues["remark"].toString();
        exchange.disHotel = "";
        auto change = view.makeChange("card_points_of", cost().toString(), startedAt, formValues);
        change.entryQuery = CardEntryQuery::forPoints(view.card.cardBase, -cost());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CardFacadeService::pointExchange(exchange, "front", done, failed);
        };
        change(exchanged, exchanged);
    };
    (new FormDialog(
         "jifeng_exchange", QVariantMap{{"count", 1}},
         {view.cardField(),
          {"article", "exchange_article_label", article,
           FieldRules{.check = required("exchange_select_article"), .unknownCodeError = "exchange_article_not_exist"}},
          {"channel", "exchange_channel_label", new CodeBaseInput("exchangeChannel"),
           FieldRules{.check = required("exchange_select_channel"), .unknownCodeError = "exchange_channel_not_exist"}},
          {"count", "exchange_number_label", count, FieldRules{.check = amountError}},
          {"", "exchange_use_point_label", costLabel},
          {"addr", "exchange_address_label", new QLineEdit},
          {"remark", "remark", new QLineEdit}},
         send))
        ->open(done);
}

} // namespace

QList<Action<CardView>> cardPointActions()
{
    using enum CardOperation;
    return {
        withCardPermissions(
            EnterPoints, "member!pointinput",
            {.caption = "card_points_enter",
             .icon = "add",
             .call = [](const CardView &view, const CompletionHandler &done) { enterPoints(view, done, false); }}),
        withCardPermissions(TransferPoints, "member!pointtrans",
                            {.caption = "jifen_move", .icon = "move", .call = transferPoints}),
        withCardPermissions(
            AdjustPoints, "member!pointAdjust",
            {.caption = "card_points_adjust",
             .icon = "edit",
             .call = [](const CardView &view, const CompletionHandler &done) { enterPoints(view, done, true); }}),
        withCardPermissions(ExchangePoints, "member!pointchange",
                            {.caption = "jifeng_exchange",
                             .icon = "gift",
                             .call = exchangePoints,
                             .successMessage = "exchange_success"}),
        printAction({"produce", "apply", "MC_POINT_PRODUCE", "MC_POINT_APPLY", "GREP!POINT_LIST", "CARD_NO",
                     [](const CardView &view) { return view.card.cardBase.innerCardNo; }}),
        openScreenAction("list_mem_account_label", "wallet", StaticConst::CLIENT_CARDACCOUNT),
        quitAction<CardView>(),
    };
}
