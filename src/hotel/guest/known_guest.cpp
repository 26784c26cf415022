#include "hotel/guest/known_guest.h"

#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"
#include "local/options.h"

#include <span>

namespace {

constexpr struct
{
    const char *field;
    std::array<const char *, 5> known; // by source
    bool onDocument = false;
} fields[] = {
    // Profile                    IdNumber            Member         Card                                     Chosen
    {"name", {"guestBase.name", nullptr, "name", "memberInfoDto.memberBase.name", "name"}, true},
    {"name2", {"guestBase.name2", nullptr, nullptr, "memberInfoDto.memberBase.name2"}, true},
    {"idCode", {"guestBase.idCode", nullptr, "idCode", "memberInfoDto.memberBase.idCode", "idType"}, true},
    {"idNo", {nullptr, nullptr, "idNo", "memberInfoDto.memberBase.idNo", "idNo"}, true},
    {"sex", {"guestBase.sex", "sex", "sex", "memberInfoDto.memberBase.sex", "sex"}, true},
    {"birth", {"guestBase.birth", "birth", "birth", nullptr, "birth"}, true},
    {"street", {"address", "divisionDescript", "address", "address", "address"}, true},
    {"nation", {"guestBase.nation", nullptr, "nation", "memberInfoDto.memberBase.nation", "country"}, true},
    {"race", {"guestBase.race", nullptr, nullptr, nullptr, "race"}},
    {"division", {nullptr, nullptr, nullptr, nullptr, "division"}},
    {"mobile", {"guestLinkBase.mobile", nullptr, "mobile", "memberInfoDto.memberLinkBase.mobile"}},
    {"email", {"guestLinkBase.email", nullptr, "email", "memberInfoDto.memberLinkBase.email"}},
    {"interest", {"guestPrefer.preferFront"}},
    {"photoPic", {"guestBase.picPhoto"}, true},
    {"profileId", {nullptr, nullptr, nullptr, nullptr, "id"}},
    {"masterBase.amenities", {"guestPrefer.amenity"}},
    {"masterBase.memberNo", {nullptr, nullptr, "cardNo", "cardInfoDto.cardBase.cardNo"}},
    {"masterBase.innerCardId", {nullptr, nullptr, "innerCardNo", "cardInfoDto.cardBase.innerCardNo"}},
};

// The one that is marked, else the first.
QVariant addressOf(const QVariantList &addresses)
{
    for (const auto &address : addresses)
        if (value(address, "isDefault") == "T")
            return value(address, "street");
    return value(addresses.value(0), "street");
}

QVariant knownValue(const QVariant &known, const QByteArray &name)
{
    for (const auto *list : {"guestLinkAddrs", "memberInfoDto.memberLinkAddrs"})
        if (const auto addresses = value(known, list); name == "address" && addresses.isValid())
            return addressOf(addresses.value<QVariantList>());
    const auto found = value(known, name);
    // Old records have the word.
    if (name.endsWith("sex"))
        return found == "男" ? "1" : found == "女" ? "2" : found;
    if (!name.endsWith("birth") || found.typeId() != QMetaType::QString)
        return found;
    const auto day = QDate::fromString(found.toString(), "yyyyMMdd");
    return day.isValid() ? QVariant(day.startOfDay()) : QVariant();
}

bool isEmpty(const QVariant &value)
{
    return value.toString().isEmpty() || (value.typeId() == QMetaType::Double && !(value.toDouble() > 0));
}

// What belongs to one person alone, and how to reach them.
constexpr const char *personal[] = {"nation",    "race",        "name2",      "name3",     "lastName",
                                    "firstName", "nameCombine", "idNo",       "birth",     "street",
                                    "division",  "sex",         "interest",   "profileId", "photoSign",
                                    "zipCode",   "title",       "salutation", "plateNo",   "masterBase.amenities"};
constexpr const char *ofDocument[] = {"idEnd", "photoPic", "visaType", "visaNo", "visaBegin", "visaEnd", "visaGrant"};
constexpr const char *contacts[] = {"mobile", "phone", "email"};

// "SMITH JOHN" of a passport is John Smith.
bool isSameName(const QString &a, const QString &b)
{
    const auto words = [](const QString &name) {
        auto words = name.toLower().remove(u',').simplified().split(u' ');
        words.sort();
        return words;
    };
    return words(a) == words(b);
}

std::pair<const RecordField *, const void *> find(const FMasterDto &guest, QByteArrayView name)
{
    static constexpr QByteArrayView stay("masterBase.");
    if (name.startsWith(stay))
        return {RecordType::of<MasterBase>().field(name.sliced(stay.size())), &guest.masterBase};
    return {RecordType::of<MasterGuest>().field(name), &guest.masterGuest};
}

} // namespace

QVariant MasterUtil::guestField(const FMasterDto &guest, QByteArrayView name)
{
    const auto [field, record] = find(guest, name);
    return field->value(record);
}

void MasterUtil::setGuestField(FMasterDto &guest, QByteArrayView name, const QVariant &value)
{
    const auto [field, record] = find(guest, name);
    field->setValue(const_cast<void *>(record), value);
}

// A document that was read, or a row that was chosen, is no slip of the hand.
static bool isAnother(const FMasterDto &guest, const FMasterDto &former, bool isChosen)
{
    const auto &now = guest.masterGuest, &before = former.masterGuest;
    const bool isOtherNumber = !before.idNo.isEmpty() && now.idNo != before.idNo;
    if (isChosen && isOtherNumber)
        return true;
    if (now.name.isEmpty() || before.name.isEmpty() || isSameName(now.name, before.name))
        return false;
    return former.masterBase.sta == StaySta::RESERVED || isOtherNumber;
}

// Those that are still as they were; tells whether there were any.
static bool forget(FMasterDto &guest, const FMasterDto &former, std::span<const char *const> fields)
{
    const FMasterDto nobody;
    bool isForgotten = false;
    for (const auto *name : fields) {
        const auto value = MasterUtil::guestField(guest, name);
        if (isEmpty(value) || value != MasterUtil::guestField(former, name))
            continue;
        MasterUtil::setGuestField(guest, name, MasterUtil::guestField(nobody, name));
        isForgotten = true;
    }
    return isForgotten;
}

bool MasterUtil::forgetFormer(FMasterDto &guest, const FMasterDto &former, bool isChosen)
{
    if (!isAnother(guest, former, isChosen))
        return false;
    bool isForgotten = forget(guest, former, personal);
    isForgotten |= forget(guest, former, ofDocument);
    auto &base = guest.masterBase;
    if (base.isSend == u'T') // the police's machine knows the former one
        base.isSend = 'F';
    const bool isBooking = base.sta == StaySta::RESERVED && (!(base.rsvId > 0) || base.rsvId == base.id);
    if (!isBooking)
        isForgotten |= forget(guest, former, contacts);
    return isForgotten;
}

void MasterUtil::giveBack(FMasterDto &guest, const FMasterDto &former)
{
    const bool isCorrected = guest.masterGuest.name != former.masterGuest.name;
    for (const auto fields : {std::span<const char *const>(personal), {ofDocument}, {contacts}})
        for (const auto *name : fields)
            if (isEmpty(guestField(guest, name)) && !(isCorrected && qstrcmp(name, "name2") == 0))
                setGuestField(guest, name, guestField(former, name));
}

bool MasterUtil::isKnown(const MasterGuest &guest) { return !guest.idNo.isEmpty() || guest.profileId.orZero() > 0; }

bool MasterUtil::isRenamed(const MasterGuest &guest, const MasterGuest &former)
{
    for (const auto *each : {&guest, &former})
        if (each->name.isEmpty() || each->name == StaticConst::NoName)
            return false;
    if (isSameName(guest.name, former.name) || isSameName(guest.name, former.name2))
        return false;
    return (!former.idNo.isEmpty() && guest.idNo == former.idNo) ||
           (former.profileId.orZero() > 0 && guest.profileId == former.profileId);
}

bool MasterUtil::isSlip(const QString &name, const QString &other)
{
    auto a = name.simplified().toLower().toUcs4(), b = other.simplified().toLower().toUcs4();
    for (int side = 0; side < 2; ++side) { // what both end with goes, then what both begin with
        while (!a.isEmpty() && !b.isEmpty() && a.last() == b.last()) {
            a.removeLast();
            b.removeLast();
        }
        std::ranges::reverse(a);
        std::ranges::reverse(b);
    }
    return std::max(a.size(), b.size()) == 1 || (a.size() == 2 && std::ranges::is_permutation(a, b));
}

bool MasterUtil::forgetNamed(FMasterDto &guest, const FMasterDto &former)
{
    const auto before = guest.masterGuest;
    if (!forgetFormer(guest, former))
        return false;
    auto &now = guest.masterGuest;
    if (isKnown(former.masterGuest)) {
        now.sex = option("walkin", "default_sex");
        now.nation = "CN";
    } else {
        for (const auto field : {&MasterGuest::sex, &MasterGuest::nation, &MasterGuest::race})
            now.*field = before.*field;
    }
    return true;
}

bool MasterUtil::isSameGuest(const MasterGuest &guest, const MasterGuest &other)
{
    if (guest.birth.isValid() && other.birth.isValid() && guest.birth.date() != other.birth.date())
        return false;
    const auto is = [](const QString &name, const QString &known) {
        return !name.isEmpty() && isSameName(name, known);
    };
    return is(guest.name, other.name) || is(guest.name, other.name2) || is(guest.name2, other.name);
}

bool MasterUtil::isSameGuest(const MasterGuest &guest, const ScannedGuest &document)
{
    return isSameGuest(guest, guestOf(GuestSource::Chosen, asRow(document)));
}

void MasterUtil::renewDocument(FMasterDto &guest, const FMasterDto &former)
{
    const auto &before = former.masterGuest.idNo;
    if (!before.isEmpty() && guest.masterGuest.idNo != before)
        forget(guest, former, ofDocument);
}

QVariantMap MasterUtil::asRow(const ScannedGuest &document)
{
    return {{"id", 0.},
            {"name", document.name},
            {"sex", document.sex},
            {"idType", document.idType},
            {"idNo", document.idNo},
            {"address", document.address},
            {"country", document.country},
            {"race", document.race},
            {"division", document.division},
            {"birth", document.birth.isValid() ? document.birth.startOfDay() : QDateTime()}};
}

void MasterUtil::takeKnown(FMasterDto &guest, const FMasterDto &whenAsked, GuestSource source, const QVariant &known,
                           bool hasDocument)
{
    const auto nameBefore = guest.masterGuest.name, latinBefore = guest.masterGuest.name2;
    // A number that was typed may show that somebody of the same name had been chosen.
    const auto profile = value(known, "guestBase.id").toDouble();
    const bool isAnother = source == GuestSource::Profile && !hasDocument && guest.isNew() && profile > 0 &&
                           guest.masterGuest.profileId.orZero() > 0 && guest.masterGuest.profileId != profile;
    if (isAnother)
        guest.masterGuest.profileId = 0;
    // The number beside a holder's name is of a newer document than the one that the card was made with.
    const bool isOfCard = source == GuestSource::Member || source == GuestSource::Card;
    const bool hasNumber =
        isOfCard && !guest.masterGuest.idNo.isEmpty() && isSameGuest(guest.masterGuest, guestOf(source, known));
    for (const auto &[name, sources, onDocument] : fields) {
        const auto *field = sources[size_t(source)];
        const bool isKept = onDocument && (hasDocument || (hasNumber && QByteArrayView(name).startsWith("id")));
        if (!field || isKept || guestField(guest, name) != guestField(whenAsked, name))
            continue;
        // A chosen row is another person, of whom only the birth may be typed; the others add what they know.
        const bool replaces = isAnother || (source == GuestSource::Chosen && qstrcmp(name, "birth") != 0);
        if (const auto fresh = knownValue(known, field); replaces || !isEmpty(fresh))
            setGuestField(guest, name, fresh);
    }
    // The Latin name belongs to the other one.
    if (guest.masterGuest.name != nameBefore && guest.masterGuest.name2 == latinBefore)
        guest.masterGuest.name2 = "";
    if (const auto born = birthOf(guest.masterGuest); !guest.masterGuest.birth.isValid() && born.isValid())
        guest.masterGuest.birth = born.startOfDay();
}

MasterGuest MasterUtil::guestOf(GuestSource source, const QVariant &known)
{
    FMasterDto guest;
    takeKnown(guest, guest, source, known, false);
    return guest.masterGuest;
}

QList<ScannedGuest> MasterUtil::newcomersFirst(QList<ScannedGuest> scanned, const FMasterDto &stay,
                                               const QStringList &earlier)
{
    QStringList here{stay.masterGuest.name};
    for (const auto &other : stay.masterLiveList + stay.masterLinkList)
        here << other.masterGuest.name;
    for (const auto &names : {here, earlier})
        std::stable_partition(scanned.begin(), scanned.end(),
                              [&](const ScannedGuest &guest) { return !names.contains(guest.name); });
    return scanned;
}

bool MasterUtil::isBlackListed(const QVariant &profile)
{
    return !value(profile, "guestBlack.blackType").toString().isEmpty() || value(profile, "guestType.sysCat") == "B";
}
