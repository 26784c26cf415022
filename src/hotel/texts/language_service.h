#pragma once

#include "base/record.h"
#include "hotel/staff/login.h"
#include "remote/remote.h"

// A text from the hotel's own data, such as the name of a room type, with the translations that the hotel group has
// entered.
struct Lang : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", zhCn, zhTw, enUs, koKr, jaJp)
    FIELD(QString, isHalt, QLatin1String("F"))
};

namespace LangFacadeService {
inline constexpr auto destination = "superLangFacadeService";
// Returns the translation of a text into the current language.
inline constexpr Remote<QString(QString text)> getThreadString{destination, "getThreadString", NoBusyMask};
inline constexpr Remote<void(Lang)> saveOrUpdate{destination, "saveOrUpdate"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void()> clearCache{destination, "clearCache"};
inline constexpr Remote<void(QString, QString)> deleteById{destination, "deleteById"};

// Returns the translation of a text. If the translation wasn't fetched from the server yet, returns the text itself.
// Then `onFetched` is called when the translation has arrived, so that the caller can call translate() again. Each text
// is requested only once.
QString translate(const QString &text, Callback<> onFetched);
// To be called after the hotel's translations were changed.
void clearLocalTranslationCache();
} // namespace LangFacadeService

// The server has a copy of all texts in the user interface. These requests update it.
namespace PropertiesLoaderFacadeService {
inline constexpr auto destination = "propertiesLoaderFacade";
inline constexpr Remote<void(PropertiesLanDto)> compareAndStoreXmlLanguages{destination, "compareAndStoreXmlLanguages"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void(QString, QString)> loadProperties{destination, "loadProperties"};
inline constexpr Remote<void(QString, PropertiesLanDto, QString, QString)> compareAndStoreProperties{
    destination, "compareAndStoreProperties"};
} // namespace PropertiesLoaderFacadeService
