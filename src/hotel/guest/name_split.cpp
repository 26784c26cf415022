#include "hotel/guest/name_split.h"

#include "hotel/staff/session.h"
#include "remote/with_timeout.h"

#include <QRegularExpression>

namespace {

QString capitalizedWords(const QString &name)
{
    auto result = name.toLower();
    for (qsizetype i = 0; i < result.size(); ++i)
        if (i == 0 || !result[i - 1].isLetterOrNumber()) // capitalises all parts of "O'Neill-Taylor"
            result[i] = result[i].toUpper();
    return result;
}

} // namespace

QString TextInputEvent::enFirstNameNn() const { return capitalizedWords(enFirstName); }
QString TextInputEvent::enLastNameNn() const { return capitalizedWords(enLastName); }

QString TextInputEvent::nameCombine() const
{
    QString fullName = name + name2() + name3() + shortCut; // contains the Latin name twice, as records do
    return fullName.remove(u' ');
}

void NameSplitUtil::splitName(const QString &name, const Callback<TextInputEvent> &done, bool pinyin)
{
    static const QRegularExpression latin(QStringLiteral("^[A-Za-z0-9 \\t\\n\\r\\f.'\u2019-]+$"));
    TextInputEvent parts;
    if (latin.match(name).hasMatch()) {
        const auto firstBlank = name.indexOf(u' ');
        const bool isSingleWord = firstBlank < 0;
        parts.firstName = parts.enFirstName = isSingleWord ? name : name.left(firstBlank);
        parts.lastName = parts.enLastName = isSingleWord ? QString() : name.mid(firstBlank).trimmed();
        done(parts);
        return;
    }
    parts.name = name;
    const auto passPartsFromServer = [=](const QVariantMap &reply) {
        auto split = parts;
        split.cnFirstName = reply.value("cnFirstName").toString();
        split.cnLastName = reply.value("cnLastName").toString();
        split.enFirstName = reply.value("enFirstName").toString();
        split.enLastName = reply.value("enLastName").toString();
        split.firstName = reply.value("firstName").toString();
        split.lastName = reply.value("lastName").toString();
        split.shortCut = reply.value("shortCut").toString();
        done(split);
    };
    auto *login = UserManager::sessionContext();
    CodePinYinFacadeService::splitName(name, pinyin, {login, passPartsFromServer},
                                       {login, [=](const Fault &) { done(parts); }});
}

void NameSplitUtil::fetchLatinName(const QString &name, const Callback<QString> &done)
{
    constexpr int timeoutMilliseconds = 4000;
    // Calls `done` only once: with the name, or with an empty text after the timeout.
    const auto doneOrTimeout = callbackWithDefaultOnTimeout(timeoutMilliseconds, done);
    splitName(name, {done, [doneOrTimeout](const TextInputEvent &split) { doneOrTimeout(split.latinName()); }});
}
