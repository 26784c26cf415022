#pragma once

#include <QDateTime>
#include <QHash>
#include <QVariant>
#include <chrono>
#include <memory>

// What must outlive the program on this workstation, such as unfinished work: sealed, each under its owner and a key.
// Neither owner nor key may tell anything of a guest. What can't be read any more stays in its file, and the user hears
// of it once.
namespace SealedStore {

// In place of what was kept there. What the disk doesn't take is kept as long as the program runs and written as soon
// as there is room, and the user hears of it. What has an end goes by itself then, and is for who knows its key: all()
// leaves it out.
void save(const QString &owner, const QString &key, const QVariant &what, const QDateTime &until = {});
inline std::chrono::milliseconds retryInterval{60000};
void remove(const QString &owner, const QString &key);
void removeAll(const QString &owner);
// Somebody else looks after all of it from now on.
void changeOwner(const QString &owner, const QString &to);
// The latest first.
QVariantList loadAll(const QString &owner);
QVariant load(const QString &owner, const QString &key);
// The keys, each with a number that changes when something else is kept there: by another program, too.
QHash<QString, int> versions(const QString &owner);

// While somebody is at a piece of work, whoever looks after what was left over leaves it alone: in this program, and in
// another one on this workstation.
class Claim
{
public:
    Claim(const QString &owner, const QString &key);
    ~Claim() { release(); }
    Q_DISABLE_COPY_MOVE(Claim)
    void release();

private:
    const QString owner, key;
    bool isReleased = false;
};
// Nothing while somebody else has it.
std::shared_ptr<Claim> claim(const QString &owner, const QString &key);
bool isClaimed(const QString &owner, const QString &key);

} // namespace SealedStore
