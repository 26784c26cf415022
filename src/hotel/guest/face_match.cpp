#include "hotel/guest/face_match.h"

#include "hotel/calls/sql.h"
#include "hotel/calls/underway.h"
#include "hotel/guest/face_scan_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/store/kept.h"
#include "remote/background.h"

namespace {

// Scans whose guests are being checked in, by the number of their stay while it is new.
QString begunScans() { return keptHere("face scans"); }

void keep(const QString &walkIn, const TaobaoFacescan &scan)
{
    Kept::keep(begunScans(), walkIn,
               QVariantMap{{"scan", QVariant::fromValue(scan)}, {"at", QDateTime::currentDateTime()}});
}

void mark(const QString &walkIn, const TaobaoFacescan &scan, const Reply<> &done)
{
    const Unheard background;
    auto *login = UserManager::whileLoggedIn();
    TaobaoFacescanFacade::update(scan,
                                 {login,
                                  [=] {
                                      Kept::forget(begunScans(), walkIn);
                                      done();
                                  }},
                                 {login, [done](const Fault &) { done(); }});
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

} // namespace

MasterQueryDto FaceMatch::query(const QString &typed)
{
    MasterQueryDto query;
    query.filterSql1 = condition(typed, "b", "c");
    query.filterSql2 = condition(typed, "a", "b");
    return query;
}

void FaceMatch::begun(const TaobaoFacescan &scan, const FMasterDto &walkIn)
{
    keep(walkIn.serialVersionUID.toString(), scan);
}

void FaceMatch::arrived(const FMasterDto &walkIn, Num stay)
{
    const auto key = walkIn.serialVersionUID.toString();
    const auto kept = Kept::get(begunScans(), key);
    if (!kept.isValid())
        return;
    auto scan = toRecord<TaobaoFacescan>(value(kept, "scan"));
    const auto isScanned = [&scan](const FMasterDto &guest) {
        const auto &who = guest.masterGuest;
        return (!who.idNo.isEmpty() && who.idNo == scan.certificateNum) || who.name == scan.guestName;
    };
    // The form may have served somebody else in the end.
    const auto guests = QList<FMasterDto>{walkIn} + walkIn.masterLiveList;
    if (std::none_of(guests.begin(), guests.end(), isScanned))
        return Kept::forget(begunScans(), key);
    scan.status = "1";
    scan.accnt = stay.toString();
    keep(key, scan);
    mark(key, scan, {});
}

void FaceMatch::markArrived(const Reply<> &done)
{
    const auto open = std::make_shared<int>(1);
    const Reply<> marked{UserManager::whileLoggedIn(), [=] {
                             if (--*open == 0)
                                 done();
                         }};
    const auto keys = Kept::versions(begunScans()).keys();
    for (const auto &key : keys) {
        const auto kept = Kept::get(begunScans(), key);
        const auto scan = toRecord<TaobaoFacescan>(value(kept, "scan"));
        if (!scan.accnt.isEmpty()) {
            ++*open;
            mark(key, scan, marked);
        } else if (value(kept, "at").toDateTime().daysTo(QDateTime::currentDateTime()) > 1) {
            Kept::forget(begunScans(), key); // nobody came of it
        }
    }
    marked();
}
