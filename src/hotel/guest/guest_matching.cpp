#include "hotel/guest/guest_matching.h"

#include "hotel/guest/guest_identity.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/constants.h"

#include <QRegularExpression>

namespace {

constexpr struct
{
    const char *field;
    std::array<const char *, 5> fieldNameInEachSource; // field names in the source's data, by GuestDataSource
    bool isKeptAfterScan = false; // data that is found later doesn't replace that of a scanned document
} sourceFields[] = {
    // Profile, IdNumber, Member, Card, ScannedOrSelectedRow
    {"name", {"guestBase.name", nullptr, "name", "memberInfoDto.memberBase.name", "name"}, true},
    {"name2", {"guestBase.name2", nullptr, nullptr, "memberInfoDto.memberBase.name2", "name2"}, true},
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
    {"interest", {"guestPrefer.preferFront"}}, // a free text; guestPrefer.interest contains codes
    {"photoPic", {"guestBase.picPhoto"}, true},
    {"profileId", {"guestBase.id", nullptr, nullptr, nullptr, "id"}},
    {"masterBase.amenities", {"guestPrefer.amenity"}},
    {"masterBase.memberNo", {nullptr, nullptr, "cardNo", "cardInfoDto.cardBase.cardNo"}},
    {"masterBase.innerCardId", {nullptr, nullptr, "innerCardNo", "cardInfoDto.cardBase.innerCardNo"}},
};

// Returns the street of the default address, or else of the first.
QVariant streetOfDefaultOrFirstAddress(const QVariantList &addresses)
{
    for (const auto &address : addresses)
        if (value(address, "isDefault") == "T")
            return value(address, "street");
    return value(addresses.value(0), "street");
}

QVariant sourceValue(const QVariant &sourceData, const QByteArray &name)
{
    if (name == "address") // some sources have a list of addresses instead
        for (const auto *list : {"guestLinkAddrs", "memberInfoDto.memberLinkAddrs"})
            if (const auto addresses = value(sourceData, list); addresses.isValid())
                return streetOfDefaultOrFirstAddress(addresses.value<QVariantList>());
    const auto found = value(sourceData, name);
    // Old records have the Chinese word instead of the code.
    if (name.endsWith("sex") && found == "男")
        return StaticConst::SEX_MALE;
    if (name.endsWith("sex") && found == "女")
        return StaticConst::SEX_FEMALE;
    const bool isBirthdayAsText = name.endsWith("birth") && found.typeId() == QMetaType::QString;
    if (!isBirthdayAsText)
        return found;
    const auto day = QDate::fromString(found.toString(), "yyyyMMdd");
    return day.isValid() ? QVariant(day.startOfDay()) : QVariant();
}

const QByteArray stayFieldPrefix("masterBase.");

// Returns the field, and the part of `guest` that contains it.
std::pair<const RecordField *, const void *> findGuestFieldByName(const FMasterDto &guest, QByteArrayView name)
{
    if (name.startsWith(stayFieldPrefix))
        return {RecordType::of<MasterBase>().field(name.sliced(stayFieldPrefix.size())), &guest.masterBase};
    return {RecordType::of<MasterGuest>().field(name), &guest.masterGuest};
}

// Returns the name in lower case, without accents and punctuation, because passports have NUNEZ OHARA JOSE for José
// Núñez-O'Hara.
QString normalizedName(const QString &name)
{
    // The ignored characters include blanks between Chinese characters.
    static const QRegularExpression accents("(?<=\\p{Latin})\\p{M}+"), separators("[-/]"),
        ignoredCharacters("[,'’‘`]|(?<=\\p{Han})\\p{Z}+(?=\\p{Han})");
    auto plain = name.toLower().normalized(QString::NormalizationForm_D).remove(accents).remove(ignoredCharacters);
    plain.replace(separators, " ");
    for (const auto &[letter, replacement] :
         {std::pair(u'đ', "d"), {u'ł', "l"}, {u'ø', "o"}, {u'ß', "ss"}, {u'æ', "ae"}, {u'ı', "i"}})
        plain.replace(letter, QLatin1String(replacement));
    return plain.normalized(QString::NormalizationForm_C).simplified();
}

// Returns the words of the name in alphabetical order, so that "SMITH, JOHN" and "John Smith" are equal.
QString sortedNameWords(const QString &name)
{
    auto words = normalizedName(name).split(u' ');
    words.sort();
    return words.join(u' ');
}

// Replaces umlauts as in the machine-readable line of a passport, which has MUELLER for Müller.
QString transcribeUmlauts(QString name)
{
    for (const auto &[letter, replacement] :
         {std::pair(u'ä', "ae"), {u'ö', "oe"}, {u'ü', "ue"}, {u'å', "aa"}, {u'ø', "oe"}})
        name.replace(letter, QLatin1String(replacement), Qt::CaseInsensitive);
    return name;
}

// Whether the name contains all words or initials of `part`. "Smith J" and "J. Smith" are parts of "John Smith".
bool containsNameWords(const QString &name, const QString &part)
{
    auto words = sortedNameWords(name).split(u' '), parts = sortedNameWords(part).split(u' ');
    const bool isSingleWord = parts.size() == 1;
    // "J" alone isn't an initial, because it would match too many names.
    const auto isInitial = [isSingleWord](const QString &word) {
        return !isSingleWord && (word.size() == 1 || (word.size() == 2 && word[1] == u'.'));
    };
    // Matches whole words first. Otherwise the initial in "J John" could be matched with the word "John".
    std::stable_partition(parts.begin(), parts.end(), std::not_fn(isInitial));
    return std::ranges::all_of(parts, [&](const QString &partWord) {
        const auto matchingWord = std::ranges::find_if(words, [&](const QString &word) {
            return isInitial(partWord) ? word.startsWith(partWord[0]) : word == partWord;
        });
        const bool isFound = matchingWord != words.end();
        if (isFound)
            words.erase(matchingWord);
        return isFound;
    });
}

// Whether `part` may be the family name in a name without spaces: 王 in 王晓明, or 欧阳 in 欧阳娜娜. 郭明 is a whole
// name, and another person than 郭明辉.
bool isFamilyNameOf(const QString &part, const QString &whole)
{
    const bool isTooShortForWholeName = part.size() <= 1;
    const bool hasGivenNameOfTwoCharacters = whole.size() >= part.size() + 2; // true after 欧阳, false after 郭明
    return whole.startsWith(part) && (isTooShortForWholeName || hasGivenNameOfTwoCharacters);
}

} // namespace

QVariant GuestMatching::guestFieldValue(const FMasterDto &guest, QByteArrayView name)
{
    const auto [field, record] = findGuestFieldByName(guest, name);
    return field->value(record);
}

void GuestMatching::setGuestFieldValue(FMasterDto &guest, QByteArrayView name, const QVariant &value)
{
    const auto [field, record] = findGuestFieldByName(guest, name);
    field->setValue(const_cast<void *>(record), value); // `record` is a part of `guest`, which isn't const
}

const QByteArrayList &GuestMatching::guestFieldNames()
{
    static const auto fields = [] {
        QByteArrayList names;
        for (const auto &field : RecordType::of<MasterGuest>().ownFields())
            names << field.name;
        // MasterBase lists those of its fields that belong to the guest, not to the room.
        for (const auto &field : RecordType::of<MasterBase>().fieldsInQtClassInfo("guest"))
            names << stayFieldPrefix + field.name;
        return names;
    }();
    return fields;
}

const char *GuestMatching::fieldCaptionKey(QByteArrayView name)
{
    const auto &meta = name.startsWith(stayFieldPrefix) ? MasterBase::staticMetaObject : MasterGuest::staticMetaObject;
    const auto nameWithoutPrefix = name.sliced(name.lastIndexOf('.') + 1).toByteArray();
    // Each field that forms show has a Q_CLASSINFO with its name and text key.
    return meta.classInfo(meta.indexOfClassInfo(nameWithoutPrefix)).value();
}

QStringList GuestMatching::normalizedSpellings(const QString &name)
{
    const auto normalized = normalizedName(name);
    const auto joinWords = [](QString names) { return names.remove(u' '); };
    const auto firstWord = normalized.section(u' ', 0, 0), wordsAfterFirst = normalized.section(u' ', 1);
    const auto lastWord = normalized.section(u' ', -1), wordsBeforeLast = normalized.section(u' ', 0, -2);
    // The family name is the first or the last word. The other words are joined, because some people write their given
    // name as one word. "Qiu-Yue Wang" becomes "qiu yuewang" and "wang qiuyue", and "Wang Qiuyue" also has the second.
    const QString ifFirstWordIsFamilyName = firstWord + u' ' + joinWords(wordsAfterFirst);
    const QString ifLastWordIsFamilyName = lastWord + u' ' + joinWords(wordsBeforeLast);
    return {ifFirstWordIsFamilyName, ifLastWordIsFamilyName};
}

bool GuestMatching::isSameName(const QString &a, const QString &b)
{
    return isSameNameWithGivenNamesInOrder(a, b) || sortedNameWords(a) == sortedNameWords(b) ||
           sortedNameWords(transcribeUmlauts(a)) == sortedNameWords(transcribeUmlauts(b));
}

bool GuestMatching::isSameNameWithGivenNamesInOrder(const QString &a, const QString &b)
{
    const auto hasSameSpelling = [](const QString &name, const QString &other) {
        const auto spellings = normalizedSpellings(other);
        return std::ranges::any_of(normalizedSpellings(name),
                                   [&](const QString &spelling) { return spellings.contains(spelling); });
    };
    return hasSameSpelling(a, b) || hasSameSpelling(transcribeUmlauts(a), transcribeUmlauts(b));
}

bool GuestMatching::isPartialNameOf(const QString &name, const QString &whole)
{
    static const QRegularExpression title("\\b(mr|mrs|ms|miss|dr)\\b\\.?|(先生|女士|小姐|太太|总)$",
                                          QRegularExpression::CaseInsensitiveOption);
    const auto part = QString(name).remove(title).simplified();
    // A part in Latin letters must match whole words: Mr Li isn't Linda.
    const bool isLatin = !part.isEmpty() && part.back().script() == QChar::Script_Latin;
    if (!isLatin && isFamilyNameOf(part, whole))
        return true;
    return isSameName(part, whole) || containsNameWords(whole, part) ||
           containsNameWords(transcribeUmlauts(whole), transcribeUmlauts(part));
}

bool GuestMatching::isPartialNameOf(const MasterGuest &booked, const MasterGuest &guest)
{
    static const QRegularExpression maleTitle("\\bmr\\b|先生$", QRegularExpression::CaseInsensitiveOption),
        femaleTitle("\\b(mrs|ms|miss)\\b|(女士|小姐|太太)$", QRegularExpression::CaseInsensitiveOption);
    QString sex;
    const bool hasChineseIdNo = MasterUtil::birthDateFromIdNo(guest).isValid();
    if (hasChineseIdNo) {
        const auto digitForSex = guest.idNo[16];                  // odd for men
        const bool isSexReadable = digitForSex.digitValue() >= 0; // false for "99010119880312****"
        if (isSexReadable)
            sex = MasterUtil::sexFromIdNo(guest.idNo);
    } else if (guest.birth.isValid()) { // without a birthday, the sex may be the form's default
        sex = guest.sex;
    }
    const bool hasTitleOfOtherSex = (sex == StaticConst::SEX_MALE && booked.name.contains(femaleTitle)) ||
                                    (sex == StaticConst::SEX_FEMALE && booked.name.contains(maleTitle));
    if (booked.name.isEmpty() || hasTitleOfOtherSex)
        return false;
    return isPartialNameOf(booked.name, guest.name) || isPartialNameOf(booked.name, guest.name2);
}

bool GuestMatching::isPartialNameOf(const MasterGuest &booked, const ScannedGuest &document)
{
    return isPartialNameOf(booked, guestFromSource(GuestDataSource::ScannedOrSelectedRow, scannedGuestToRow(document)));
}

bool GuestMatching::hasIdNoOrProfile(const MasterGuest &guest)
{
    return !guest.idNo.isEmpty() || guest.profileId.orZero() > 0;
}

bool GuestMatching::differsByOneTypo(const QString &name, const QString &other)
{
    auto a = name.simplified().toLower().toUcs4(), b = other.simplified().toLower().toUcs4();
    const auto removeCommonEnd = [&] {
        while (!a.isEmpty() && !b.isEmpty() && a.last() == b.last()) {
            a.removeLast();
            b.removeLast();
        }
    };
    removeCommonEnd();
    std::ranges::reverse(a);
    std::ranges::reverse(b);
    removeCommonEnd(); // the common beginning
    const bool isOneCharacterDifferent = std::max(a.size(), b.size()) == 1;
    const bool areTwoCharactersSwapped = a.size() == 2 && std::ranges::is_permutation(a, b);
    if (isOneCharacterDifferent || areTwoCharactersSwapped)
        return true;
    // The words may have another order: "SMITH JOHM" is John Smith. So compares them once more in alphabetical order.
    const auto words = sortedNameWords(name), otherWords = sortedNameWords(other);
    const bool areAlreadySorted = words == name && otherWords == other; // always true in the second comparison
    return !areAlreadySorted && differsByOneTypo(words, otherWords);
}

bool GuestMatching::hasLatinLetters(const QString &name)
{
    return std::ranges::any_of(name, [](QChar character) { return character.script() == QChar::Script_Latin; });
}

bool GuestMatching::isSameName(const MasterGuest &guest, const MasterGuest &other)
{
    const auto isSameNonEmptyName = [](const QString &name, const QString &known) {
        return !name.isEmpty() && isSameName(name, known);
    };
    // The two Latin names (`name2`) aren't compared, because 周敏 and 周民 are both Zhou Min.
    return isSameNonEmptyName(guest.name, other.name) || isSameNonEmptyName(guest.name, other.name2) ||
           isSameNonEmptyName(guest.name2, other.name);
}

bool GuestMatching::isSameGuest(const MasterGuest &guest, const MasterGuest &other)
{
    const bool haveBirthdays = guest.birth.isValid() && other.birth.isValid();
    return isSameName(guest, other) && (!haveBirthdays || guest.birth.date() == other.birth.date());
}

bool GuestMatching::isSameGuest(const MasterGuest &guest, const ScannedGuest &document)
{
    return isSameGuest(guest, guestFromSource(GuestDataSource::ScannedOrSelectedRow, scannedGuestToRow(document)));
}

QVariantMap GuestMatching::scannedGuestToRow(const ScannedGuest &document)
{
    constexpr double withoutProfile = 0;
    return {{"id", withoutProfile},
            {"name", document.name},
            {"name2", document.name2},
            {"sex", document.sex},
            {"idType", document.idType},
            {"idNo", document.idNo},
            {"address", document.address},
            {"country", document.country},
            {"race", document.race},
            {"division", document.division},
            {"birth", document.birth.isValid() ? document.birth.startOfDay() : QDateTime()}};
}

QMap<QByteArray, QVariant> GuestMatching::factsFromSource(GuestDataSource source, const QVariant &sourceData)
{
    QMap<QByteArray, QVariant> facts;
    for (const auto &each : sourceFields)
        if (const auto *field = each.fieldNameInEachSource[size_t(source)])
            facts[each.field] = sourceValue(sourceData, field);
    return facts;
}

bool GuestMatching::isKeptAfterScan(const QByteArray &field)
{
    const auto *found = std::ranges::find_if(sourceFields, [&](const auto &each) { return field == each.field; });
    return found != std::end(sourceFields) && found->isKeptAfterScan;
}

QList<ScannedGuest> GuestMatching::sortNewGuestsFirst(QList<ScannedGuest> scanned, const FMasterDto &stay,
                                                      const QStringList &earlierNames)
{
    const auto moveToEnd = [&scanned](const QStringList &names) {
        std::stable_partition(scanned.begin(), scanned.end(),
                              [&](const ScannedGuest &guest) { return !names.contains(guest.name); });
    };
    QStringList namesInStay{stay.masterGuest.name};
    for (const auto &other : stay.masterLiveList + stay.masterLinkList)
        namesInStay << other.masterGuest.name;
    moveToEnd(namesInStay);
    moveToEnd(earlierNames); // these come after the guests in the stay
    return scanned;
}

bool GuestMatching::isBlackListed(const QVariant &profile)
{
    // An entry is ended by clearing its `blackType`. Its field `isHalt` has no effect.
    return !value(profile, "guestBlack.blackType").toString().isEmpty() ||
           value(profile, "guestType.sysCat") == GuestCategory::BLACKLISTED;
}
