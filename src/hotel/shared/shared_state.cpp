#include "hotel/shared/shared_state.h"

#include "base/text/language.h"

namespace StaticVar {

namespace {
QString selectedServerUrl;
}

QString serverUrl() { return selectedServerUrl; }
void setServerUrl(const QString &url) { selectedServerUrl = url.isEmpty() || url.endsWith(u'/') ? url : url + u'/'; }

QProperty<bool> syncOk;
QProperty<bool> wxHasLink;
std::shared_ptr<const FMasterDto> masterClientData;
std::shared_ptr<const FMasterDto> resrvDto;
bool forceCurrentRoom = false;
QSet<qint64> updatedByMe;
QList<AlarmClock> timesArray;
std::shared_ptr<const RoomStaClass> roomStaClass;

QVariantList cashiers() { return BasicLanguage::itemsOfListText(QStringLiteral("cashiers")); }

} // namespace StaticVar
