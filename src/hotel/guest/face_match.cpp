#include "hotel/guest/face_match.h"

#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/face_scan_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay.h"
#include "local/store/sealed_store.h"
#include "remote/call_context.h"

namespace {

// The place where face scans are stored until the guest has checked in. A new stay has no id yet, so the key of its
// scan is the stay's localId().
QString pendingFaceScansPath() { return hotelStorePath("face scans"); }

void saveFaceScanLocally(const QString &key, const TaobaoFacescan &scan)
{
    SealedStore::save(pendingFaceScansPath(), key,
                      QVariantMap{{"scan", QVariant::fromValue(scan)}, {"at", QDateTime::currentDateTime()}});
}

void linkFaceScanToStayOnServer(const QString &key, const TaobaoFacescan &scan, const Callback<> &done)
{
    const IgnoreFailuresScope backgroundCallScope;
    auto *login = UserManager::sessionContext();
    TaobaoFacescanFacade::update(scan,
                                 {login,
                                  [=] {
                                      SealedStore::remove(pendingFaceScansPath(), key);
                                      done();
                                  }},
                                 {login, [done](const Fault &) { done(); }});
}

// Returns an SQL condition for reserved stays. The server uses it in two statements, in which the tables of the stays
// and guests have different aliases.
QString reservedStayTextSearchCondition(const QString &searchText, const QString &stayAlias, const QString &guestAlias)
{
    const QString reserved = " AND " + stayAlias + ".sta = 'R'";
    if (searchText.trimmed().isEmpty())
        return reserved;
    const QVariant exactText = searchText;
    const QVariant prefix = QString(searchText + u'%');
    const QVariant substring = QString(u'%' + searchText + u'%');
    // `rsv_man` is the person who has booked, and `crs_no` the number that the booking centre has given the
    // reservation.
    return reserved + bindSqlValues(QStringLiteral(" AND (%1.rmno = ? OR %2.name2 LIKE ? OR %2.name LIKE ? OR "
                                                   "%2.name_combine LIKE ? OR %1.rsv_man LIKE ? OR %2.mobile LIKE ? OR "
                                                   "%1.rsv_no LIKE ? OR %1.crs_no LIKE ?)")
                                        .arg(stayAlias, guestAlias),
                                    {exactText, prefix, prefix, substring, substring, prefix, prefix, prefix});
}

} // namespace

MasterQueryDto FaceMatch::buildReservedStayQueryFromText(const QString &searchText)
{
    MasterQueryDto query;
    query.filterSql1 = reservedStayTextSearchCondition(searchText, /*stayAlias=*/"b", /*guestAlias=*/"c");
    query.filterSql2 = reservedStayTextSearchCondition(searchText, /*stayAlias=*/"a", /*guestAlias=*/"b");
    return query;
}

void FaceMatch::saveFaceScanUntilCheckIn(const TaobaoFacescan &scan, const FMasterDto &walkIn)
{
    saveFaceScanLocally(walkIn.localId().toString(), scan);
}

void FaceMatch::linkFaceScanToStay(const FMasterDto &walkIn, Num stayId)
{
    const auto key = walkIn.localId().toString();
    const auto savedScan = SealedStore::load(pendingFaceScansPath(), key);
    if (!savedScan.isValid())
        return;
    auto scan = toRecord<TaobaoFacescan>(value(savedScan, "scan"));
    const auto isScannedPerson = [&scan](const FMasterDto &guest) {
        const auto &person = guest.masterGuest;
        return (!person.idNo.isEmpty() && person.idNo == scan.certificateNum) || person.name == scan.guestName;
    };
    // The form may have been used for another guest after the scan.
    const auto guests = QList<FMasterDto>{walkIn} + walkIn.masterLiveList;
    if (std::none_of(guests.begin(), guests.end(), isScannedPerson))
        return SealedStore::remove(pendingFaceScansPath(), key);
    scan.status = FaceScanStatus::HAS_STAY;
    scan.accnt = stayId.toString();
    saveFaceScanLocally(key, scan); // so that retryLinkingFaceScansToStays() knows the stay
    linkFaceScanToStayOnServer(key, scan, /*done=*/{});
}

void FaceMatch::retryLinkingFaceScansToStays(const Callback<> &done)
{
    // Counts this function as one request. So `done` is called even if there is nothing to send.
    const auto pendingReplies = std::make_shared<int>(1);
    const Callback<> countReply{UserManager::sessionContext(), [=] {
                                    if (--*pendingReplies == 0)
                                        done();
                                }};
    const auto keysOfSavedScans = SealedStore::keys(pendingFaceScansPath());
    for (const auto &key : keysOfSavedScans) {
        const auto savedScan = SealedStore::load(pendingFaceScansPath(), key);
        const auto scan = toRecord<TaobaoFacescan>(value(savedScan, "scan"));
        const bool hasGuestCheckedIn = !scan.accnt.isEmpty(); // `accnt` is the id of the stay
        if (hasGuestCheckedIn) {
            ++*pendingReplies;
            linkFaceScanToStayOnServer(key, scan, countReply);
            continue;
        }
        const auto ageInDays = value(savedScan, "at").toDateTime().daysTo(QDateTime::currentDateTime());
        if (ageInDays > 1) // the user hasn't finished the check-in
            SealedStore::remove(pendingFaceScansPath(), key);
    }
    countReply(); // for this function itself
}
