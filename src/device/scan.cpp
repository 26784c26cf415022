#include "device/scan.h"

#include "base/constants.h"
#include "base/text/language.h"
#include "local/codes/code_lists.h"

namespace MasterUtil {

namespace {

// Returns the text after a mark such as "TEXT:" in a successful reply.
std::optional<QString> textAfterMark(const DeviceReply &reply, const QString &mark)
{
    const auto message = reply.message();
    const auto start = message.indexOf(mark);
    if (!reply.isSuccess() || start < 0)
        return {};
    return message.mid(start + mark.size());
}

// Devices always send Chinese descriptions. An exact match takes precedence over a description that contains the text.
template <class T>
QString findCodeByDescription(const QList<T> &codes, const QString &text, const QString &fallback)
{
    if (text.isEmpty())
        return fallback;
    for (const T &code : codes)
        if (code.descript == text)
            return code.code;
    for (const T &code : codes)
        if (code.descript.contains(text))
            return code.code;
    return fallback;
}

QString findRaceCode(QString text)
{
    if (!text.isEmpty() && !text.endsWith(u'族'))
        text += u'族'; // as in the names of the code table
    return findCodeByDescription(LocalDBUtil::getCodeBaseByParentCode("race"), text, StaticConst::RACE_HAN);
}

// Accepts "1990-05-17 " and "1990年05月17日", which both have 11 characters. Otherwise uses the date in a Chinese ID
// number.
QString birthDigitsFromTextOrId(const QString &text, const QString &idNo)
{
    if (text.size() == 11) // year, month and day
        return text.mid(0, 4) + text.mid(5, 2) + text.mid(8, 2);
    return idNo.size() == 18 ? idNo.mid(6, 8) : QString();
}

// `text` has the name, sex, ethnic group, date of birth, address and ID number, two unused fields, and then the country
// and the kind of document: "周敏,女,回,1990年05月17日,湖滨路12号,990101199005170220,,,中国,身份证".
ScannedGuest parseGuest(const QString &text)
{
    const auto fields = text.split(u',');
    const auto field = [&](int number) { return fields.value(number - 1).trimmed(); }; // the first one has number 1
    ScannedGuest guest;
    guest.name = field(1);
    const bool isMale = field(2) == u"男" || field(2) == StaticConst::SEX_MALE;
    guest.sex = isMale ? StaticConst::SEX_MALE : StaticConst::SEX_FEMALE;
    guest.race = findRaceCode(field(3));
    const auto birthText = fields.value(3); // not trimmed, because its length shows whether the date is complete
    guest.birth = QDate::fromString(birthDigitsFromTextOrId(birthText, field(6)), "yyyyMMdd");
    guest.address = field(5);
    guest.idNo = field(6);
    guest.division = guest.idNo.size() == 18 ? guest.idNo.first(6) : QString();
    guest.country = findCodeByDescription(LocalDBUtil::getCodeCountry(), field(9), "CN");
    constexpr auto identityCard = "01";
    guest.idType = findCodeByDescription(LocalDBUtil::getCodeBaseByParentCode("idcode"), field(10), identityCard);
    guest.rmno = field(20); // only sent by the police system, like the serial number
    guest.serialNo = field(23);
    guest.scanText = text;
    return guest;
}

} // namespace

QList<ScannedGuest> restrutScanData(const DeviceReply &reply)
{
    QList<ScannedGuest> guests;
    const auto text = textAfterMark(reply, "TEXT:");
    if (text && !text->contains(QLatin1String("IMAGE:"))) // scannedPhoto() reads replies with a photo
        for (const auto &record : text->split(u'|', Qt::SkipEmptyParts))
            guests += parseGuest(record);
    return guests;
}

QList<ScannedGuest> restrutScanDataByDVRN(const DeviceReply &reply, QStringList &skipped)
{
    QList<ScannedGuest> guests;
    for (auto &guest : restrutScanData(reply)) {
        const auto fields = guest.scanText.split(u',');
        const auto birth = fields.value(3), digits = birthDigitsFromTextOrId(birth, guest.idNo);
        const bool isIncomplete = digits.startsWith(u"0000") || digits.mid(4, 2) == u"00" || digits.mid(6) == u"00";
        if (isIncomplete) {
            const auto textWithDate = birth.size() == 11 ? birth : guest.idNo; // see birthDigitsFromTextOrId()
            skipped += Language::text("police_birth_wrong", guest.name, textWithDate);
            continue;
        }
        // Unlike in a reply of the scanner, a missing sex means male.
        const auto sex = fields.value(1).trimmed();
        const bool isFemale = sex == u"女" || sex == StaticConst::SEX_FEMALE;
        if (!isFemale)
            guest.sex = StaticConst::SEX_MALE;
        guests += guest;
    }
    return guests;
}

std::optional<QByteArray> scannedPhoto(const DeviceReply &reply)
{
    const auto photo = textAfterMark(reply, "IMAGE:");
    return photo ? std::optional(QByteArray::fromBase64(photo->toLatin1())) : std::nullopt;
}

} // namespace MasterUtil
