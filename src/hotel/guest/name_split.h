#pragma once

#include "remote/remote.h"

struct CodeRentalPlu;
struct CodeRentalShowPeriod;

// Not an event, but a name that was split into its parts. In the names of the functions, LC means lower case, UP upper
// case, Nn capitalised, FL "first name, last name", and LF "last name, first name".
struct TextInputEvent
{
    QString name;                    // the entered name; empty if it was split locally
    QString enFirstName, enLastName; // in Latin letters
    QString cnFirstName, cnLastName; // in Chinese characters
    QString shortCut;                // short code for finding the profile
    QString firstName, lastName;     // as entered
    QVariantMap message;             // not used by this program

    QString enFirstNameLC() const { return enFirstName.toLower(); }
    QString enLastNameLC() const { return enLastName.toLower(); }
    QString enFirstNameUP() const { return enFirstName.toUpper(); }
    QString enLastNameUP() const { return enLastName.toUpper(); }
    // Returns a capitalised name, such as "Van Der Berg".
    QString enFirstNameNn() const;
    QString enLastNameNn() const;
    QString enFullNameNnFL() const { return enFirstNameNn() + u' ' + enLastNameNn(); }
    QString enFullNameNnLF() const { return enLastNameNn() + u' ' + enFirstNameNn(); }
    // The Latin form that guests, companies and stays store as `name2`.
    QString name2() const { return enFirstName.isEmpty() && enLastName.isEmpty() ? QString() : enFullNameNnFL(); }
    QString name3() const { return name2(); } // records store the same text in both fields
    // Returns name2(), cut to the maximum length in records.
    QString latinName() const { return name2().trimmed().left(60); }
    QString nameCombine() const;
};

namespace CodePinYinFacadeService {
inline constexpr auto destination = "codePinYinFacadeService";
inline constexpr Remote<QVariantMap(QString name, bool pinyin)> splitName{destination, "splitName",
                                                                          NoBusyMask | ReadOnly};
// The server handles the items that guests can rent in the same service.
inline constexpr Remote<QVariant(CodeRentalPlu)> saveCodeRentalPlu{destination, "saveCodeRentalPlu"},
    updateCodeRentalPlu{destination, "updateCodeRentalPlu"}, deleteCodeRentalPlu{destination, "deleteCodeRentalPlu"};
inline constexpr Remote<QVariant(QString, QString)> findCodeRentalSort{destination, "findCodeRentalSort"};
inline constexpr Remote<QVariant(CodeRentalShowPeriod)> saveCodeRentalShowPeriod{destination,
                                                                                 "saveCodeRentalShowPeriod"},
    updateCodeRentalShowPeriod{destination, "updateCodeRentalShowPeriod"},
    deleteCodeRentalShowPeriod{destination, "deleteCodeRentalShowPeriod"};
} // namespace CodePinYinFacadeService

namespace NameSplitUtil {
// Splits names in Latin letters locally, others on the server. If that fails, `done` gets the name without its parts.
// The server transliterates Chinese names even if `pinyin` is false.
void splitName(const QString &name, const Callback<TextInputEvent> &done, bool pinyin = false);
// Calls `done` with the Latin form of the name, or with an empty text after a short timeout.
void fetchLatinName(const QString &name, const Callback<QString> &done);
} // namespace NameSplitUtil
