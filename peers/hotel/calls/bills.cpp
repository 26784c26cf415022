#include "practice_hotel.h"

#include "hotel/bill/signature.h"
#include "hotel/folio/folio.h"
#include "hotel/stay/stay_parts.h"
#include "page_layout.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).

namespace {

QString formatDate(const QVariant &date) { return date.toDateTime().toString("yyyy-MM-dd"); }
QString formatDateTime(const QVariant &date) { return date.toDateTime().toString("yyyy-MM-dd HH:mm"); }
QString formatTime(const QVariant &date) { return date.toDateTime().toString("HH:mm"); }
QString formatAmount(const QVariant &value) { return Money(value.toDouble()).toString(); }
// Returns the price per night, or the range from the lowest to the highest.
QString formatPriceRange(const QVariant &stay)
{
    const auto lowest = formatAmount(value(stay, "lowestPrice")), highest = formatAmount(value(stay, "highestPrice"));
    return lowest == highest ? lowest : lowest + QStringLiteral("–") + highest;
}
QString formatCurrentDateTime() { return formatDateTime(QDateTime::currentDateTime()); }

// The codes of the bills, as in opening/bills.sql.
constexpr QLatin1String registrationForm{"201"}, reservationConfirmation{"202"}, guestBill{"205"},
    guestBillSummary{"206"}, groupBill{"207"}, receivableStatement{"208"}, depositReceipt{"209"},
    advancePaymentReceipt{"210"};
// Positions in the text `extra_flag` of a stay, counted from 1. If the character there is 1, the document is signed.
constexpr int registrationFormFlag = 20, guestBillFlag = 21;
// Prices include the value-added tax.
constexpr int serviceTaxPercent = 6, articleTaxPercent = 13;

// A bill that the client has requested. Its lines come from the list `lineListCode`, as far as they match the SQL
// condition `lineFilterSql`.
struct BillRequest
{
    Call &call;
    QString printedRecordId, lineListCode, lineFilterSql;
    QVariantMap parameters;

    // Returns the stay that is printed, with its guest, company and room type. Returns an empty map if the bill isn't
    // for a stay.
    QVariantMap loadPrintedStay() const
    {
        const auto rows = call.database.queryRowsWithFieldNames(
            "select stay.*, coalesce(night_range.least, stay.real_rate) as lowest_price, "
            "    coalesce(night_range.most, stay.real_rate) as highest_price, guest.name, guest.sex, guest.id_code, "
            "    guest.id_no, guest.nation, guest.mobile as phone, "
            "    both(room_type.descript, room_type.descript_en) as type_name, front_desk.company_name, "
            "    both(document.descript, document.descript_en) as document_name, stay_end.dep "
            "from master_base stay "
            "join master_guest guest on guest.id = stay.id "
            "join stay_end on stay_end.id = stay.id "
            "left join night_range on night_range.rsv_src_id = stay.id "
            "left join room_type on room_type.code = stay.rmtype "
            "left join front_desk on front_desk.accnt = stay.id "
            "left join code_base document on document.parent_code = 'idcode' and document.code = guest.id_code "
            "where stay.id = ?",
            {printedRecordId});
        return rows.value(0).toMap();
    }
    QVariantList loadLines() const
    {
        static const QHash<QString, QString> tablesOfOtherLists{{"checkOutBillEdit", "edited_account"},
                                                                {"arCheckoutBill", "receivable_bill"}};
        const auto table = tablesOfOtherLists.value(lineListCode, "account");
        auto lineCondition = lineFilterSql; // its columns begin with "a.", the table's alias below
        if (lineCondition.isEmpty()) {
            // The lines of the account that weren't reversed. For a reservation or group, also those of its rooms.
            const auto account = QString::number(printedRecordId.toLongLong());
            lineCondition = "a.accnt in (select id from party where accnt = " + account +
                            " and not is_linked) and coalesce(a.close_flag, '') <> '" + QString(Account::CancelledOut) +
                            '\'';
        }
        // Folio lines that are settled aren't due any more, no matter which account paid them. All lines of the other
        // lists are due.
        const QString isDueSql = table == u"account" ? "coalesce(a.close_flag, '') = ''" : "true";
        // The condition comes from the client, so this query can only read. It can't contain names such as
        // CANCELLED_OUT.
        return call.database.runClientQuery(
            QStringLiteral("select a.rmno, a.gen_date, both(a.ta_descript, a.ta_descript_en) as text, a.charge, a.pay, "
                           "    %1 as is_due "
                           "from %2 a "
                           "where %3 "
                           "order by a.gen_date, a.id")
                .arg(isDueSql, table, lineCondition));
    }
    // Returns a parameter that the client has sent, or the default value if it is empty.
    QString text(const char *name, const QVariant &defaultValue = {}) const
    {
        const auto value = parameters.value(name);
        return value.isValid() && !value.toString().isEmpty() ? value.toString() : defaultValue.toString();
    }
};

// Adds the field for the guest's signature. If the guest has already signed, it contains a picture of the signature. A
// signature with the flag 0 is for all documents that the stay's `extra_flag` marks as signed.
void addSignatureField(PageLayout &paper, const BillRequest &request, int flag)
{
    const auto picture = request.call.database.queryValue(
        "select content from upload_file "
        "join guest_signature signature on signature.file = upload_file.id "
        "left join master_base on master_base.id = signature.stay "
        "where signature.stay = :stay and "
        "    (signature.flag = :flag or "
        "     (signature.flag = 0 and substr(master_base.extra_flag, :flag, 1) = '1')) "
        "order by signature.flag desc",
        {request.printedRecordId, flag});
    paper.addSignatureField({{"serviceId", request.printedRecordId},
                             {"serviceName", "GUEST_BASE"},
                             {"fileType", ".png"},
                             {"photoSign", "1"},
                             {"baseType", "MASTER"},
                             {"extraFlagIndex", flag}},
                            picture.toByteArray());
}

void layOutRegistrationForm(PageLayout &paper, const BillRequest &request)
{
    const auto stay = request.loadPrintedStay();
    const bool isFemale = stay["sex"] == QVariant("2");
    paper.addTitle("住宿登记单", "Registration Form");
    paper.addFields({{"姓名 Name", request.text("M_NAME", stay["name"])},
                     {"房号 Room", request.text("M_RMNO", stay["rmno"])},
                     {"性别 Sex", isFemale ? "女 Female" : "男 Male"},
                     {"国籍 Nationality", stay["nation"].toString()},
                     {"证件 Document", stay["documentName"].toString()},
                     {"证件号 Document no.", stay["idNo"].toString()},
                     {"电话 Phone", stay["phone"].toString()},
                     {"公司 Company", stay["companyName"].toString()},
                     {"到店 Arrival", formatDateTime(stay["arr"])},
                     {"离店 Departure", formatDateTime(stay["dep"])},
                     {"房类 Room type", stay["typeName"].toString()},
                     {"房价 Rate", formatPriceRange(stay)},
                     {"人数 Persons", stay["adult"].toString()},
                     {"预付 Paid in advance", formatAmount(stay["pay"])}});
    paper.addParagraph(QStringLiteral("贵重物品请存放于前台保险箱。退房时间为 %1。\n"
                                      "Please leave valuables in the safe at reception. Check-out time is %1.")
                           .arg(formatTime(stay["dep"])));
    addSignatureField(paper, request, registrationFormFlag);
}

void layOutReservation(PageLayout &paper, const BillRequest &request)
{
    const auto stay = request.loadPrintedStay();
    const auto sta = stay["sta"].toString();
    const bool isCancelled = sta == StaySta::CANCELLED;
    const bool isInactive = isCancelled || sta == StaySta::NO_SHOW;
    if (isCancelled)
        paper.addTitle("预订取消确认单", "Cancellation Confirmation");
    else
        paper.addTitle("预订确认单", "Reservation Confirmation");
    paper.addFields({{"预订号 Reservation no.", request.text("RESRV_NO")},
                     {"姓名 Name", request.text("NAME")},
                     {"电话 Phone", request.text("MOBILE", request.text("PHONE"))},
                     {"公司 Company", request.text("COM")},
                     {"到店 Arrival", formatDateTime(request.parameters["ARR"])},
                     {"离店 Departure", formatDateTime(request.parameters["DEP"])},
                     {"房数 Rooms", request.text("RMNUM")},
                     {"销售员 Sales", request.text("SALESMAN")}});
    // Rooms of a block share a row if they have the same dates and price.
    const auto rooms = request.call.database.queryRowsWithFieldNames(
        "with room as ("
        // The rooms that are only counted in a block.
        "    select id as block, id as priced_id, rmtype, rsv_arr_date as arr, rsv_dep_date as dep, real_rate, rmnum "
        "    from rsv_src "
        "    where accnt = :reservation and rmnum > 0 "
        // The rooms with a number or a guest, which may have dates of their own. If the reservation is inactive, also
        // the rooms that were cancelled with it.
        "    union all select master_rsv_src_id, id, rmtype, arr, dep, real_rate, 1 "
        "    from master_base "
        "    where rsv_id = :reservation and id <> :reservation and master_id = id and "
        "        (sta not in (CANCELLED, NO_SHOW) or "
        "         (:is_inactive and id in (select id from cancelled_room where rsv_id = :reservation)))) "
        "select min(room.arr) as arr, room.dep, coalesce(night_range.least, room.real_rate) as lowest_price, "
        "    coalesce(night_range.most, room.real_rate) as highest_price, room_type.descript, room_type.descript_en, "
        "    sum(room.rmnum) as rooms "
        "from room "
        "left join night_range on night_range.rsv_src_id = room.priced_id "
        "left join room_type on room_type.code = room.rmtype "
        "group by room.block, room.rmtype, date(room.arr), date(room.dep), room.real_rate, night_range.least, "
        "    night_range.most "
        "order by room.block, room.arr",
        {request.printedRecordId, isInactive});
    QList<QStringList> rows;
    for (const auto &room : rooms)
        rows << QStringList{value(room, "descript").toString() + ' ' + value(room, "descriptEn").toString(),
                            formatDate(value(room, "arr")), formatDate(value(room, "dep")),
                            value(room, "rooms").toString(), formatPriceRange(room)};
    paper.addTable({{"房类 Room type", 150},
                    {"到店 Arrival", 75},
                    {"离店 Departure", 85},
                    {"房数 Rooms", 65, "right"},
                    {"房价 Rate", 130, "right"}},
                   rows);
    paper.addParagraph(request.text("REMARK"));
    if (isInactive) {
        paper.addParagraph(isCancelled ? "此预订已取消。\nThis reservation is cancelled."
                                       : "客人未到店，房间已不再保留。\nNobody came, and the room is no longer kept.");
        return;
    }
    const auto holdDeadline = stay["cutoffDate"];
    paper.addParagraph(
        holdDeadline.toDateTime().isValid()
            ? QStringLiteral("我们期待您的光临。房间保留至 %1。\nWe look forward to your stay. The room is kept "
                             "until %1.")
                  .arg(formatDateTime(holdDeadline))
            : "我们期待您的光临。\nWe look forward to your stay.");
}

// Adds the totals and the included tax. If `due` is negative, the guest has paid too much.
void addTotals(PageLayout &paper, Money charge, Money due, int taxPercent)
{
    const Money net = charge.toDouble() * 100 / (100 + taxPercent);
    const bool isCredit = due < Money(0);
    paper.addTotals({{"不含税金额 Net amount", net.toString()},
                     {QStringLiteral("增值税 VAT %1%").arg(taxPercent), (charge - net).toString()},
                     {isCredit ? "预付余额 Credit" : "应付 Amount due", (isCredit ? Money(0) - due : due).toString()}});
}

// Adds the lines of a bill and its totals. In a summary, all lines with the same text become one.
void addBillLinesAndTotals(PageLayout &paper, const QVariantList &lines, bool isSummary)
{
    Money charge = 0, pay = 0, due = 0;
    QList<QStringList> rows;
    struct Sums
    {
        Money charge, pay;
    };
    QMap<QString, Sums> sumsByText;
    const auto toCellText = [](Money money) { return money.cents() ? money.toString() : QString(); };
    for (const auto &line : lines) {
        const auto text = value(line, "text").toString();
        const Money charged = value(line, "charge").toDouble(), paid = value(line, "pay").toDouble();
        charge += charged;
        pay += paid;
        if (value(line, "is_due").toBool())
            due += charged - paid;
        sumsByText[text].charge += charged;
        sumsByText[text].pay += paid;
        if (!isSummary)
            rows << QStringList{formatDate(value(line, "gen_date")), value(line, "rmno").toString(), text,
                                toCellText(charged), toCellText(paid)};
    }
    if (isSummary)
        for (const auto &[text, sums] : sumsByText.asKeyValueRange())
            rows << QStringList{text, toCellText(sums.charge), toCellText(sums.pay)};
    QList<PageLayout::Column> columns{{"日期 Date", 75},
                                      {"房号 Room", 60},
                                      {"项目 Description", 210},
                                      {"消费 Charge", 80, "right"},
                                      {"付款 Payment", 80, "right"}};
    QStringList totals{"", "", "合计 Total", charge.toString(), pay.toString()};
    if (isSummary) { // without the date and the room, so that the description gets their space
        const auto releasedWidth = columns[0].width + columns[1].width;
        columns.remove(0, 2);
        columns[0].width += releasedWidth;
        totals = totals.mid(2);
    }
    paper.addTable(columns, rows, totals);
    addTotals(paper, charge, due, serviceTaxPercent);
}

// Lays out the receipt for a sale of articles that was paid immediately.
void layOutSaleReceipt(PageLayout &paper, const BillRequest &request)
{
    paper.addTitle("商品销售单", "Sales Receipt", request.printedRecordId);
    paper.addFields({{"单号 No.", request.printedRecordId},
                     {"收银员 Cashier", request.call.session->userCode},
                     {"打印时间 Printed", formatCurrentDateTime()}});
    Money charge = 0, pay = 0;
    QList<QStringList> rows, payments;
    for (const auto &article : request.call.database.queryRowsWithFieldNames(
             "select * from account_article where close_id = ?", {request.printedRecordId})) {
        const Money sum = value(article, "charge").toDouble();
        charge += sum;
        rows << QStringList{value(article, "articleDescript").toString(), value(article, "quantity").toString(),
                            formatAmount(value(article, "price")), sum.toString()};
    }
    for (const auto &line : request.loadLines())
        if (const Money paid = value(line, "pay").toDouble(); paid != Money(0)) {
            pay += paid;
            payments << QStringList{value(line, "text").toString(), paid.toString()};
        }
    paper.addTable({{"商品 Article", 265},
                    {"数量 Quantity", 80, "right"},
                    {"单价 Price", 80, "right"},
                    {"金额 Amount", 80, "right"}},
                   rows, {"合计 Total", "", "", charge.toString()});
    paper.addTable({{"付款方式 Paid by", 425}, {"金额 Amount", 80, "right"}}, payments);
    addTotals(paper, charge, charge - pay, articleTaxPercent);
    paper.addParagraph("感谢您的惠顾。  Thank you for your purchase.");
}

void layOutGuestBill(PageLayout &paper, const BillRequest &request, const char *chinese, const char *english,
                     bool isSummary)
{
    const auto stay = request.loadPrintedStay();
    const auto account = request.text("accnt", request.printedRecordId);
    paper.addTitle(chinese, english, account);
    paper.addFields({{"姓名 Name", request.text("masterName", request.text("GRP_NAME", stay["name"]))},
                     {"房号 Room", request.text("rmno", stay["rmno"])},
                     {"到店 Arrival", formatDate(request.parameters.value("arr", stay["arr"]))},
                     {"离店 Departure", formatDate(request.parameters.value("dep", stay["dep"]))},
                     {"公司 Company", request.text("companyName", stay["companyName"])},
                     {"账号 Account", account},
                     {"打印时间 Printed", formatCurrentDateTime()},
                     {"收银员 Cashier", request.call.session->userCode}});
    addBillLinesAndTotals(paper, request.loadLines(), isSummary);
    addSignatureField(paper, request, guestBillFlag);
    paper.addParagraph("感谢您的光临，欢迎再次入住。  Thank you for staying with us.");
}

// Lays out the statement of a company's receivable account, for the company's accountant.
void layOutReceivableStatement(PageLayout &paper, const BillRequest &request)
{
    paper.addTitle("应收账单", "Statement of Account", request.text("AR_NO"));
    paper.addFields({{"单位 Company", request.text("AR_NAME")},
                     {"账号 Account", request.text("AR_NO")},
                     {"联系人 Contact", request.text("AR_LINK_MEN")},
                     {"电话 Phone", request.text("AR_PHONE")},
                     {"打印时间 Printed", formatCurrentDateTime()},
                     {"经办人 Clerk", request.text("CURRENT_USER")}});
    addBillLinesAndTotals(paper, request.loadLines(), false);
    paper.addParagraph("请核对以上账目，并于收到后三十日内付款。\n"
                       "Please check these entries, and pay within thirty days.");
}

void layOutPaymentReceipt(PageLayout &paper, const BillRequest &request, const char *chinese, const char *english)
{
    const auto stay = request.loadPrintedStay();
    paper.addTitle(chinese, english);
    paper.addFields(
        {{"收据号 Receipt no.", request.text("serilNum")},
         {"日期 Date", formatDateTime(request.parameters.value("genDatetime", QDateTime::currentDateTime()))},
         {"姓名 Name", request.text("masterName", stay["name"])},
         {"房号 Room", request.text("rmno", stay["rmno"])},
         {"金额 Amount", request.text("pay", formatAmount(stay["pay"]))},
         {"大写 In words", request.text("payUpper")},
         {"付款方式 Payment", request.text("taCode")},
         {"单号 Voucher no.", request.text("taNo")},
         {"账号 Account", request.text("accnt", request.printedRecordId)},
         {"收银员 Cashier", request.text("CheckUser", request.call.session->userCode)}});
    paper.addParagraph("请妥善保管，退房时凭此收据结算。\nPlease keep this receipt until you check out.");
}

// Lays out the receipt for an entry of a member's card, in money or in points.
void layOutCardEntryReceipt(PageLayout &paper, const BillRequest &request, const QString &bill)
{
    const bool isMoneyEntry = bill == "MC_STORED_BILL" || bill == "MC_CHARGE_BILL";
    constexpr auto moneyEntrySql = "select *, both(ta_descript, ta_descript_en) as what, pay - charge as amount "
                                   "from card_account "
                                   "where id = ?";
    // If points were exchanged for an article, the client sends the number of the exchange instead of the id.
    constexpr auto pointsEntrySql = "select entry.*, card.card_no, both(entry.descript, entry.descript_en) as what, "
                                    "    entry.produce - entry.apply as amount, entry.remark as ta_remark "
                                    "from card_point entry "
                                    "join member_card card on card.inner_card_no = entry.card_no "
                                    "where ? in (entry.id, entry.exchange_no)";
    const auto entry = request.call.database
                           .queryRowWithFieldNames(isMoneyEntry ? moneyEntrySql : pointsEntrySql, {request.text("id")})
                           .toMap();
    paper.addTitle(isMoneyEntry ? "会员储值凭证" : "会员积分凭证",
                   isMoneyEntry ? "Member Card Receipt" : "Points Receipt", request.text("id"));
    paper.addFields({{"卡号 Card", entry["cardNo"].toString()},
                     {"日期 Date", formatDate(entry["bizDate"])},
                     {"项目 Item", entry["what"].toString()},
                     {isMoneyEntry ? "金额 Amount" : "积分 Points", formatAmount(entry["amount"])},
                     {"备注 Remark", entry["taRemark"].toString()},
                     {"收银员 Cashier", entry["createUser"].toString()}});
}

// `bill` is a code from opening/bills.sql, or the name of a receipt for a member's card.
ReportDocument layOutBill(const BillRequest &request, const QString &bill)
{
    PageLayout paper(*request.call.database.first<Hotel>("id = ?", {hotelId}));
    // A sale of articles has no stay. The client then sends the number of the settlement as the printed record, too.
    const auto settlement = request.text("VARO_FO_BILL_KEY");
    const bool isArticleSale = request.printedRecordId == settlement;
    const bool isSummary = bill == guestBillSummary;
    if (bill == registrationForm)
        layOutRegistrationForm(paper, request);
    else if (bill == reservationConfirmation)
        layOutReservation(paper, request);
    else if (bill.startsWith("MC_"))
        layOutCardEntryReceipt(paper, request, bill);
    else if (isArticleSale)
        layOutSaleReceipt(paper, request);
    else if (bill == guestBill || isSummary)
        layOutGuestBill(paper, request, "宾客账单", "Guest Bill", isSummary);
    else if (bill == groupBill)
        layOutGuestBill(paper, request, "团队账单", "Group Bill", false);
    else if (bill == receivableStatement)
        layOutReceivableStatement(paper, request);
    else if (bill == depositReceipt)
        layOutPaymentReceipt(paper, request, "押金收据", "Deposit Receipt");
    else if (bill == advancePaymentReceipt)
        layOutPaymentReceipt(paper, request, "预付款收据", "Advance Payment Receipt");
    else
        throw CallRejected{request.call.localized("没有这种单据：", "There is no bill ") + bill};
    return paper.finishWithPageNumbers();
}

ROResult getXmlFormat(Call &call, const QVariant &dataId, const QString &bill, const TextOrNull &list,
                      const TextOrNull &condition, const QVariantMap &parameters, int firstPage,
                      const QVariant &requestedLastPage)
{
    auto report = layOutBill({call, dataId.toString(), list, condition, parameters}, bill);
    const bool hasLastPage = requestedLastPage.isValid() && !requestedLastPage.isNull();
    constexpr int pagesWithoutLastPage = 5;
    const auto lastPage = hasLastPage ? requestedLastPage.toInt() : firstPage + pagesWithoutLastPage - 1;
    for (int page = 0; page < report.pageCount; ++page)
        if (page < firstPage || page > lastPage)
            report.pages.remove(page); // `pageCount` still counts it
    ROResult answer;
    answer.result = report.toXml();
    return answer;
}

QByteArray createBillPdf(Call &call, Ignored, Ignored, const QVariant &dataId, const QString &bill,
                         const TextOrNull &list, const TextOrNull &condition, const QVariantMap &parameters)
{
    return toPdf(layOutBill({call, dataId.toString(), list, condition, parameters}, bill));
}

// Stores a signed bill in the database, despite the name of the method.
void saveToHardDisk(Call &call, const QVariant &dataId, const QString &bill, const TextOrNull &list,
                    const TextOrNull &condition, const QVariantMap &parameters)
{
    const auto content = toPdf(layOutBill({call, dataId.toString(), list, condition, parameters}, bill));
    call.database.upsert("upload_file", {{"content", content},
                                         {"size", content.size()},
                                         {"serviceName", "GUEST_BASE"},
                                         {"serviceId", dataId},
                                         {"fileType", ".pdf"},
                                         {"realName", bill + '-' + dataId.toString() + ".pdf"},
                                         {"hotelGroupId", groupId},
                                         {"hotelId", hotelId}});
}

// Saves the lines of a bill that a user has corrected. Returns the id of this version.
QString saveBillEdition(Call &call, const QVariantMap &, const QVariantList &lines)
{
    const auto editionId =
        call.database.queryValue("select coalesce(max(head_id), 0) + 1 from bill_edition").toString();
    for (const auto &line : lines) {
        auto row = toMap(line);
        row.remove("id");
        row["headId"] = editionId.toInt();
        call.database.upsert("bill_edition", row);
    }
    return editionId;
}

} // namespace

CallHandlers billCallHandlers()
{
    return {
        {"billFacadeService.getXmlFormat", getXmlFormat},
        {"billFacadeService.getPdfDataWacom", createBillPdf},
        {"billFacadeService.saveToHardDisk", saveToHardDisk},
        {"billFacadeService.saveBillPrintLog",
         [](Call &call, const QVariantMap &print) { call.database.upsert("bill_print_log", print); }},
        // `photoSign` is the id of the file with the signature.
        {"billFacadeService.saveOrUpdatePhotoSign",
         [](Call &call, const QVariantMap &bill) {
             call.database.run("insert or replace into guest_signature(stay, flag, file) values (?, ?, ?)",
                               {bill["accnt"],
                                bill["billType"] == QVariant("register_bill") ? registrationFormFlag : guestBillFlag,
                                bill["photoSign"]});
         }},
        {"billFacadeService.listBillLines",
         [](Call &call, const QString &statement) { return call.database.runClientQueryAsLists(statement); }},
        {"billFacadeService.saveBillEdition", saveBillEdition},
        // Stores the signature with the flag 0. It is then printed on each document that `extra_flag` marks as signed.
        {"guestInfoFacadeService.updateGuestSignAndPic",
         [](Call &call, const QString &, const QString &stay, const QString &, const QString &file) {
             call.database.run("insert or replace into guest_signature(stay, flag, file) values (?, 0, ?)",
                               {stay, file});
         }},
        // Returns the stays of all guests in the room.
        {"guestInfoFacadeService.findMasterBaseByLiveId",
         returnRows("select sharer.* from master_base stay "
                    "join master_base sharer on sharer.master_id = stay.master_id "
                    "where stay.id = ?1")},
    };
}
