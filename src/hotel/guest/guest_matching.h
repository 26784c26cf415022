#pragma once

#include "device/scan.h"
#include "hotel/stay/stay.h"

// Who knows something of a guest: the hotel's profiles, the number of an identity card itself, the members, a card that
// was read, or the row of a list that the user chose.
enum class GuestSource { Profile, IdNumber, Member, Card, SelectedRow };

namespace MasterUtil {

// The fields of a guest are named as in their record; those of the stay itself as "masterBase.memberNo".
QVariant guestField(const FMasterDto &guest, QByteArrayView name);
void setGuestField(FMasterDto &guest, QByteArrayView name, const QVariant &value);
// All of them.
const QByteArrayList &guestFields();
// What forms call one; nothing where they don't show it.
const char *fieldCaptionKey(QByteArrayView name);

// Whether a person is known, and not only a name.
bool isIdentified(const MasterGuest &guest);
// Whether a name may be a slip of the hand for the other: one character is wrong, missing or too many, or two changed
// places.
bool isTypo(const QString &name, const QString &other);
// Whether a guest was booked by a part of the name: 王, 王先生 or Mr Wang may be 王晓明 or Wang Xiaoming.
bool isPartialName(const QString &name, const QString &whole);
// The same for a guest who may have a Latin name, too, and whose document tells that he isn't 王女士.
bool isPartialName(const MasterGuest &booked, const MasterGuest &guest);
bool isPartialName(const MasterGuest &booked, const ScannedGuest &document);
bool isLatin(const QString &name);
// "SMITH JOHN" of a passport is John Smith.
bool isSameName(const QString &name, const QString &other);
// Qiu-Yue Wang may be "wang qiuyue" in a hotel's books: the family name stands first or last, and the others are one.
QStringList normalizedSpellings(const QString &name);
// The same where a name may stand in Latin letters here and in others there.
bool isSameName(const MasterGuest &guest, const MasterGuest &other);
// Whether it may be the same person.
bool isSameGuest(const MasterGuest &guest, const MasterGuest &other);
bool isSameGuest(const MasterGuest &guest, const ScannedGuest &document);
// What a source knows, by field, and whether a document shows it, too.
QMap<QByteArray, QVariant> factsFromSource(GuestSource source, const QVariant &known);
bool isOnDocument(const QByteArray &field);

// A document as a row that can be chosen.
QVariantMap documentToRow(const ScannedGuest &document);

// Whose documents were just laid down comes first, after them who lives with the stay's guest already, and last those
// whose documents lay there before.
QList<ScannedGuest> sortNewcomersFirst(QList<ScannedGuest> scanned, const FMasterDto &stay, const QStringList &earlier);

// Whether the hotel doesn't want the guest, as the profile says: by a class, which may be taken back, or its category.
bool isBlackListed(const QVariant &profile);

} // namespace MasterUtil
