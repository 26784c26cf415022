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
    QString text;                // the original text until the translation is fetched
    QList<Callback<>> callbacks; // only set while the request is pending
};
QHash<QString, CachedTranslation> translationCache; // by language, hotel group and text

void storeTranslation(const QString &key, const QString &translation)
{
    const auto entry = translationCache.find(key);
    if (entry == translationCache.end())
        return; // clearLocalTranslationCache() was called meanwhile
    const auto callbacks = std::exchange(entry->callbacks, {});
    const bool hasTranslation = !translation.trimmed().isEmpty();
    if (!hasTranslation) // the original text remains in the cache
        return;
    entry->text = translation;
    for (const auto &callback : callbacks)
        callback();
}

// Shows the original text after a failed request. The translation is only requested again after a minute.
void postponeTranslation(const QString &key)
{
    if (const auto entry = translationCache.find(key); entry != translationCache.end())
        entry->callbacks.clear();
    QTimer::singleShot(60'000, Language::instance(), [key] { translationCache.remove(key); });
}

} // namespace

void LangFacadeService::clearLocalTranslationCache() { translationCache.clear(); }

QString LangFacadeService::translate(const QString &text, Callback<> onFetched)
{
    static QPointer<QObject> loginOfCache;
    auto *login = UserManager::sessionContext();
    if (loginOfCache != login) // the translations may have changed since the last login
        clearLocalTranslationCache();
    loginOfCache = login;
    if (LanguageUtil::isChinese() || text.trimmed().isEmpty())
        return text;
    const QString key = Language::locale() + HotelIds().group.toString() + text;
    const auto cachedTranslation = translationCache.find(key);
    if (cachedTranslation != translationCache.end()) {
        const bool isRequestPending = !cachedTranslation->callbacks.isEmpty();
        if (isRequestPending)
            cachedTranslation->callbacks << onFetched;
        return cachedTranslation->text;
    }
    translationCache[key] = {text, {onFetched}};
    getThreadString(text,
                    {Language::instance(), [key](const QString &translation) { storeTranslation(key, translation); }},
                    {Language::instance(), [key](const Fault &) { postponeTranslation(key); }});
    return text;
}
