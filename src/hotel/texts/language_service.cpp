#include "hotel/texts/language_service.h"

#include "base/text/language.h"

#include <QTimer>

#include "moc_language_service.cpp"

RECORDS(Lang)

QString LangFacadeService::translated(const QString &text, Reply<> arrived)
{
    struct Translation
    {
        QString text;
        QList<Reply<>> waiting;
    };
    static QHash<QString, Translation> known; // by language, hotel group and text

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
                    {Language::object(),
                     [key](const QString &translation) {
                         const auto waiting = std::exchange(known[key].waiting, {});
                         if (translation.trimmed().isEmpty())
                             return;
                         known[key].text = translation;
                         for (const auto &reply : waiting)
                             reply();
                     }},
                    {Language::object(), [key](const Fault &) {
                         known[key].waiting.clear();
                         QTimer::singleShot(60'000, Language::object(), [key] { known.remove(key); });
                     }});
    return text;
}
