#include "hotel/texts/language_service.h"

#include "base/text/language.h"
#include "hotel/staff/session.h"

#include <QPointer>
#include <QTimer>

#include "moc_language_service.cpp"

RECORDS(Lang)

namespace {

struct Translation
{
    QString text;
    QList<Callback<>> waiting;
};
QHash<QString, Translation> known; // by language, hotel group and text

} // namespace

void LangFacadeService::clearTranslations() { known.clear(); }

QString LangFacadeService::translate(const QString &text, Callback<> arrived)
{
    static QPointer<QObject> login; // the translations may have been changed since the last login
    if (std::exchange(login, UserManager::sessionContext()) != UserManager::sessionContext())
        clearTranslations();
    if (LanguageUtil::isChinese() || text.trimmed().isEmpty())
        return text;
    const QString key = Language::locale() + HotelIds().group.toString() + text;
    const auto found = known.find(key);
    if (found != known.end()) {
        if (!found->waiting.isEmpty())
            found->waiting << arrived;
        return found->text;
    }
    known[key] = {text, {arrived}};
    getThreadString(text,
                    {Language::instance(),
                     [key](const QString &translation) {
                         const auto translationEntry = known.find(key);
                         if (translationEntry == known.end())
                             return; // clearTranslations() was called meanwhile
                         const auto waiting = std::exchange(translationEntry->waiting, {});
                         if (translation.trimmed().isEmpty())
                             return;
                         translationEntry->text = translation;
                         for (const auto &reply : waiting)
                             reply();
                     }},
                    {Language::instance(), [key](const Fault &) {
                         if (const auto translationEntry = known.find(key); translationEntry != known.end())
                             translationEntry->waiting.clear();
                         QTimer::singleShot(60'000, Language::instance(), [key] { known.remove(key); });
                     }});
    return text;
}
