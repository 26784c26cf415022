#pragma once

#include "remote/remote.h"

struct CodeRentalPlu;
struct CodeRentalShowPeriod;

// A typed name, split into its parts.
struct TextInputEvent
{
    QString name; // as typed, when the server split it
    QString enFirstName, enLastName;
    QString cnFirstName, cnLastName;
    QString shortCut;
    QString firstName, lastName;
    QVariantMap message;

    QString enFirstNameLC() const { return enFirstName.toLower(); }
    QString enLastNameLC() const { return enLastName.toLower(); }
    QString enFirstNameUP() const { return enFirstName.toUpper(); }
    QString enLastNameUP() const { return enLastName.toUpper(); }
    // "Van Der Berg"
    QString enFirstNameNn() const;
    QString enLastNameNn() const;
    QString enFullNameNnFL() const { return enFirstNameNn() + u' ' + enLastNameNn(); }
    QString enFullNameNnLF() const { return enLastNameNn() + u' ' + enFirstNameNn(); }
    // The Latin form that guests, companies and stays keep as their second name.
    QString name2() const { return enFirstName.isEmpty() && enLastName.isEmpty() ? QString() : enFullNameNnFL(); }
    QString name3() const { return name2(); }
    // As a record holds it
    QString latinName() const { return name2().trimmed().left(60); }
    QString nameCombine() const;
};

namespace CodePinYinFacadeService {
inline constexpr auto destination = "codePinYinFacadeService";
inline constexpr Remote<QVariantMap(QString name, bool pinyin)> splitName{destination, "splitName",
                                                                          NoBusyMask | ReadOnly};
// What guests can borrow
inline constexpr Remote<QVariant(CodeRentalPlu)> saveCodeRentalPlu{destination, "saveCodeRentalPlu"},
    updateCodeRentalPlu{destination, "updateCodeRentalPlu"}, deleteCodeRentalPlu{destination, "deleteCodeRentalPlu"};
inline constexpr Remote<QVariant(QString, QString)> findCodeRentalSort{destination, "findCodeRentalSort"};
inline constexpr Remote<QVariant(CodeRentalShowPeriod)> saveCodeRentalShowPeriod{destination,
                                                                                 "saveCodeRentalShowPeriod"},
    updateCodeRentalShowPeriod{destination, "updateCodeRentalShowPeriod"},
    deleteCodeRentalShowPeriod{destination, "deleteCodeRentalShowPeriod"};
} // namespace CodePinYinFacadeService

namespace NameSplitUtil {
// Names in Latin letters are split here and at once, others by the server. When that fails, the name comes back without
// its parts, so that nobody keeps those of an earlier one.
void splitName(const QString &name, const Callback<TextInputEvent> &done, bool pinyin = false);
// The Latin form by which a guest may be known. Nobody waits long for it: without an answer it is empty.
void fetchLatinName(const QString &name, const Callback<QString> &done);
} // namespace NameSplitUtil
