#include "practice_hotel.h"

#include "base/entity.h"

namespace {

// The front-desk lists by their kind: the four of the home screen, then the nine of the lists screen.
constexpr const char *lists[] = {
    "",
    "date(arr) in (date(day), date(biz_date)) and sta = 'R'",
    "date(dep) <= date(day) and sta = 'I'",
    "date(arr) = date(day) and sta = 'I'",
    "date(dep) = date(day) and sta in ('O', 'S')",
    "date(arr) in (date(day), date(biz_date)) and sta = 'R'",
    "date(arr) = date(day, '+1 day') and sta = 'R'",
    "date(dep) <= date(day) and sta = 'I'",
    "sta = 'I'",
    "sta = 'S'",
    "rsv_id in (select id from master_base where rsv_class = 'G')",
    "sta = 'R'",
    "sta in ('I', 'O', 'S')",
    "sta in ('O', 'X', 'N')",
};

// What a query record asks for, as conditions with their values.
constexpr std::pair<const char *, const char *> questions[] = {
    {"id", "accnt = ?"},
    {"sta", "sta = ?"},
    {"gname", "username like '%' || ? || '%'"},
    {"rmno", "rmno = ?"},
    {"arr", "arr >= ?"},
    {"arrEnd", "date(arr) <= date(?)"},
    {"dep", "dep >= ?"},
    {"depEnd", "date(dep) <= date(?)"},
    {"companyName", "company_name like '%' || ? || '%'"},
    {"rsvClass", "rsv_class = ?"},
    {"rateCodeCategory", "ratecode_category = ?"},
    {"market", "market = ?"},
    {"src", "src = ?"},
    {"channel", "channel = ?"},
    {"rsvNo", "rsv_no = ?"},
    {"mobile", "mobile like ? || '%'"},
    {"rmtype", "rmtype = ?"},
};

Container listReserve1(Call &call, const QVariant &, const QVariant &, const QVariant &query, int page, int pageSize,
                       int kind, const QString &order)
{
    if (kind < 1 || kind >= int(std::size(lists)))
        throw Refusal{call.say("没有这个列表", "There is no such list")};
    QStringList conditions{QString::fromLatin1(lists[kind])};
    QVariantList values;
    for (const auto &[field, condition] : questions) {
        const auto asked = value(query, field);
        if (asked.toString().isEmpty() || asked.toString() == "nan")
            continue;
        conditions << QString::fromLatin1(condition);
        values << asked;
    }
    const auto from = "from front_desk, today where " + conditions.join(" and ");
    // " 1=1 order by realRate desc": the client names a column of its grid.
    static const QRegularExpression words("order by ([\\w.]+) (asc|desc)$");
    const auto sort = words.match(order.trimmed());
    auto column = columnName(sort.captured(1).toLatin1());
    if (sort.captured(1) == "a.charge-a.pay")
        column = "charge - pay";

    Container answer;
    answer.totalRows = call.store.cell("select count(*) " + from, values).toInt();
    answer.firstResult = page;
    answer.maxResults = pageSize;
    answer.results = call.store.objects(QStringLiteral("select front_desk.* %1 order by %2 %3 limit %4 offset %5")
                                            .arg(from, column.isEmpty() ? "arr" : column, sort.captured(2))
                                            .arg(pageSize > 0 ? pageSize : -1)
                                            .arg(pageSize > 0 ? (qMax(1, page) - 1) * pageSize : 0),
                                        values);
    return answer;
}

// The numbers on the home screen's four tabs.
QVariantMap statReserve1(Call &call)
{
    QVariantMap counts;
    for (int kind = 1; kind <= 4; ++kind)
        counts.insert(QStringLiteral("stat%1").arg(kind),
                      call.store.cell("select coalesce(sum(rmnum), 0) from front_desk, today where " +
                                      QLatin1String(lists[kind])));
    return counts;
}

// The parts of a stay and the tables that keep them, under the stay's id.
constexpr std::pair<const char *, const char *> parts[] = {{"masterBase", "master_base"},
                                                           {"masterGuest", "master_guest"},
                                                           {"masterStalog", "master_stalog"},
                                                           {"masterSub", "master_sub"}};

QVariantMap stayOf(Store &store, double id)
{
    QVariantMap stay;
    for (const auto &[part, table] : parts)
        stay.insert(part, store.objects(QStringLiteral("select * from %1 where id = ?").arg(table), {id}).value(0));
    if (!stay["masterBase"].isValid())
        return {};
    QVariantList sharers;
    for (const auto &sharer :
         store.rows("select id from master_base where master_id = ? and id <> ? and sta <> 'D'", {id, id}))
        sharers << stayOf(store, value(sharer, "id").toDouble());
    stay["masterLiveList"] = sharers;
    return stay;
}

QVariant findByMasterId(Call &call, const QVariant &, const QVariant &, double id)
{
    const auto stay = stayOf(call.store, id);
    return stay.isEmpty() ? QVariant() : stay;
}

// Writes a stay with its sharers and answers its id. Fields in `common` hold for all of them.
double keep(Call &call, QVariantMap stay, const QVariantMap &common)
{
    const auto user = call.session->userCode;
    auto base = toMap(stay["masterBase"]);
    const bool isNew = !(value(base, "id").toDouble() > 0);
    base.insert(common);
    base.insert({{isNew ? "createUser" : "modifyUser", user},
                 {isNew ? "createDatetime" : "modifyDatetime", QDateTime::currentDateTime()}});
    const double id = call.store.put("master_base", base);
    for (const auto &[part, table] : parts) {
        auto row = toMap(stay[part]);
        row["id"] = id;
        if (qstrcmp(part, "masterBase") != 0)
            call.store.put(table, row);
    }
    const double main = common.contains("masterId") ? common["masterId"].toDouble() : id;
    call.store.run("update master_base set master_id = ? where id = ?", {main, id});
    auto shared = common;
    for (const auto *field : {"sta", "rmno", "rmtype"})
        shared[field] = base[field];
    shared["masterId"] = main;
    for (const auto &sharer : stay["masterLiveList"].toList())
        keep(call, toMap(sharer), shared);
    return id;
}

// A room has one main guest, and none while it is out of use.
void demandRoom(Call &call, const QString &room, double stay)
{
    const auto state = call.store.cell("select room_sta from room_no where code = ?", {room}).toString();
    if (state.isEmpty())
        throw Refusal{call.say("没有这个房间：", "There is no room ") + room};
    if (state == "O" || state == "S")
        throw Refusal{room + call.say(" 房正在维修", " is out of order")};
    if (call.store.cell("select 1 from master_base where rmno = ? and sta = 'I' and master_id <> ?", {room, stay})
            .toBool())
        throw Refusal{room + call.say(" 房已有客人入住", " is taken by another guest")};
}

// The price of each night: as the rate code says, or as agreed for this stay.
void priceNights(Call &call, double id)
{
    call.store.run("delete from rsv_rate where master_id = ?", {id});
    call.store.run(
        "insert into rsv_rate(master_id, rsv_src_id, rmtype, rmno, rsv_date, ratecode, nego_rate, real_rate) "
        "select m.id, m.id, m.rmtype, m.rmno, d.date, m.ratecode, d.rate1, "
        "iif(m.real_rate = m.nego_rate, d.rate1, m.real_rate) from master_base m join code_ratecode_detail d "
        "on d.code = m.ratecode and d.rmtype = m.rmtype and d.date >= date(m.arr) and d.date < date(m.dep) "
        "where m.id = ?",
        {id});
    call.store.run("update master_base set rsv_src_id = id where id = ?", {id});
}

QVariant saveWalkIn(Call &call, const QVariant &, const QVariant &, const QVariantMap &stay)
{
    demandRoom(call, value(stay, "masterBase.rmno").toString(), 0);
    const auto id = keep(call, stay, {{"sta", "I"}, {"isWalkin", "T"}, {"bizDate", call.hotel.businessDate()}});
    priceNights(call, id);
    return stayOf(call.store, id);
}

QVariant updateMaster(Call &call, const QVariant &, const QVariant &, const QVariantMap &stay)
{
    const auto id = value(stay, "masterBase.id").toDouble();
    const auto known = call.store.rows("select sta, rmno from master_base where id = ?", {id}).value(0);
    if (!known.isValid())
        throw Refusal{call.say("没有这个客人", "There is no such stay")};
    if (value(known, "sta") == "I")
        demandRoom(call, value(stay, "masterBase.rmno").toString(), id);
    keep(call, stay, {});
    priceNights(call, id);
    return stayOf(call.store, id);
}

// Reserved stays that have a room move in.
QVariant checkIn(Call &call, const QVariant &, const QVariant &, double, const QStringList &ids)
{
    for (const auto &id : ids) {
        demandRoom(call, call.store.cell("select rmno from master_base where id = ?", {id}).toString(), id.toDouble());
        call.store.run(
            "update master_base set sta = 'I', master_id = id, rsv_id = 0, arr = now() where id = ? and sta = 'R'",
            {id});
    }
    return ids.isEmpty() ? QVariant() : stayOf(call.store, ids.first().toDouble());
}

// What the quick search finds: rooms by number, guests by name, telephone or document.
QVariantMap findSearchCondition(Call &call, const QString &text)
{
    if (text.trimmed().isEmpty())
        return {{"lm", QVariantList()}};
    return {{"lm", call.store.objects(
                       "select accnt as id, accnt as master_id, rmno, username as name, arr, dep, sta as type, "
                       "'MASTER' as clas, iif(is_secret = '0', 'F', 'T') as is_secret from front_desk "
                       "where sta in ('I', 'R') and (rmno = ?1 or username like '%' || ?1 || '%' or "
                       "mobile like ?1 || '%' or id_no = ?1) order by sta, rmno limit 20",
                       {text.trimmed()})}};
}

} // namespace

Methods stayMethods()
{
    return {
        {"fMasterFacadeService.statReserve1", statReserve1},
        {"fMasterFacadeService.listReserve1", listReserve1},
        {"fMasterFacadeService.findByMasterId", findByMasterId},
        {"fMasterFacadeService.saveWalkIn", saveWalkIn},
        {"fMasterFacadeService.updateMaster", updateMaster},
        {"fMasterFacadeService.checkIn", checkIn},
        {"fMasterFacadeService.listRsvRate",
         rows("select * from rsv_rate where rsv_src_id = ?3 and rmtype = ?4 and ratecode = ?5 order by rsv_date")},
        {"superSystemFacadeService.findSearchCondition", findSearchCondition},
    };
}
