#include "practice_hotel.h"

#include "hotel/folio/folio.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).

namespace {

constexpr QLatin1String articleSaleCode{"06"}; // value of `articleCode` in the lines of an article sale

// Posts a sale of articles that is paid at once. `charge` is the folio line with the total price. Returns the number of
// the settlement.
double postArticleSale(Call &call, const QVariantMap &charge, const QVariantList &articles,
                       const QVariantList &payments)
{
    const auto sumOf = [](const QVariantList &rows, const char *field) {
        Money sum = 0;
        for (const auto &row : rows)
            sum += value(row, field).toDouble();
        return sum;
    };
    const Money charged = charge["charge"].toDouble();
    if (sumOf(articles, "charge") != charged)
        throw CallRejected{call.localized("商品合计与消费金额不符", "The products don't add up to the charge")};
    if (sumOf(payments, "pay") != charged)
        throw CallRejected{call.localized("付款与消费金额不符", "The payments don't add up to the charge")};
    const auto number = nextSettlementNumber(call);
    for (auto line : payments + QVariantList{charge}) {
        auto row = toMap(line);
        row.insert({{"closeFlag", Account::Settled}, {"closeId", number}});
        chargeMemberCard(call, row);
        postFolioLine(call, row);
    }
    for (const auto &article : articles) {
        auto row = toMap(article);
        row["closeId"] = number;
        call.database.upsert("account_article", row);
    }
    return number;
}

// Reverses all lines of a sale, and removes the sale from the list.
void undoArticleSale(Call &call, const AccountDto &request)
{
    const double settlement = request.accnt.toDouble(); // in this call, the field contains the number of the settlement
    const auto lines = call.database.find<Account>("close_id = ? and close_flag = SETTLED and article_code = ?",
                                                   {settlement, articleSaleCode});
    if (lines.isEmpty())
        throw CallRejected{call.localized("没有这笔销售", "There is no such sale")};
    for (auto line : lines) {
        line.id = {}; // saves the reversal as a new line
        line.genDate = line.createDatetime = QDateTime::currentDateTime();
        line.charge = -line.charge;
        line.pay = -line.pay;
        line.closeFlag = Account::CancelledOut;
        chargeMemberCard(call, toMap(QVariant::fromValue(line)));
        postFolioLine(call, toMap(QVariant::fromValue(line)));
    }
    call.database.run("update account set close_flag = CANCELLED_OUT where close_id = ?", {settlement});
}

// Payments by a card terminal are recognized by their remark, for example
// "A:6222000011112222;0517;700001;PRACTICE GUEST;;301;2912;;250.00;20240517".
QVariantList listCardTerminalPayments(Call &call, const QString &closeId)
{
    enum { Card, MonthAndDay, Reference, Guest, DocumentNumber, Channel, ExpiryDate, AlwaysEmpty, Amount, Date };
    constexpr QLatin1String remarkPrefix{"A:"};
    QVariantList payments;
    for (const auto &line : call.database.find<Account>(
             "close_id = :settlement and close_flag = SETTLED and pay <> 0 and ta_remark like :prefix || '%' and "
             "    id not in (select id from cancelled_card_payment)",
             {closeId.toDouble(), remarkPrefix})) {
        const auto fields = line.taRemark.mid(remarkPrefix.size()).split(u';');
        payments.append(QVariantMap{{"type", "A"},
                                    {"id", line.id.toString()},
                                    {"taCode", line.taCode},
                                    {"money", line.pay.toString()},
                                    {"cardno", fields.value(Card)},
                                    {"cdate", fields.value(MonthAndDay)},
                                    {"creditNo", fields.value(Reference)},
                                    {"channel", fields.value(Channel)},
                                    {"validDate", fields.value(ExpiryDate)},
                                    {"dealDate", fields.value(Date)}});
    }
    return payments;
}

} // namespace

CallHandlers saleCallHandlers()
{
    return {
        {"fAccountSubFacade.updateBusinessCheckOutMivo", postArticleSale},
        {"accountSubFacade.revocationCheckOutPayClient", undoArticleSale},
        {"fyFacadeService.listAcountPayByCloseId", listCardTerminalPayments},
        // Returns the articles of each sale, followed by its payments. The client displays the number of a settlement
        // with a B, as in "B77".
        {"fAccountFacade.listAccountArticleClosed",
         returnRows(
             "select 'B' || line.close_id as close_id, line.gen_date, sold.article_descript as item, "
             "    code_article.descript_en as item_en, sold.quantity as count, sold.charge as price, '' as type, "
             "    '' as type_en, '' as ta_no, '' as ta_remark "
             "from account line "
             "join account_article sold on sold.close_id = line.close_id "
             "left join code_article on code_article.code = sold.article_code "
             "where line.accnt = ?1 and line.close_flag = SETTLED and line.arrange_code <> SALE_PAYMENT "
             "union all select 'B' || close_id, gen_date, '' as item, '' as item_en, null as count, pay as price, "
             "    ta_descript as type, ta_descript_en as type_en, ta_no, ta_remark "
             "from account "
             "where accnt = ?1 and close_flag = SETTLED and arrange_code = SALE_PAYMENT "
             // Payments have an empty `item`, so they come last.
             "order by close_id desc, item desc")},
    };
}
