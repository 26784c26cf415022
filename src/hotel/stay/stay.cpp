#include "hotel/stay/stay.h"

#include <atomic>

#include "moc_stay.cpp"

RECORDS(FMasterDto)

// Returns the current time in milliseconds, or the previous serial plus 1 if this time was already used.
double FMasterDto::createUniqueSerial()
{
    static std::atomic<qint64> lastSerial = 0;
    auto previousSerial = lastSerial.load();
    qint64 nextSerial;
    do
        nextSerial = std::max(previousSerial + 1, QDateTime::currentMSecsSinceEpoch());
    while (!lastSerial.compare_exchange_weak(previousSerial, nextSerial)); // another thread has created one meanwhile
    return double(nextSerial);
}

QStringList FMasterDto::memberCardNumbers() const
{
    QStringList cards;
    for (const auto &guest : QList<FMasterDto>{*this} + masterLiveList)
        if (const auto card = guest.masterBase.memberNo.trimmed();
            !card.isEmpty() && card != u"null") // the server sends "null" for an empty text
            cards << card;
    return cards;
}

FMasterDto FMasterDto::cloneEx() const
{
    auto newStay = *this;
    newStay.masterBase.id = newStay.masterGuest.id = newStay.masterDes.id = newStay.masterStalog.id = 0;
    newStay.masterLiveList.clear();
    newStay.masterLinkList.clear();
    newStay.masterGroupList.clear();
    return newStay;
}

void FMasterDto::prepareAsCheckInPeople()
{
    const auto empty = QStringLiteral("");
    const Num unset;
    clearToNull(masterDes); // also sets its ids to 0, which are unset in the next line
    masterBase.id = masterGuest.id = masterDes.id = masterDes.hotelGroupId = masterDes.hotelId = unset;
    masterBase.masterId = 0; // the server sets it when it saves the sharer
    masterBase.rmno = masterBase.memberType = empty;
    masterBase.setMemberCard(empty);
    masterBase.isSend = QStringLiteral("F"); // not reported to the police yet
    masterGuest.idNo = masterGuest.phone = masterGuest.email = masterGuest.street = empty;
}

// Not used by this program.
void FMasterDto::prepareAsMasterLive()
{
    const auto empty = QStringLiteral("");
    const Num unset;
    masterBase.id = masterGuest.id = masterDes.id = unset;
    masterGuest.name = masterGuest.idNo = masterGuest.mobile = masterGuest.email = masterGuest.street = empty;
    masterGuest.country = QStringLiteral("CN");
    masterBase.setMemberCard(empty);
}
