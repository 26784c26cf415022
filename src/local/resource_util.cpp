#include "local/resource_util.h"

#include "base/program/config.h"
#include "base/text/locale_files.h"
#include "base/text/xml_texts.h"
#include "local/login_manager.h"
#include "local/store/storage.h"
#include "remote/http.h"

#include <QDir>
#include <QLoggingCategory>
#include <QSaveFile>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

namespace {

Q_LOGGING_CATEGORY(log, "com.ostrel.ResourceUtil", QtInfoMsg)

constexpr QLatin1String folderName{"mivo"}; // here and on the server
constexpr QLatin1String listingName{"resource.xml"};

QString folder() { return storageFolder() + "/assets/" + folderName + '/'; }

std::optional<ResourceUtil::Listing> parse(const QByteArray &text)
{
    QXmlStreamReader xml(text);
    if (!xml.readNextStartElement())
        return {};
    ResourceUtil::Listing listing;
    const auto attributes = xml.attributes();
    listing.version = attributes.value("version").toString();
    listing.description = attributes.value("description").toString();
    listing.hotel = attributes.value("hotel").toString();
    listing.force = attributes.value("force") == QLatin1String("true");
    while (xml.readNextStartElement()) {
        if (xml.name() != QLatin1String("file")) {
            xml.skipCurrentElement();
            continue;
        }
        const auto texts = xmlTexts(xml);
        const ResourceUtil::Entry entry{texts["name"], texts["version"], texts["dirname"], texts["url"]};
        if (isPlainName(entry.name) && (entry.dirname.isEmpty() || isPlainName(entry.dirname)))
            listing.files << entry;
        else
            qCWarning(log).noquote() << "Not a file name:" << entry.dirname + '/' + entry.name;
    }
    while (!xml.atEnd())
        xml.readNext();
    return xml.hasError() ? std::nullopt : std::optional(listing);
}

QByteArray write(const ResourceUtil::Listing &listing)
{
    QByteArray text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement("resources");
    xml.writeAttribute("version", listing.version);
    xml.writeAttribute("description", listing.description);
    xml.writeAttribute("force", listing.force ? "true" : "false");
    xml.writeAttribute("hotel", listing.hotel);
    for (const auto &file : listing.files) {
        xml.writeStartElement("file");
        xml.writeTextElement("name", file.name);
        xml.writeTextElement("version", file.version);
        xml.writeTextElement("dirname", file.dirname);
        xml.writeTextElement("url", file.url);
        xml.writeEndElement();
    }
    xml.writeEndElement();
    return text;
}

// Whole or not at all.
bool save(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    return file.open(QFile::WriteOnly) && file.write(content) == content.size() && file.commit();
}

} // namespace

const ResourceUtil::Entry *ResourceUtil::Listing::find(const QString &name) const
{
    const auto found = std::find_if(files.begin(), files.end(), [&](const Entry &file) { return file.name == name; });
    return found == files.end() ? nullptr : &*found;
}

ResourceUtil &ResourceUtil::getInstance()
{
    static ResourceUtil util;
    return util;
}

ResourceUtil::ResourceUtil()
{
    QFile file(folder() + listingName);
    if (file.open(QFile::ReadOnly))
        local = parse(file.readAll());
}

QString ResourceUtil::ownFile(const QString &name) const
{
    if (!isPlainName(name))
        return {};
    const auto *entry = local ? local->find(name) : nullptr;
    return folder() + (entry && !entry->dirname.isEmpty() ? entry->dirname + '/' : QString()) + name;
}

// A workstation may serve several hotels, and each has its own picture.
bool ResourceUtil::isOfHotel() const { return local && (local->hotel.isEmpty() || local->hotel == currentHotelCode()); }

QString ResourceUtil::getFile(const QString &name) const
{
    for (const auto &path : {isOfHotel() ? ownFile(name) : QString(), ":/language/" + name})
        if (!name.isEmpty() && QFileInfo(path).isFile())
            return path;
    return {};
}

void ResourceUtil::check()
{
    available = force = false;
    if (remoteResourceXmlUrl.isEmpty()) {
        Q_EMIT checkFault();
        return;
    }
    qCInfo(log).noquote() << "Checking... URL:" << remoteResourceXmlUrl;
    Http::get(QUrl(remoteResourceXmlUrl), {this, latest([this](const Http::Answer &answer) {
                                               const auto listing = answer ? parse(answer.body) : std::nullopt;
                                               if (!listing) {
                                                   qCInfo(log) << "Checking Fault";
                                                   Q_EMIT checkFault();
                                                   return;
                                               }
                                               remote = *listing;
                                               remote.hotel = currentHotelCode();
                                               description = remote.description;
                                               available = !isOfHotel() || local->version != remote.version;
                                               force = !isOfHotel() || remote.force;
                                               qCInfo(log).noquote()
                                                   << "Checking Result. Remote Version:" << remote.version
                                                   << "Local Version:" << (local ? local->version : QString())
                                                   << "Force:" << force << "Need Update:" << available;
                                               Q_EMIT checkResult();
                                           })});
}

void ResourceUtil::update()
{
    if (available)
        fetch(0);
}

QString ResourceUtil::address(const Entry &entry) const
{
    auto address = absoluteAddress(entry.url, remoteResourceXmlUrl);
    if (!address.contains("hotelCode="))
        return address;
    // The server makes this one for each hotel.
    const QString from = '/' + folderName + '/';
    if (const auto place = address.indexOf(from); place >= 0)
        address.replace(place, from.size(), '/' + LoadConfig::varoContext + '/');
    return address + QString::fromLatin1(QUrl::toPercentEncoding(currentHotelCode()));
}

// One file after the other. One that can't be had keeps its old entry, and with it the old file.
void ResourceUtil::fetch(qsizetype index)
{
    const auto isNeeded = [this](const Entry &entry) {
        const auto *old = isOfHotel() ? local->find(entry.name) : nullptr;
        return !old || old->version != entry.version || entry.version == "auto";
    };
    while (index < remote.files.size() && !isNeeded(remote.files[index]))
        ++index;
    if (index == remote.files.size()) {
        finish();
        return;
    }
    const auto entry = remote.files[index];
    const auto url = address(entry);
    qCInfo(log).noquote() << "Updating" << url;
    Q_EMIT updateProgress(int((index + 1) * 100 / remote.files.size()), entry.name);
    Http::get(QUrl(url),
              {this,
               [this, index, entry](const Http::Answer &answer) {
                   const auto path = folder() + (entry.dirname.isEmpty() ? QString() : entry.dirname + '/');
                   const bool fine = answer && save(path + entry.name, answer.body);
                   qCInfo(log).noquote() << (fine ? "Updating Result" : "Updating Fault") << entry.name;
                   if (!fine) {
                       const auto *old = isOfHotel() ? local->find(entry.name) : nullptr;
                       if (!old)
                           QFile::remove(path + entry.name);
                       remote.files[index] = old ? *old : Entry{entry.name, {}, entry.dirname, entry.url};
                   }
                   fetch(index + 1);
               }},
              {.timeout = std::chrono::seconds(15)});
}

void ResourceUtil::finish()
{
    available = false;
    // Texts may hold the hotel's own by now.
    const auto holdsHotelTexts = [](const QString &name) {
        const auto locales = LocaleFiles::locales();
        return std::any_of(locales.begin(), locales.end(), [&](const Locale &locale) { return locale.path == name; });
    };
    for (const auto &old : local ? local->files : QList<Entry>())
        if (!remote.find(old.name) && !(isOfHotel() && holdsHotelTexts(old.name)))
            QFile::remove(ownFile(old.name));
    local = remote;
    if (!save(folder() + listingName, write(remote)))
        qCWarning(log) << "The list of files can't be written";
    qCInfo(log) << "Updating Result";
    Q_EMIT updateResult();
}
