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

constexpr QLatin1String downloadedResourcesFolderName{"mivo"}; // on the workstation and on the server
constexpr QLatin1String resourceListFileName{"resource.xml"};

QString downloadedResourcesFolder() { return storageFolder() + "/assets/" + downloadedResourcesFolderName + '/'; }

// Returns the folder for a downloaded file. This can be a subfolder of downloadedResourcesFolder().
QString folderForDownloadedFile(const ResourceUtil::ResourceFile &file)
{
    const QString subfolder = file.dirname.isEmpty() ? QString() : file.dirname + '/';
    return downloadedResourcesFolder() + subfolder;
}

std::optional<ResourceUtil::ResourceFileList> parseResourceFileList(const QByteArray &text)
{
    QXmlStreamReader xml(text);
    if (!xml.readNextStartElement())
        return {};
    ResourceUtil::ResourceFileList list;
    const auto attributes = xml.attributes();
    list.version = attributes.value("version").toString();
    list.description = attributes.value("description").toString();
    list.hotel = attributes.value("hotel").toString();
    list.force = attributes.value("force") == QLatin1String("true");
    while (xml.readNextStartElement()) {
        if (xml.name() != QLatin1String("file")) {
            xml.skipCurrentElement();
            continue;
        }
        const auto texts = readChildTexts(xml);
        const ResourceUtil::ResourceFile file{texts["name"], texts["version"], texts["dirname"], texts["url"]};
        // A name that contains a path could overwrite any file of the user.
        if (isPlainFileName(file.name) && (file.dirname.isEmpty() || isPlainFileName(file.dirname)))
            list.files << file;
        else
            qCWarning(log).noquote() << "Not a file name:" << file.dirname + '/' + file.name;
    }
    while (!xml.atEnd()) // finds errors in the rest of the file
        xml.readNext();
    return xml.hasError() ? std::nullopt : std::optional(list);
}

QByteArray resourceListToXml(const ResourceUtil::ResourceFileList &list)
{
    QByteArray text;
    QXmlStreamWriter xml(&text);
    xml.writeStartElement("resources");
    xml.writeAttribute("version", list.version);
    xml.writeAttribute("description", list.description);
    xml.writeAttribute("force", list.force ? "true" : "false");
    xml.writeAttribute("hotel", list.hotel);
    for (const auto &file : list.files) {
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

// Writes the complete file or leaves the old one unchanged.
bool save(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    return file.open(QFile::WriteOnly) && file.write(content) == content.size() && file.commit();
}

} // namespace

const ResourceUtil::ResourceFile *ResourceUtil::ResourceFileList::find(const QString &name) const
{
    const auto found =
        std::find_if(files.begin(), files.end(), [&](const ResourceFile &file) { return file.name == name; });
    return found == files.end() ? nullptr : &*found;
}

ResourceUtil &ResourceUtil::getInstance()
{
    static ResourceUtil util;
    return util;
}

ResourceUtil::ResourceUtil()
{
    QFile file(downloadedResourcesFolder() + resourceListFileName);
    if (file.open(QFile::ReadOnly))
        localList = parseResourceFileList(file.readAll());
}

// Also returns a path if the file wasn't downloaded. The callers check whether it exists.
QString ResourceUtil::downloadedFilePath(const QString &name) const
{
    if (!isPlainFileName(name))
        return {};
    const auto *file = localList ? localList->find(name) : nullptr;
    return (file ? folderForDownloadedFile(*file) : downloadedResourcesFolder()) + name;
}

// Whether the downloaded files belong to the current hotel. A workstation may serve several hotels, each with its own
// pictures.
bool ResourceUtil::areFilesForSelectedHotel() const
{
    return localList && (localList->hotel.isEmpty() || localList->hotel == selectedHotelCode());
}

// Returns nullptr if the file wasn't downloaded for the current hotel.
const ResourceUtil::ResourceFile *ResourceUtil::findLocalFile(const QString &name) const
{
    return areFilesForSelectedHotel() ? localList->find(name) : nullptr;
}

QString ResourceUtil::getFile(const QString &name) const
{
    if (name.isEmpty())
        return {};
    const QString downloadedFile = areFilesForSelectedHotel() ? downloadedFilePath(name) : QString();
    const QString builtInFile = ":/language/" + name; // only locale files are built in
    for (const auto &path : {downloadedFile, builtInFile})
        if (QFileInfo(path).isFile())
            return path;
    return {};
}

void ResourceUtil::check()
{
    available = force = false;
    if (remoteResourceXmlUrl.isEmpty()) {
        Q_EMIT updateCheckFailed();
        return;
    }
    qCInfo(log).noquote() << "Checking... URL:" << remoteResourceXmlUrl;
    Http::get(QUrl(remoteResourceXmlUrl),
              {this, ifLatestCheck([this](const Http::Response &response) {
                   handleRemoteList(response ? parseResourceFileList(response.body) : std::nullopt);
               })});
}

void ResourceUtil::handleRemoteList(const std::optional<ResourceFileList> &list)
{
    if (!list) {
        qCInfo(log) << "Checking Fault";
        Q_EMIT updateCheckFailed();
        return;
    }
    remoteList = *list;
    remoteList.hotel = selectedHotelCode();
    description = remoteList.description;
    // Either none were downloaded yet, or only those of another hotel.
    const bool areFilesMissing = !areFilesForSelectedHotel();
    available = areFilesMissing || localList->version != remoteList.version;
    force = areFilesMissing || remoteList.force;
    qCInfo(log).noquote() << "Checking Result. Remote Version:" << remoteList.version
                          << "Local Version:" << (localList ? localList->version : QString()) << "Force:" << force
                          << "Need Update:" << available;
    Q_EMIT updateCheckFinished();
}

void ResourceUtil::update()
{
    if (available) // always true for UpdateChain, which waits for the result
        downloadFilesStartingAt(0);
}

QString ResourceUtil::fileUrl(const ResourceFile &file) const
{
    auto address = resolveUrlRelativeToFile(file.url, remoteResourceXmlUrl);
    // The server generates some files for each hotel. Their listed address ends with "hotelCode=".
    const bool isGeneratedForEachHotel = address.contains("hotelCode=");
    if (!isGeneratedForEachHotel)
        return address;
    // The hotel's server program generates these files, so its folder takes the place of the common one.
    const QString commonFolder = '/' + downloadedResourcesFolderName + '/';
    const QString serverProgramFolder = '/' + LoadConfig::varoContext + '/';
    if (const auto position = address.indexOf(commonFolder); position >= 0)
        address.replace(position, commonFolder.size(), serverProgramFolder);
    const auto valueOfHotelCode = QString::fromLatin1(QUrl::toPercentEncoding(selectedHotelCode()));
    return address + valueOfHotelCode;
}

// Downloads one file after the other, from this index to the end of the list. If one fails, its old version remains.
void ResourceUtil::downloadFilesStartingAt(qsizetype index)
{
    while (index < remoteList.files.size() && !isDownloadNeeded(remoteList.files[index]))
        ++index;
    if (index == remoteList.files.size()) {
        finishUpdate();
        return;
    }
    const auto file = remoteList.files[index];
    const auto url = fileUrl(file);
    qCInfo(log).noquote() << "Updating" << url;
    Q_EMIT updateProgressChanged(int((index + 1) * 100 / remoteList.files.size()), file.name);
    const auto storeAndContinue = [this, index, file](const Http::Response &response) {
        storeDownloadedFile(index, file, response);
        downloadFilesStartingAt(index + 1);
    };
    Http::get(QUrl(url), {this, storeAndContinue}, {.timeout = std::chrono::seconds(15)});
}

bool ResourceUtil::isDownloadNeeded(const ResourceFile &file) const
{
    const auto *localFile = findLocalFile(file.name);
    const bool isAlwaysDownloaded = file.version == "auto";
    return !localFile || localFile->version != file.version || isAlwaysDownloaded;
}

void ResourceUtil::storeDownloadedFile(qsizetype index, const ResourceFile &file, const Http::Response &response)
{
    const auto folder = folderForDownloadedFile(file);
    const bool isSaved = response && save(folder + file.name, response.body);
    qCInfo(log).noquote() << (isSaved ? "Updating Result" : "Updating Fault") << file.name;
    if (isSaved)
        return;
    // finishUpdate() saves remoteList as the list of downloaded files. So it must contain the version that this
    // workstation really has.
    if (const auto *localFile = findLocalFile(file.name)) {
        remoteList.files[index] = *localFile;
    } else {
        QFile::remove(folder + file.name); // may be left from another hotel
        ResourceFile missingFile = file;
        missingFile.version.clear(); // so that it is downloaded with the next version of the list
        remoteList.files[index] = missingFile;
    }
}

void ResourceUtil::finishUpdate()
{
    available = false;
    // Files that the server no longer lists are deleted. Locale files are kept, because the hotel may have added its
    // own texts to them.
    const auto isLocaleFile = [](const QString &name) {
        const auto locales = LocaleFiles::locales();
        return std::any_of(locales.begin(), locales.end(), [&](const Locale &locale) { return locale.path == name; });
    };
    const auto previousFiles = localList ? localList->files : QList<ResourceFile>();
    for (const auto &localFile : previousFiles) {
        const bool mayContainTextsOfThisHotel = areFilesForSelectedHotel() && isLocaleFile(localFile.name);
        if (!remoteList.find(localFile.name) && !mayContainTextsOfThisHotel)
            QFile::remove(downloadedFilePath(localFile.name));
    }
    localList = remoteList;
    if (!save(downloadedResourcesFolder() + resourceListFileName, resourceListToXml(remoteList)))
        qCWarning(log) << "The list of files can't be written";
    qCInfo(log) << "Updating Result";
    Q_EMIT updateSucceeded(); // even if a download has failed, because the old version of that file can still be used
}
