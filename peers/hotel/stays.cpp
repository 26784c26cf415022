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

QVariantMap findByMasterId(Call &call, const QVariant &, const QVariant &, double id)
{
    const auto part = [&](const char *table, double of) {
        return call.store.objects(QStringLiteral("select * from %1 where id = ?").arg(QLatin1String(table)), {of})
            .value(0);
    };
    const auto base = part("master_base", id);
    if (!base.isValid())
        return {};
    QVariantMap stay{{"masterBase", base}, {"masterGuest", part("master_guest", id)}};
    QVariantList sharers;
    for (const auto &sharer : call.store.rows("select id from master_base where master_id = ? and id <> ?", {id, id}))
        sharers << findByMasterId(call, {}, {}, value(sharer, "id").toDouble());
    stay["masterLiveList"] = sharers;
    return stay;
}

} // namespace

Methods stayMethods()
{
    return {
        {"fMasterFacadeService.statReserve1", statReserve1},
        {"fMasterFacadeService.listReserve1", listReserve1},
        {"fMasterFacadeService.findByMasterId", findByMasterId},
    };
}
