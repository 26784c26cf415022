#include "hotel/texts/language_service.h"

#include "base/text/language.h"
#include "hotel/staff/session.h"

#include <QPointer>
#include <QTimer>

#include "moc_language_service.cpp"

RECORDS(Lang)

namespace {

struct CachedTranslation
{
    QString text;
    QList<Callback<>> callbacks;
};
QHash<QString, CachedTranslation> translationCache; // by language, hotel group and text

} // namespace

void LangFacadeService::clearLocalTranslationCache() { translationCache.clear(); }

QString LangFacadeService::translate(const QString &text, Callback<> onFetched)
{
    static QPointer<QObject> login; // to detect a new login: the translations may have changed since
    if (std::exchange(login, UserManager::sessionContext()) != UserManager::sessionContext())
        clearLocalTranslationCache();
    if (LanguageUtil::isChinese() || text.trimmed().isEmpty())
        return text;
    const QString key = Language::locale() + HotelIds().group.toString() + text;
    const auto cachedTranslation = translationCache.find(key);
    if (cachedTranslation != translationCache.end()) {
        if (!cachedTranslation->callbacks.isEmpty())
            cachedTranslation->callbacks << onFetched;
        return cachedTranslation->text;
    }
    translationCache[key] = {text, {onFetched}};
    getThreadString(text,
                    {Language::instance(),
                     [key](const QString &translation) {
                         const auto entry = translationCache.find(key);
                         if (entry == translationCache.end())
                             return; // clearLocalTranslationCache() was called meanwhile
                         const auto callbacks = std::exchange(entry->callbacks, {});
                         if (translation.trimmed().isEmpty())
                             return;
                         entry->text = translation;
                         for (const auto &callback : callbacks)
                             callback();
                     }},
                    {Language::instance(), [key](const Fault &) {
                         if (const auto entry = translationCache.find(key); entry != translationCache.end())
                             entry->callbacks.clear();
                         QTimer::singleShot(60'000, Language::instance(), [key] { translationCache.remove(key); });
                     }});
    return text;
}
