#pragma once

#include "hotel/message/message.h"
#include "hotel/shared/constants.h"

#include <QProperty>
#include <QSet>
#include <memory>

struct FMasterDto;
struct RoomStaClass;

// What several screens share. Who is logged in stands in the session, everything else with the screen that owns it.
namespace StaticVar {

inline constexpr QLatin1String appName{"Mivo"};
inline constexpr QLatin1String currentVersionLabel{MIVO_VERSION};
inline constexpr QLatin1String apacheDir{"mivo"}; // resource folder, here and on the server

// The chosen server line; its address ends in "/" unless it is empty.
QString serverUrl();
void setServerUrl(const QString &url);

extern QProperty<bool> syncOk;    // the code tables are up to date since the login
extern QProperty<bool> wxHasLink; // the user's messaging account is linked

// The stay or reservation that a screen shows; that screen sets it and takes it back.
extern std::shared_ptr<const FMasterDto> masterClientData;
extern std::shared_ptr<const FMasterDto> resrvDto;
// The next folio that opens shows its own room, not the linked ones.
extern bool forceCurrentRoom;
// Stays that this workstation has just saved: their change is no news here.
extern QSet<qint64> updatedByMe;

extern QList<AlarmClock> timesArray;
extern std::shared_ptr<const RoomStaClass> roomStaClass; // how the room board shows states

// The shifts that a cashier can open, as maps of `label` and `code`.
QVariantList cashiers();

} // namespace StaticVar
