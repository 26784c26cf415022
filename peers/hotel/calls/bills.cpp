#include "practice_hotel.h"

#include "hotel/bill/signature.h"
#include "hotel/stay/stay_parts.h"
#include "page_layout.h"

namespace {

QString day(const QVariant &date) { return date.toDateTime().toString("yyyy-MM-dd"); }
QString dateTimeText(const QVariant &date) { return date.toDateTime().toString("yyyy-MM-dd HH:mm"); }
QString timeText(const QVariant &date) { return date.toDateTime().toString("HH:mm"); }
QString amount(const QVariant &value) { return Money(value.toDouble()).toString(); }
// What each night costs, or the cheapest and the dearest.
QString rate(const QVariant &stay)
{
    const auto least = amount(value(stay, "least")), most = amount(value(stay, "most"));
    return least == most ? least : least + QStringLiteral("–") + most;
}
const auto currentTimeText = [] { return dateTimeText(QDateTime::currentDateTime()); };

// What a bill is asked for.
struct BillRequest
{
    Call &call;
    QString dataId, listId, condition;
    QVariantMap parameters;

    // The first row of an account, or what the program sent.
    QVariantMap stay() const
    {
        const auto found = call.store.rowsWithFieldNames(
            "select m.*, coalesce(n.least, m.real_rate) as least, coalesce(n.most, m.real_rate) as most, "
            "g.name, g.sex, g.id_code, g.id_no, g.nation, g.mobile as phone, both(t.descript, t.descript_en) as "
            "type_name, f.company_name, both(c.descript, c.descript_en) as card_name, e.dep "
            "from master_base m join master_guest g on g.id = m.id join stay_end e on e.id = m.id "
            "left join night_range n on n.rsv_src_id = m.id "
            "left join room_type t on t.code = m.rmtype left join front_desk f on f.accnt = m.id "
            "left join code_base c on c.parent_code = 'idcode' and c.code = g.id_code where m.id = ?",
            {dataId});
        return found.value(0).toMap();
    }
    QVariantList lines() const
    {
        const auto from = listId == "checkOutBillEdit" ? "edited_account"
                          : listId == "arCheckoutBill" ? "receivable_bill"
                                                       : "account";
        // Without a condition it is the folio, with those of a group's rooms. What was reversed comes to nothing.
        const auto own = QStringLiteral("a.accnt in (select id from party where accnt = %1 and not is_linked) and "
                                        "coalesce(a.close_flag, '') <> 'C'");
        const auto which = condition.isEmpty() ? own.arg(dataId.toLongLong()) : condition;
        // What is settled isn't due any more, whoever paid it.
        const auto due = QLatin1String(from) == u"account" ? "coalesce(a.close_flag, '') = ''" : "1";
        return call.store.clientQueryRows(
            QStringLiteral("select a.rmno, a.gen_date, both(a.ta_descript, a.ta_descript_en) as text, a.charge, a.pay, "
                           "%3 as is_due from %1 a where %2 order by a.gen_date, a.id")
                .arg(from, which, due));
    }
    QString text(const char *name, const QVariant &otherwise = {}) const
    {
        const auto value = parameters.value(name);
        return value.isValid() && !value.toString().isEmpty() ? value.toString() : otherwise.toString();
    }
};

// Where the guest signs, with the signature once there is one.
void signature(PageLayout &paper, const BillRequest &wanted, int flag)
{
    const auto picture = wanted.call.store.cell(
        "select content from upload_file f join guest_signature s on s.file = f.id left join master_base m on m.id = "
        "s.stay where s.stay = ?1 and (s.flag = ?2 or (s.flag = 0 and substr(m.extra_flag, ?2, 1) = '1')) "
        "order by s.flag desc",
        {wanted.dataId, flag});
    paper.signature({{"serviceId", wanted.dataId},
                     {"serviceName", "GUEST_BASE"},
                     {"fileType", ".png"},
                     {"photoSign", "1"},
                     {"baseType", "MASTER"},
                     {"extraFlagIndex", flag}},
                    picture.toByteArray());
}

void registrationForm(PageLayout &paper, const BillRequest &wanted)
{
    const auto stay = wanted.stay();
    paper.title("住宿登记单", "Registration Form");
    paper.fields({{"姓名 Name", wanted.text("M_NAME", stay["name"])},
                  {"房号 Room", wanted.text("M_RMNO", stay["rmno"])},
                  {"性别 Sex", stay["sex"] == QVariant("2") ? "女 Female" : "男 Male"},
                  {"国籍 Nationality", stay["nation"].toString()},
                  {"证件 Document", stay["cardName"].toString()},
                  {"证件号 Document no.", stay["idNo"].toString()},
                  {"电话 Phone", stay["phone"].toString()},
                  {"公司 Company", stay["companyName"].toString()},
                  {"到店 Arrival", dateTimeText(stay["arr"])},
                  {"离店 Departure", dateTimeText(stay["dep"])},
                  {"房类 Room type", stay["typeName"].toString()},
                  {"房价 Rate", rate(stay)},
                  {"人数 Persons", stay["adult"].toString()},
                  {"预付 Paid in advance", amount(stay["pay"])}});
    paper.text(QStringLiteral("贵重物品请存放于前台保险箱。退房时间为 %1。\n"
                              "Please leave valuables in the safe at reception. Check-out time is %1.")
                   .arg(timeText(stay["dep"])));
    signature(paper, wanted, 20);
}

void reservation(PageLayout &paper, const BillRequest &wanted)
{
    const auto stay = wanted.stay();
    const auto sta = stay["sta"].toString();
    const bool isCancelled = sta == StaySta::CANCELLED, isGone = isCancelled || sta == StaySta::NO_SHOW;
    isCancelled ? paper.title("预订取消确认单", "Cancellation Confirmation")
                : paper.title("预订确认单", "Reservation Confirmation");
    paper.fields({{"预订号 Reservation no.", wanted.text("RESRV_NO")},
                  {"姓名 Name", wanted.text("NAME")},
                  {"电话 Phone", wanted.text("MOBILE", wanted.text("PHONE"))},
                  {"公司 Company", wanted.text("COM")},
                  {"到店 Arrival", dateTimeText(wanted.parameters["ARR"])},
                  {"离店 Departure", dateTimeText(wanted.parameters["DEP"])},
                  {"房数 Rooms", wanted.text("RMNUM")},
                  {"销售员 Sales", wanted.text("SALESMAN")}});
    QList<QStringList> rows;
    // Those that have a number or a name already have their own days.
    for (const auto &row : wanted.call.store.rowsWithFieldNames(
             "select min(r.arr) as arr, r.dep, coalesce(n.least, r.real_rate) as least, "
             "coalesce(n.most, r.real_rate) as most, t.descript, t.descript_en, sum(r.rmnum) as rooms from "
             "(select id, id as nights, rmtype, rsv_arr_date as arr, rsv_dep_date as dep, real_rate, rmnum "
             "from rsv_src where accnt = ?1 and rmnum > 0 union all "
             "select master_rsv_src_id, id, rmtype, arr, dep, real_rate, 1 from master_base "
             "where rsv_id = ?1 and id <> ?1 and master_id = id and (sta not in ('X', 'N') or (?2 and id in (select id "
             "from given_up where rsv_id = ?1)))) r "
             "left join night_range n on n.rsv_src_id = r.nights left join room_type t on t.code = r.rmtype "
             "group by r.id, r.rmtype, date(r.arr), date(r.dep), r.real_rate, n.least, n.most order by r.id, r.arr",
             {wanted.dataId, isGone}))
        rows << QStringList{value(row, "descript").toString() + ' ' + value(row, "descriptEn").toString(),
                            day(value(row, "arr")), day(value(row, "dep")), value(row, "rooms").toString(), rate(row)};
    paper.table({{"房类 Room type", 150},
                 {"到店 Arrival", 75},
                 {"离店 Departure", 85},
                 {"房数 Rooms", 65, "right"},
                 {"房价 Rate", 130, "right"}},
                rows);
    paper.text(wanted.text("REMARK"));
    if (isGone)
        return paper.text(isCancelled ? "此预订已取消。\nThis reservation is cancelled."
                                      : "客人未到店，房间已不再保留。\nNobody came, and the room is no longer kept.");
    const auto keptUntil = stay["cutoffDate"];
    paper.text(keptUntil.toDateTime().isValid()
                   ? QStringLiteral("我们期待您的光临。房间保留至 %1。\nWe look forward to your stay. The room is kept "
                                    "until %1.")
                         .arg(dateTimeText(keptUntil))
                   : "我们期待您的光临。\nWe look forward to your stay.");
}

// Prices include the value-added tax.
void sums(PageLayout &paper, Money charge, Money due, int tax)
{
    const Money net = charge.toDouble() * 100 / (100 + tax);
    paper.addTotals(
        {{"不含税金额 Net amount", net.toString()},
         {QStringLiteral("增值税 VAT %1%").arg(tax), (charge - net).toString()},
         {due < Money(0) ? "预付余额 Credit" : "应付 Amount due", (due < Money(0) ? Money(0) - due : due).toString()}});
}

// The lines of a bill, what they come to, and the tax in it.
void folio(PageLayout &paper, const QVariantList &lines, bool isSummary)
{
    Money charge = 0, pay = 0, due = 0;
    QList<QStringList> rows;
    QMap<QString, std::pair<Money, Money>> codes;
    const auto shown = [](Money money) { return money.cents() ? money.toString() : QString(); };
    for (const auto &line : lines) {
        const auto text = value(line, "text").toString();
        const Money charged = value(line, "charge").toDouble(), paid = value(line, "pay").toDouble();
        charge += charged;
        pay += paid;
        if (value(line, "is_due").toBool())
            due += charged - paid;
        codes[text].first += charged;
        codes[text].second += paid;
        if (!isSummary)
            rows << QStringList{day(value(line, "gen_date")), value(line, "rmno").toString(), text, shown(charged),
                                shown(paid)};
    }
    for (auto code = codes.begin(); isSummary && code != codes.end(); ++code)
        rows << QStringList{code.key(), shown(code->first), shown(code->second)};
    QList<PageLayout::Column> columns{{"日期 Date", 75},
                                      {"房号 Room", 60},
                                      {"项目 Description", 210},
                                      {"消费 Charge", 80, "right"},
                                      {"付款 Payment", 80, "right"}};
    QStringList totals{"", "", "合计 Total", charge.toString(), pay.toString()};
    if (isSummary) {
        columns.remove(0, 2);
        columns[0].width = 345;
        totals = totals.mid(2);
    }
    paper.table(columns, rows, totals);
    sums(paper, charge, due, 6);
}

// Articles that somebody took along and paid at once.
void saleBill(PageLayout &paper, const BillRequest &wanted)
{
    paper.title("商品销售单", "Sales Receipt", wanted.dataId);
    paper.fields({{"单号 No.", wanted.dataId},
                  {"收银员 Cashier", wanted.call.session->userCode},
                  {"打印时间 Printed", currentTimeText()}});
    Money charge = 0, pay = 0;
    QList<QStringList> rows, payments;
    for (const auto &article :
         wanted.call.store.rowsWithFieldNames("select * from account_article where close_id = ?", {wanted.dataId})) {
        const Money sum = value(article, "charge").toDouble();
        charge += sum;
        rows << QStringList{value(article, "articleDescript").toString(), value(article, "quantity").toString(),
                            amount(value(article, "price")), sum.toString()};
    }
    for (const auto &line : wanted.lines())
        if (const Money paid = value(line, "pay").toDouble(); paid != Money(0)) {
            pay += paid;
            payments << QStringList{value(line, "text").toString(), paid.toString()};
        }
    paper.table({{"商品 Article", 265},
                 {"数量 Quantity", 80, "right"},
                 {"单价 Price", 80, "right"},
                 {"金额 Amount", 80, "right"}},
                rows, {"合计 Total", "", "", charge.toString()});
    paper.table({{"付款方式 Paid by", 425}, {"金额 Amount", 80, "right"}}, payments);
    sums(paper, charge, charge - pay, 13);
    paper.text("感谢您的惠顾。  Thank you for your purchase.");
}

void guestBill(PageLayout &paper, const BillRequest &wanted, const char *chinese, const char *english, bool isSummary)
{
    const auto stay = wanted.stay();
    const auto account = wanted.text("accnt", wanted.dataId);
    paper.title(chinese, english, account);
    paper.fields({{"姓名 Name", wanted.text("masterName", wanted.text("GRP_NAME", stay["name"]))},
                  {"房号 Room", wanted.text("rmno", stay["rmno"])},
                  {"到店 Arrival", day(wanted.parameters.value("arr", stay["arr"]))},
                  {"离店 Departure", day(wanted.parameters.value("dep", stay["dep"]))},
                  {"公司 Company", wanted.text("companyName", stay["companyName"])},
                  {"账号 Account", account},
                  {"打印时间 Printed", currentTimeText()},
                  {"收银员 Cashier", wanted.call.session->userCode}});
    folio(paper, wanted.lines(), isSummary);
    signature(paper, wanted, 21);
    paper.text("感谢您的光临，欢迎再次入住。  Thank you for staying with us.");
}

// What a company owes, for its accountant.
void statement(PageLayout &paper, const BillRequest &wanted)
{
    paper.title("应收账单", "Statement of Account", wanted.text("AR_NO"));
    paper.fields({{"单位 Company", wanted.text("AR_NAME")},
                  {"账号 Account", wanted.text("AR_NO")},
                  {"联系人 Contact", wanted.text("AR_LINK_MEN")},
                  {"电话 Phone", wanted.text("AR_PHONE")},
                  {"打印时间 Printed", currentTimeText()},
                  {"经办人 Clerk", wanted.text("CURRENT_USER")}});
    folio(paper, wanted.lines(), false);
    paper.text("请核对以上账目，并于收到后三十日内付款。\n"
               "Please check these entries, and pay within thirty days.");
}

void receipt(PageLayout &paper, const BillRequest &wanted, const char *chinese, const char *english)
{
    const auto stay = wanted.stay();
    paper.title(chinese, english);
    paper.fields({{"收据号 Receipt no.", wanted.text("serilNum")},
                  {"日期 Date", dateTimeText(wanted.parameters.value("genDatetime", QDateTime::currentDateTime()))},
                  {"姓名 Name", wanted.text("masterName", stay["name"])},
                  {"房号 Room", wanted.text("rmno", stay["rmno"])},
                  {"金额 Amount", wanted.text("pay", amount(stay["pay"]))},
                  {"大写 In words", wanted.text("payUpper")},
                  {"付款方式 Payment", wanted.text("taCode")},
                  {"单号 Voucher no.", wanted.text("taNo")},
                  {"账号 Account", wanted.text("accnt", wanted.dataId)},
                  {"收银员 Cashier", wanted.text("CheckUser", wanted.call.session->userCode)}});
    paper.text("请妥善保管，退房时凭此收据结算。\nPlease keep this receipt until you check out.");
}

// One entry of a member's card, in money or in points.
void memberCardReceipt(PageLayout &paper, const BillRequest &wanted, const QString &bill)
{
    const bool isMoney = bill == "MC_STORED_BILL" || bill == "MC_CHARGE_BILL";
    const auto entry =
        wanted.call.store
            .rowsWithFieldNames(isMoney ? "select e.*, both(e.ta_descript, e.ta_descript_en) as what, e.pay - "
                                          "e.charge as amount from card_account e where e.id = ?"
                                        : "select p.*, c.card_no, both(p.descript, p.descript_en) as what, "
                                          "p.produce - p.apply as amount, p.remark as ta_remark from card_point p "
                                          "join member_card c on c.inner_card_no = p.card_no where ? in (p.id, "
                                          "p.exchange_no)",
                                {wanted.text("id")})
            .value(0)
            .toMap();
    paper.title(isMoney ? "会员储值凭证" : "会员积分凭证", isMoney ? "Member Card Receipt" : "Points Receipt",
                wanted.text("id"));
    paper.fields({{"卡号 Card", entry["cardNo"].toString()},
                  {"日期 Date", day(entry["bizDate"])},
                  {"项目 Item", entry["what"].toString()},
                  {isMoney ? "金额 Amount" : "积分 Points", amount(entry["amount"])},
                  {"备注 Remark", entry["taRemark"].toString()},
                  {"收银员 Cashier", entry["createUser"].toString()}});
}

ReportPages layOutBill(const BillRequest &wanted, const QString &bill)
{
    PageLayout paper(*wanted.call.store.first<Hotel>("id = ?", {hotelId}));
    if (bill == "201")
        registrationForm(paper, wanted);
    else if (bill == "202")
        reservation(paper, wanted);
    else if (bill.startsWith("MC_"))
        memberCardReceipt(paper, wanted, bill);
    else if (wanted.dataId == wanted.text("VARO_FO_BILL_KEY"))
        saleBill(paper, wanted);
    else if (bill == "205" || bill == "206")
        guestBill(paper, wanted, "宾客账单", "Guest Bill", bill == "206");
    else if (bill == "207")
        guestBill(paper, wanted, "团队账单", "Group Bill", false);
    else if (bill == "208")
        statement(paper, wanted);
    else if (bill == "209")
        receipt(paper, wanted, "押金收据", "Deposit Receipt");
    else if (bill == "210")
        receipt(paper, wanted, "预付款收据", "Advance Payment Receipt");
    else
        throw CallRejected{wanted.call.localized("没有这种单据：", "There is no bill ") + bill};
    return paper.withPageNumbers();
}

ROResult getXmlFormat(Call &call, const QVariant &dataId, const QString &bill, const TextOrNull &list,
                      const TextOrNull &condition, const QVariantMap &parameters, int first, const QVariant &last)
{
    auto report = layOutBill({call, dataId.toString(), list, condition, parameters}, bill);
    const auto end = last.isValid() && !last.isNull() ? last.toInt() : report.pageCount - 1;
    for (int page = 0; page < report.pageCount; ++page)
        if (page < first || page > end)
            report.pages.remove(page);
    ROResult answer;
    answer.result = report.toXml();
    return answer;
}

QByteArray getPdf(Call &call, const QVariant &, const QVariant &, const QVariant &dataId, const QString &bill,
                  const TextOrNull &list, const TextOrNull &condition, const QVariantMap &parameters)
{
    return toPdf(layOutBill({call, dataId.toString(), list, condition, parameters}, bill));
}

void saveToHardDisk(Call &call, const QVariant &dataId, const QString &bill, const TextOrNull &list,
                    const TextOrNull &condition, const QVariantMap &parameters)
{
    const auto content = toPdf(layOutBill({call, dataId.toString(), list, condition, parameters}, bill));
    call.store.upsert("upload_file", {{"content", content},
                                      {"size", content.size()},
                                      {"serviceName", "GUEST_BASE"},
                                      {"serviceId", dataId},
                                      {"fileType", ".pdf"},
                                      {"realName", bill + '-' + dataId.toString() + ".pdf"},
                                      {"hotelGroupId", groupId},
                                      {"hotelId", hotelId}});
}

} // namespace

Methods billMethods()
{
    return {
        {"billFacadeService.getXmlFormat", getXmlFormat},
        {"billFacadeService.getPdfDataWacom", getPdf},
        {"billFacadeService.saveToHardDisk", saveToHardDisk},
        {"billFacadeService.saveBillPrintLog",
         [](Call &call, const QVariantMap &print) { call.store.upsert("bill_print_log", print); }},
        {"billFacadeService.saveOrUpdatePhotoSign",
         [](Call &call, const QVariantMap &bill) {
             call.store.run(
                 "insert or replace into guest_signature(stay, flag, file) values (?, ?, ?)",
                 {bill["accnt"], bill["billType"] == QVariant("register_bill") ? 20 : 21, bill["photoSign"]});
         }},
        {"billFacadeService.listBillLines",
         [](Call &call, const QString &statement) { return call.store.clientQueryValues(statement); }},
        {"billFacadeService.saveBillEdition",
         [](Call &call, const QVariantMap &, const QVariantList &lines) {
             const auto head = call.store.cell("select coalesce(max(head_id), 0) + 1 from bill_edition").toString();
             for (const auto &line : lines) {
                 auto row = toMap(line);
                 row.remove("id");
                 row["headId"] = head.toInt();
                 call.store.upsert("bill_edition", row);
             }
             return head;
         }},
        // The same signature serves every bill that the stay is marked for.
        {"guestInfoFacadeService.updateGuestSignAndPic",
         [](Call &call, const QString &, const QString &stay, const QString &, const QString &file) {
             call.store.run("insert or replace into guest_signature(stay, flag, file) values (?, 0, ?)", {stay, file});
         }},
        {"guestInfoFacadeService.findMasterBaseByLiveId",
         rows("select l.* from master_base m join master_base l on l.master_id = m.master_id where m.id = ?1")},
    };
}
