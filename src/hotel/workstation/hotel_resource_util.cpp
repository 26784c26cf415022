#include "hotel/workstation/hotel_resource_util.h"

#include "base/program/config.h"
#include "hotel/shared/shared_state.h"
#include "local/language_util.h"
#include "local/login_manager.h"
#include "remote/http.h"

#include <QLoggingCategory>
#include <QUrlQuery>
#include <QXmlStreamReader>

Q_LOGGING_CATEGORY(hotelTextsLogCategory, "com.ostrel.HotelResourceUtil", QtInfoMsg)

HotelResourceUtil &HotelResourceUtil::getInstance()
{
    static HotelResourceUtil util;
    return util;
}

std::optional<QMap<QString, HotelResourceUtil::KeyTextPairs>>
HotelResourceUtil::parseInterfaceTextsFromReply(const QByteArray &answer)
{
    static const QHash<QString, QString> namesOfOldFiles{{"Chinese.xml", "zh_CN.xml"}, {"English.xml", "en_US.xml"}};
    QMap<QString, KeyTextPairs> files;
    const auto plainAnswer = answer.trimmed();
    const bool hasNoUpdate = plainAnswer == "noupdate" || plainAnswer == "noversion";
    if (hasNoUpdate)
        return files;
    QXmlStreamReader xml(answer);
    xml.readNextStartElement();
    // Each element has the name of a locale file, and contains its texts: <zh_CN.xml><save>...</save></zh_CN.xml>.
    while (xml.readNextStartElement()) {
        const auto fileName = xml.name().toString();
        auto &texts = files[namesOfOldFiles.value(fileName, fileName)];
        while (xml.readNextStartElement()) {
            const auto key = xml.name().toString();
            texts.emplaceBack(key, xml.readElementText(QXmlStreamReader::IncludeChildElements));
        }
    }
    while (!xml.atEnd()) // errors after the last text also make the reply invalid
        xml.readNext();
    return xml.hasError() ? std::nullopt : std::optional(files);
}

// Returns the version of the texts in the current language, or an empty string if they have none.
static QString installedTextsVersion()
{
    QString version;
    if (const auto locale = LanguageUtil::getLocale(Language::locale()))
        for (const auto &text : LocaleFiles::texts(locale->path))
            if (text.key == "version")
                version = text.text;
    return version;
}

void HotelResourceUtil::check()
{
    available = false;
    const auto version = installedTextsVersion();
    if (version.isEmpty()) { // the server couldn't compare it with its own
        qCInfo(hotelTextsLogCategory) << "Checking Cancel : Version null";
        Q_EMIT updateCheckFinished();
        return;
    }
    const auto serverApplicationUrl = StaticVar::serverUrl() + LoadConfig::varoContext;
    QUrl address(serverApplicationUrl + "/update/getUpdateResources");
    QUrlQuery query;
    for (const auto &[name, value] :
         {std::pair("hotelCode", selectedHotelCode()), {"version", version}, {"localString", Language::locale()}})
        query.addQueryItem(name, QString::fromLatin1(QUrl::toPercentEncoding(value))); // QUrlQuery doesn't encode "+"
    address.setQuery(query);
    Http::get(address, {this, latestRequest([this](const Http::Response &answer) { handleCheckReply(answer); })});
}

void HotelResourceUtil::handleCheckReply(const Http::Response &answer)
{
    const auto newTexts = answer ? parseInterfaceTextsFromReply(answer.body) : std::nullopt;
    if (!newTexts) {
        qCInfo(hotelTextsLogCategory) << "Checking Fault";
        Q_EMIT updateCheckFailed();
        return;
    }
    downloadedTextsByLocaleFile = *newTexts;
    available = !downloadedTextsByLocaleFile.isEmpty();
    qCInfo(hotelTextsLogCategory) << (available ? "Found Update" : "No Update");
    Q_EMIT updateCheckFinished();
}

void HotelResourceUtil::update()
{
    bool hasSucceeded = true;
    for (const auto &locale : LanguageUtil::getLocales()) {
        const QString &localeFileName = locale.path;
        const auto texts = downloadedTextsByLocaleFile.value(localeFileName);
        if (!texts.isEmpty() && !LanguageUtil::saveLocales(locale.code, texts))
            hasSucceeded = false;
    }
    qCInfo(hotelTextsLogCategory) << (hasSucceeded ? "Update Result" : "Update Fault");
    if (hasSucceeded)
        Q_EMIT updateSucceeded();
    else
        Q_EMIT updateFailed();
}
