#pragma once

#include <QByteArray>
#include <optional>

// Encrypts local data, such as identity documents, cards and unfinished work, so that other users of the workstation
// can't read it. The key is in a file that only the current user can open. Since this file is stored next to the data,
// the encryption doesn't help if the disk is stolen.
namespace Encryption {

// Returns an empty array if the key can't be read or created.
QByteArray encrypt(const QByteArray &plain);
// Returns nullopt if the data was modified, or encrypted with another key.
std::optional<QByteArray> decrypt(const QByteArray &sealed);

} // namespace Encryption
