#include "hotel/guest/face_match.h"

#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/face_scan_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/store/sealed_store.h"
#include "remote/call_context.h"

namespace {

// The path of face scans whose guests are being checked in. Their keys are the serialVersionUID of the new stays.
QString pendingScansPath() { return hotelStorePath("face scans"); }

void keep(const QString &walkIn, const TaobaoFacescan &scan)
{
    SealedStore::save(pendingScansPath(), walkIn,
                      QVariantMap{{"scan", QVariant::fromValue(scan)}, {"at", QDateTime::currentDateTime()}});
}

void mark(const QString &walkIn, const TaobaoFacescan &scan, const Callback<> &done)
{
    const IgnoreFailures background;
    auto *login = UserManager::sessionContext();
    TaobaoFacescanFacade::update(scan,
                                 {login,
                                  [=] {
                                      SealedStore::remove(pendingScansPath(), walkIn);
                                      done();
                                  }},
                                 {login, [done](const Fault &) { done(); }});
}

// Returns an SQL condition. `stay` and `guest` are the aliases of the tables, which the server joins in two different
// ways.
QString condition(const QString &typed, const QString &stay, const QString &guest)
{
    const QString reserved = " AND " + stay + ".sta = 'R'";
    if (typed.trimmed().isEmpty())
        return reserved;
    const QVariant exact = typed, begins = QString(typed + u'%'), contains = QString(u'%' + typed + u'%');
    return reserved + bindSqlValues(QStringLiteral(" AND (%1.rmno = ? OR %2.name2 LIKE ? OR %2.name LIKE ? OR "
                                                   "%2.name_combine LIKE ? OR %1.rsv_man LIKE ? OR %2.mobile LIKE ? OR "
                                                   "%1.rsv_no LIKE ? OR %1.crs_no LIKE ?)")
                                        .arg(stay, guest),
                                    {exact, begins, begins, contains, contains, begins, begins, begins});
}

} // namespace

MasterQueryDto FaceMatch::buildStayQuery(const QString &typed)
{
    MasterQueryDto query;
    query.filterSql1 = condition(typed, "b", "c");
    query.filterSql2 = condition(typed, "a", "b");
    return query;
}

void FaceMatch::savePendingScan(const TaobaoFacescan &scan, const FMasterDto &walkIn)
{
    keep(walkIn.serialVersionUID.toString(), scan);
}

void FaceMatch::markMatched(const FMasterDto &walkIn, Num stay)
{
    const auto key = walkIn.serialVersionUID.toString();
    const auto kept = SealedStore::load(pendingScansPath(), key);
    if (!kept.isValid())
        return;
    auto scan = toRecord<TaobaoFacescan>(value(kept, "scan"));
    const auto isScanned = [&scan](const FMasterDto &guest) {
        const auto &person = guest.masterGuest;
        return (!person.idNo.isEmpty() && person.idNo == scan.certificateNum) || person.name == scan.guestName;
    };
    // The form may have been used for another guest after the scan.
    const auto guests = QList<FMasterDto>{walkIn} + walkIn.masterLiveList;
    if (std::none_of(guests.begin(), guests.end(), isScanned))
        return SealedStore::remove(pendingScansPath(), key);
    scan.status = "1";
    scan.accnt = stay.toString();
    keep(key, scan);
    mark(key, scan, {});
}

void FaceMatch::retryUnsentMatches(const Callback<> &done)
{
    const auto open = std::make_shared<int>(1);
    const Callback<> marked{UserManager::sessionContext(), [=] {
                                if (--*open == 0)
                                    done();
                            }};
    const auto keys = SealedStore::versions(pendingScansPath()).keys();
    for (const auto &key : keys) {
        const auto kept = SealedStore::load(pendingScansPath(), key);
        const auto scan = toRecord<TaobaoFacescan>(value(kept, "scan"));
        if (!scan.accnt.isEmpty()) {
            ++*open;
            mark(key, scan, marked);
        } else if (value(kept, "at").toDateTime().daysTo(QDateTime::currentDateTime()) > 1) {
            SealedStore::remove(pendingScansPath(), key); // the scanned guest wasn't checked in
        }
    }
    marked();
}
