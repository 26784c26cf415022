#pragma once

#include <QDateTime>
#include <QHash>
#include <QVariant>
#include <chrono>
#include <memory>

// Stores data such as unfinished work in an encrypted file, so that it is still available after a restart. Each value
// is identified by an owner, such as a user, and a key. These two aren't encrypted, so they must not contain data about
// a guest. If a value can't be decrypted, the user is informed once, and the value remains in the file.
namespace SealedStore {

// Stores a value, and replaces an older one with the same owner and key. If the file can't be written, the user is
// informed, and the program tries again until it succeeds.
//
// A value with an `expiryTime`, such as a finished request, is deleted after that time. Only load() returns it, because
// loadValuesOfOwner() is for unfinished work.
void save(const QString &owner, const QString &key, const QVariant &value, const QDateTime &expiryTime = {});
inline std::chrono::milliseconds writeRetryInterval{60000}; // tests use a shorter one
void remove(const QString &owner, const QString &key);
void removeAll(const QString &owner);
// For values that earlier versions of the program have stored. Doesn't change values that couldn't be written yet.
void changeOwnerOfValues(const QString &owner, const QString &newOwner);
// Returns the values of an owner that have no expiry time, the latest first.
QVariantList loadValuesOfOwner(const QString &owner);
QVariant load(const QString &owner, const QString &key);
// Returns a version number for each value of an owner, by the value's key. The number changes whenever the value is
// replaced, even by another instance of the program.
QHash<QString, int> versionNumbersByKey(const QString &owner);
// Returns the keys of an owner's values, the latest first.
QStringList keys(const QString &owner);

// Locks a value while this object exists, for example while a lost request is being sent again. Background tasks then
// don't process the value, even those of other instances of the program on this workstation.
class ValueLock
{
public:
    // Doesn't check whether the value is already locked. Use tryAcquireValueLock() instead.
    ValueLock(const QString &owner, const QString &key);
    ~ValueLock() { release(); }
    Q_DISABLE_COPY_MOVE(ValueLock)
    void release();

private:
    const QString owner, key;
    bool isReleased = false;
};
// Returns nullptr if the value is already locked.
std::shared_ptr<ValueLock> tryAcquireValueLock(const QString &owner, const QString &key);
bool isValueLockedByAnyInstance(const QString &owner, const QString &key);

} // namespace SealedStore
