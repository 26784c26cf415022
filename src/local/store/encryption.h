#pragma once

#include <QByteArray>
#include <optional>

// What nobody but the program may read on the workstation's disk: guests' papers, cards, unfinished work. The key is
// made at the first use and stands in a file of its own that only this user of the workstation can open. It lies beside
// what it seals: that keeps out the other accounts of the workstation, not whoever has its disk.
namespace Encryption {

// Empty when there is no key and none can be stored.
QByteArray encrypt(const QByteArray &plain);
// Nothing for what was changed, or sealed with another key.
std::optional<QByteArray> decrypt(const QByteArray &sealed);

} // namespace Encryption
