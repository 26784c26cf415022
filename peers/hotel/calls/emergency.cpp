/*
 * Writes three lists from the hotel's database as CSV texts, packs them into a ZIP archive in
 * memory and returns it encrypted with AES-256-CBC. createEmergencyArchive() runs the SQL of each
 * entry in emergencyListDefinitions and hands the texts to createZipArchive(), which lays out the
 * ZIP records with littleEndianBytes(). The finished archive is then filled up to whole cipher
 * blocks and encrypted with the key and vector from LoadConfig.
 */
#include "practice_hotel.h"

#include "base/program/config.h"

#include <QtEndian>
#include <openssl/evp.h>
#include <zlib.h>

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).

namespace {

// The files of the archive: the guests in house, the rooms that are free for a week, and the expected guests.
const struct
{
    // The SQL joins the cells itself and must return them in a column called `line`, in the same
    // order as the titles.
    const char *name, *columnTitles, *linesSql;
} emergencyListDefinitions[] = {
    {"ol_sql_a.sql.csv", "房号 Room,客人 Guest,到店 Arrival,离店 Departure,余额 Balance,电话 Phone",
     "select rmno || ',' || name || ',' || substr(arr, 1, 16) || ',' || substr(dep, 1, 16) || ',' || "
     "    printf('%.2f', charge - pay) || ',' || coalesce(mobile, '') as line "
     "from front_desk "
     "where sta = IN_HOUSE "
     "order by rmno"},
    {"ol_sql_b.sql.csv", "房号 Room,房类 Type",
     "select code || ',' || type_descript as line from room_now "
     "where occ_sta = VACANT and room_sta not in (OUT_OF_ORDER, OUT_OF_SERVICE) and "
     "    not exists (select 1 from master_base arrival "
     "                where arrival.rmno = room_now.code and arrival.sta = RESERVED and "
     "                    date(arrival.arr) < date('now', 'localtime', '+7 days')) "
     "order by code"},
    {"ol_sql_c.sql.csv", "预订号 Reservation,客人 Guest,到店 Arrival,离店 Departure,房号 Room",
     "select rsv_no || ',' || name || ',' || substr(arr, 1, 16) || ',' || substr(dep, 1, 16) || ',' || "
     "    coalesce(rmno, '') as line "
     "from front_desk "
     // Without `rmnum > 0`, a group whose rooms all have rows of their own would be listed, too.
     "where sta = RESERVED and rmnum > 0 and date(arr) <= date('now', 'localtime', '+1 day') "
     "order by arr"},
};

// Each number takes up as many bytes as its type, so the callers must pass the exact widths of the
// ZIP fields. For example, quint16 20 becomes 14 00, but a plain int would become four bytes and
// shift all later fields.
template <class... Number>
QByteArray littleEndianBytes(Number... number)
{
    QByteArray bytes;
    const auto addBytesOf = [&](auto value) {
        value = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char *>(&value), sizeof value);
    };
    (addBytesOf(number), ...);
    return bytes;
}

QByteArray createZipArchive(const QList<std::pair<QByteArray, QByteArray>> &files)
{
    QByteArray content, index;
    constexpr quint32 fileSignature = 0x04034B50, indexSignature = 0x02014B50, endSignature = 0x06054B50;
    constexpr quint16 version = 20, utf8 = 0x0800, uncompressed = 0;
    constexpr quint16 noExtraField = 0, noComment = 0, firstDisk = 0, noInternalAttributes = 0;
    constexpr quint32 noExternalAttributes = 0;
    // The upper 16 bits are the date: 0x21 is day 1 plus month 1 shifted left by 5, and the year
    // counts from 1980.
    constexpr quint32 timestamp = 0x21 << 16; // 1 January 1980
    for (const auto &[name, body] : files) {
        const auto size = quint32(body.size());
        const auto checksum = quint32(crc32(0, reinterpret_cast<const Bytef *>(body.constData()), size));
        // Both records of a file share these fields. The size appears twice because the stored and
        // the original size are equal without compression.
        const auto entryHeader =
            littleEndianBytes(version, utf8, uncompressed, timestamp, checksum, size, size, quint16(name.size()));
        // Must come before `content` grows, because its current size is the offset of this file's
        // record: 0 for the first file, then 30 + 16 + the body's size after a first name of 16
        // bytes.
        index += littleEndianBytes(indexSignature, version) + entryHeader +
                 littleEndianBytes(noExtraField, noComment, firstDisk, noInternalAttributes, noExternalAttributes,
                                   quint32(content.size())) +
                 name;
        content += littleEndianBytes(fileSignature) + entryHeader + littleEndianBytes(noExtraField) + name + body;
    }
    const auto count = quint16(files.size());
    return content + index +
           littleEndianBytes(endSignature, firstDisk, firstDisk, count, count, quint32(index.size()),
                             quint32(content.size()), noComment);
}

} // namespace

// The result is only the ciphertext, so a reader needs the same key and vector from elsewhere.
QByteArray createEmergencyArchive(HotelDatabase &database)
{
    if (LoadConfig::emergencyGuestListDecryptionKey.isEmpty())
        LoadConfig::load();
    QList<std::pair<QByteArray, QByteArray>> files;
    for (const auto &list : emergencyListDefinitions) {
        auto text = QByteArray("\uFEFF") + list.columnTitles + "\r\n"; // spreadsheets need the byte order mark
        for (const auto &row : database.queryRows(list.linesSql))
            text += value(row, "line").toString().toUtf8() + "\r\n";
        files.append({list.name, text});
    }
    auto plain = createZipArchive(files);
    constexpr int blockSize = 16; // of AES
    // With 100 bytes, 12 are missing; with 96, the outer remainder turns 16 into 0, so that no
    // needless block is added. The zeros stay behind the archive's end after decryption.
    const auto unfilledBytesOfLastBlock = (blockSize - plain.size() % blockSize) % blockSize;
    plain.append(unfilledBytesOfLastBlock, '\0');

    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    const auto toUnsignedChars = [](const QByteArray &array) {
        return reinterpret_cast<const uchar *>(array.constData());
    };
    QByteArray encrypted(plain.size(), 0);
    int encryptedSize = 0; // isn't needed: without padding, it is the size of `plain`
    // OpenSSL gets no lengths here: it reads 32 bytes of the key and 16 of the vector.
    EVP_EncryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr,
                       toUnsignedChars(LoadConfig::emergencyGuestListDecryptionKey),
                       toUnsignedChars(LoadConfig::emergencyGuestListDecryptionVector));
    // Without padding, the update writes all blocks at once, so no final call has to follow.
    EVP_CIPHER_CTX_set_padding(context.get(), 0);
    EVP_EncryptUpdate(context.get(), reinterpret_cast<uchar *>(encrypted.data()), &encryptedSize,
                      toUnsignedChars(plain), int(plain.size()));
    return encrypted;
}
