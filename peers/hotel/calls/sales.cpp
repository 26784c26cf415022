#include "practice_hotel.h"

#include "hotel/folio/folio.h"

namespace {

constexpr QLatin1String articleSaleCode{"06"}; // value of `articleCode` in the lines of an article sale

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
    const auto lines = call.database.find<Account>("close_id = ? and close_flag = SETTLED and article_code = ?",
                                                   {request.accnt.toDouble(), articleSaleCode});
    if (lines.isEmpty())
        throw CallRejected{call.localized("没有这笔销售", "There is no such sale")};
    for (auto line : lines) {
        line.id = {};
        line.genDate = line.createDatetime = QDateTime::currentDateTime();
        line.charge = -line.charge;
        line.pay = -line.pay;
        line.closeFlag = Account::CancelledOut;
        chargeMemberCard(call, toMap(QVariant::fromValue(line)));
        postFolioLine(call, toMap(QVariant::fromValue(line)));
    }
    call.database.run("update account set close_flag = CANCELLED_OUT where close_id = ?", {request.accnt.toDouble()});
}

// Payments by a card terminal are recognized by their remark, for example
// "A:6222000011112222;0517;700001;PRACTICE GUEST;;301;2912;;250.00;20240517".
QVariantList listCardTerminalPayments(Call &call, const QString &closeId)
{
    QVariantList payments;
    for (const auto &line :
         call.database.find<Account>("close_id = ? and close_flag = SETTLED and pay <> 0 and ta_remark like 'A:%' and "
                                     "    id not in (select id from cancelled_card_payment)",
                                     {closeId.toDouble()})) {
        const auto fields = line.taRemark.mid(2).split(u';');
        payments.append(QVariantMap{{"type", "A"},
                                    {"id", line.id.toString()},
                                    {"taCode", line.taCode},
                                    {"money", line.pay.toString()},
                                    {"cardno", fields.value(0)},
                                    {"cdate", fields.value(1)},
                                    {"creditNo", fields.value(2)},
                                    {"channel", fields.value(5)},
                                    {"validDate", fields.value(6)},
                                    {"dealDate", fields.value(9)}});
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
        {"fAccountFacade.listAccountArticleClosed",
         returnRows(
             "select 'B' || a.close_id as close_id, a.gen_date, d.article_descript as item, c.descript_en as item_en, "
             "    d.quantity as count, d.charge as price, '' as type, '' as type_en, '' as ta_no, '' as ta_remark "
             "from account a "
             "join account_article d on d.close_id = a.close_id "
             "left join code_article c on c.code = d.article_code "
             "where a.accnt = ?1 and a.close_flag = SETTLED and a.arrange_code <> SALE_PAYMENT "
             "union all select 'B' || close_id, gen_date, '', '', null, pay, ta_descript, ta_descript_en, ta_no, "
             "    ta_remark "
             "from account "
             "where accnt = ?1 and close_flag = SETTLED and arrange_code = SALE_PAYMENT "
             "order by 1 desc, 3 desc")},
    };
}
