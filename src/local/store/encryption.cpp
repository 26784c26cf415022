#include "local/store/encryption.h"

#include "local/store/storage.h"

#include <QDir>
#include <QFile>
#include <openssl/evp.h>
#include <openssl/rand.h>

namespace {

constexpr int keySize = 32, nonceSize = 12, tagSize = 16;

QByteArray randomBytes(int size)
{
    QByteArray bytes(size, 0);
    return RAND_bytes(reinterpret_cast<uchar *>(bytes.data()), size) == 1 ? bytes : QByteArray();
}

QByteArray readOrCreateKey()
{
    const auto path = QDir(storageFolder()).filePath("sealed.key");
    QFile file(path);
    if (file.open(QFile::ReadOnly)) {
        if (const auto key = file.read(keySize); key.size() == keySize)
            return key;
        QFile::remove(path + ".damaged");
        // Continues with a new key. The user is informed when old data can't be decrypted.
        file.rename(path + ".damaged");
        file.setFileName(path); // rename() has changed it
    }
    const auto key = randomBytes(keySize); // if it is empty, encryptOrDecrypt() fails
    QDir().mkpath(storageFolder());
    if (!file.open(QFile::WriteOnly | QFile::NewOnly, QFile::ReadOwner | QFile::WriteOwner))
        return {}; // the folder can't be written, or another instance has just created the key: the next call reads it
    if (file.write(key) == key.size() && file.flush())
        return key;
    QFile::remove(path); // the disk is full; deletes the incomplete key, so that a new one can be created later
    return {};
}

enum Direction { Decrypt = 0, Encrypt = 1 }; // as EVP_CipherInit_ex() expects it

// AES-256-GCM, which also detects modified data. Encrypt sets the tag, and Decrypt checks it. Returns an empty array if
// that fails.
QByteArray encryptOrDecrypt(Direction direction, const QByteArray &nonce, const QByteArray &input, QByteArray &tag)
{
    const auto key = readOrCreateKey();
    if (key.size() != keySize || nonce.size() != nonceSize)
        return {};
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                  EVP_CIPHER_CTX_free);
    const auto bytes = [](const QByteArray &from) { return reinterpret_cast<const uchar *>(from.constData()); };
    QByteArray output(input.size(), 0);
    auto *out = reinterpret_cast<uchar *>(output.data());
    int written = 0;
    bool ok = EVP_CipherInit_ex(context.get(), EVP_aes_256_gcm(), nullptr, bytes(key), bytes(nonce), direction) &&
              EVP_CipherUpdate(context.get(), out, &written, bytes(input), int(input.size()));
    if (ok && direction == Decrypt)
        ok = EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_SET_TAG, tagSize, tag.data());
    ok = ok && EVP_CipherFinal_ex(context.get(), out + written, &written) > 0; // fails if the data was modified
    if (ok && direction == Encrypt) {
        tag.resize(tagSize);
        ok = EVP_CIPHER_CTX_ctrl(context.get(), EVP_CTRL_GCM_GET_TAG, tagSize, tag.data());
    }
    return ok ? output : QByteArray();
}

} // namespace

// Returns the nonce, the tag and the encrypted content, in this order.
QByteArray Encryption::encrypt(const QByteArray &plain)
{
    const auto nonce = randomBytes(nonceSize);
    QByteArray tag;
    const auto content = encryptOrDecrypt(Encrypt, nonce, plain, tag);
    return content.isEmpty() ? QByteArray() : nonce + tag + content;
}

std::optional<QByteArray> Encryption::decrypt(const QByteArray &sealed)
{
    const bool hasContent = sealed.size() > nonceSize + tagSize;
    if (!hasContent)
        return {};
    auto tag = sealed.mid(nonceSize, tagSize);
    const auto plain = encryptOrDecrypt(Decrypt, sealed.left(nonceSize), sealed.mid(nonceSize + tagSize), tag);
    return plain.isEmpty() ? std::nullopt : std::optional(plain);
}
