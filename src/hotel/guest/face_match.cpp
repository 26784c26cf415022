#include "hotel/guest/face_match.h"

#include "hotel/guest/face_scan_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "remote/background.h"

namespace {

// Of the user who is logged in.
QList<TaobaoFacescan> &scans()
{
    static QList<TaobaoFacescan> open;
    static QPointer<QObject> login;
    if (std::exchange(login, UserManager::whileLoggedIn()) != UserManager::whileLoggedIn())
        open.clear();
    return open;
}

// The hotel joins its list from two sides, with other names for the tables.
QString condition(const QString &typed, const QString &stay, const QString &guest)
{
    const QString reserved = " AND " + stay + ".sta = 'R'";
    if (typed.trimmed().isEmpty())
        return reserved;
    const QVariant exact = typed, begins = QString(typed + u'%'), contains = QString(u'%' + typed + u'%');
    return reserved + sqlText(QStringLiteral(" AND (%1.rmno = ? OR %2.name2 LIKE ? OR %2.name LIKE ? OR "
                                             "%2.name_combine LIKE ? OR %1.rsv_man LIKE ? OR %2.mobile LIKE ? OR "
                                             "%1.rsv_no LIKE ? OR %1.crs_no LIKE ?)")
                                  .arg(stay, guest),
                              {exact, begins, begins, contains, contains, begins, begins, begins});
}

void matchFrom(int number, const Reply<> &done)
{
    if (number >= scans().size())
        return done();
    const Unheard background;
    auto *login = UserManager::whileLoggedIn();
    const auto scan = scans()[number];
    const Reply<Fault> failed{login, [done](const Fault &) { done(); }};
    const auto found = [=](const QVariantList &stays) {
        if (stays.isEmpty())
            return matchFrom(number + 1, done); // perhaps later
        auto matched = scan;
        matched.status = "1";
        matched.accnt = Num(value(stays.first(), "accnt").toDouble()).toString();
        const Unheard background;
        TaobaoFacescanFacade::update(matched,
                                     {login,
                                      [=] {
                                          scans().removeAt(number);
                                          matchFrom(number, done);
                                      }},
                                     failed);
    };
    FCommonFacadeService::listBySyslistMeta({}, "list_master_cur_f",
                                            sqlText(u"a.sta = 'I' AND b.id_no = ?", {scan.certificateNum}),
                                            {login, found}, failed);
}

} // namespace

MasterQueryDto FaceMatch::query(const QString &typed)
{
    MasterQueryDto query;
    query.filterSql1 = condition(typed, "b", "c");
    query.filterSql2 = condition(typed, "a", "b");
    return query;
}

void FaceMatch::begun(const TaobaoFacescan &scan)
{
    scans().removeIf([&](const TaobaoFacescan &other) { return other.id == scan.id; });
    scans().append(scan);
}

void FaceMatch::match(const Reply<> &done) { matchFrom(0, done); }
