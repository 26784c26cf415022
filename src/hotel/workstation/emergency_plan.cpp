#include "hotel/workstation/emergency_plan.h"

#include "base/program/config.h"
#include "base/program/log.h"
#include "base/text/language.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"

#include <QDir>
#include <QSaveFile>
#include <QUrl>
#include <openssl/evp.h>

namespace {

QString emergencyListsFolderName(bool training) { return training ? QStringLiteral("dbtr") : QStringLiteral("db"); }

const SimpleLogger &emergencyPlanLogger()
{
    static const SimpleLogger logger("util.EmergencyPlanUtil");
    return logger;
}

// Decrypts a file with AES-256 in CBC mode. The result can have additional bytes at the end, because the length of the
// padding is unknown.
QByteArray decryptArchive(const QByteArray &data)
{
    constexpr int keySize = 32, blockSize = 16;
    const auto &key = LoadConfig::emergencyGuestListDecryptionKey,
               &initialisationVector = LoadConfig::emergencyGuestListDecryptionVector;
    const bool areKeysValid = key.size() == keySize && initialisationVector.size() == blockSize;
    const bool hasCompleteBlocks = !data.isEmpty() && data.size() % blockSize == 0;
    if (!areKeysValid || !hasCompleteBlocks)
        return {};
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    const auto toUnsignedChars = [](const QByteArray &array) {
        return reinterpret_cast<const uchar *>(array.constData());
    };
    QByteArray decryptedData(data.size() + blockSize, 0);
    int size = 0;
    const bool isDecrypted = EVP_DecryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, toUnsignedChars(key),
                                                toUnsignedChars(initialisationVector)) &&
                             EVP_CIPHER_CTX_set_padding(context.get(), 0) &&
                             EVP_DecryptUpdate(context.get(), reinterpret_cast<uchar *>(decryptedData.data()), &size,
                                               toUnsignedChars(data), int(data.size()));
    return isDecrypted ? decryptedData.first(size) : QByteArray();
}

} // namespace

EmergencyPlanUtil &EmergencyPlanUtil::getInstance()
{
    static EmergencyPlanUtil instance;
    return instance;
}

EmergencyPlanUtil::EmergencyPlanUtil()
    : periodicDownloadTask(1, [this] { download(); }) // start() sets the real interval
{}

// Returns the key of the setting with the minutes between two downloads.
QString EmergencyPlanUtil::getEmergency_treatment(const QString &hotelCode, bool training)
{
    const QString databaseSuffix = training ? "_dbtr" : "db"; // as already stored: only one with "_"
    return ("the_emergency_treatment_plan:" + hotelCode + databaseSuffix).toLower();
}

int EmergencyPlanUtil::downloadIntervalMinutes(const QString &hotelCode, bool training)
{
    const auto settingKey = getEmergency_treatment(hotelCode, training);
    const int minutes = EncryptedLocalStoreUtil::getItem(settingKey).toInt();
    const bool isValid = minutes >= 5 && minutes <= 30; // the values that the settings accept, except 0
    return isValid ? minutes : 0;                       // 0 switches the downloads off
}

void EmergencyPlanUtil::start()
{
    const int minutes = downloadIntervalMinutes(UserManager::getHotelCode(), LoadConfig::isTrain);
    const bool isSwitchedOff = minutes == 0;
    if (isSwitchedOff || UserManager::getHotelCode().isEmpty())
        return stop();
    periodicDownloadTask.setInterval(minutes * 60 + 1); // like all periodic requests, a second later than configured
    periodicDownloadTask.start();
}

void EmergencyPlanUtil::stop() { periodicDownloadTask.stop(); }

QString EmergencyPlanUtil::archivePath(const QString &hotelCode, bool training)
{
    const auto code = hotelCode.toLower();
    return QDir(storageFolder())
        .filePath(QStringList{"ol_data", code, emergencyListsFolderName(training), code + ".hz"}.join(u'/'));
}

// Decrypts the archive with the lists, and opens it.
ZipArchiveReader EmergencyPlanUtil::decryptoFile(const QString &path)
{
    QFile file(path);
    return ZipArchiveReader(file.open(QFile::ReadOnly) ? decryptArchive(file.readAll()) : QByteArray());
}

QString EmergencyPlanUtil::titleOfListFile(const QString &fileName)
{
    const auto lists = BasicLanguage::itemsOfListText("emergency_content_arr");
    const auto matchingList = std::ranges::find_if(
        lists, [&](const QVariant &list) { return fileName == value(list, "code").toString() + ".csv"; });
    if (matchingList != lists.end())
        return value(*matchingList, "label").toString();
    return fileName.section("ol_sql_", -1).section(".sql", 0, 0); // "rooms" for the file "ol_sql_rooms.sql.csv"
}

void EmergencyPlanUtil::download()
{
    if (isDownloading)
        return;
    isDownloading = true;
    emergencyPlanLogger().traceLog("emergency_treatment_plan begin");
    const auto hotel = UserManager::getHotelCode();
    const bool training = LoadConfig::isTrain;
    const QUrl url((StaticVar::serverUrl() + "ol_data/" + emergencyListsFolderName(training) + u'/' +
                    UserManager::getHotelGroupCode() + u'/' + hotel + ".hz")
                       .toLower());
    const auto storeArchive = [this, url, target = archivePath(hotel, training)](const Http::Response &response) {
        isDownloading = false;
        const bool isComplete = response && !ZipArchiveReader(decryptArchive(response.body)).names().isEmpty();
        if (!isComplete) { // the old lists are kept
            emergencyPlanLogger().traceLog("zipLoader IOErrorEvent;url:" + url.toString() + ' ' + response.error);
            return;
        }
        QDir().mkpath(QFileInfo(target).path());
        QSaveFile file(target);
        if (!file.open(QFile::WriteOnly) || file.write(response.body) != response.body.size() || !file.commit())
            emergencyPlanLogger().traceLog(target + ": " + file.errorString());
    };
    Http::get(url, {this, storeArchive}, {.timeout = std::chrono::minutes(2), .isInBackground = true});
}
