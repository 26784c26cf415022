#pragma once

#include "hotel/staff/login.h"
#include "local/codes/fields.h"
#include "remote/remote.h"

// A text of the hotel group's own in several languages, such as the name of a room type.
struct Lang : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", zhCn, zhTw, enUs, koKr, jaJp)
    FIELD(QString, isHalt, QLatin1String("F"))
};

namespace LangFacadeService {
inline constexpr auto destination = "superLangFacadeService";
inline constexpr Remote<QString(QString text)> getThreadString{destination, "getThreadString", NoBusyMask};
inline constexpr Remote<void()> clearCache{destination, "clearCache"};
inline constexpr Remote<void(QString, QString)> deleteById{destination, "deleteById"};
inline constexpr Remote<void(Lang)> saveOrUpdate{destination, "saveOrUpdate"};

// A text that came from the server, in the language of the screen as far as that is known; a translation that comes
// later is told to `arrived`. Each text is asked for once.
QString translate(const QString &text, Callback<> arrived);
void clearTranslations(); // once they have changed
} // namespace LangFacadeService

// The server's copy of the texts on screen.
namespace PropertiesLoaderFacadeService {
inline constexpr auto destination = "propertiesLoaderFacade";
inline constexpr Remote<void(QString, QString)> loadProperties{destination, "loadProperties"};
inline constexpr Remote<void(QString, PropertiesLanDto, QString, QString)> compareAndStoreProperties{
    destination, "compareAndStoreProperties"};
inline constexpr Remote<void(PropertiesLanDto)> compareAndStoreXmlLanguages{destination, "compareAndStoreXmlLanguages"};
} // namespace PropertiesLoaderFacadeService
