#pragma once

#include "hotel/message/message.h"
#include "hotel/shared/constants.h"

#include <QProperty>
#include <QSet>
#include <memory>

struct FMasterDto;
struct RoomStaClass;

// Global variables that several screens use. The data of the current login is in UserManager.
namespace StaticVar {

inline constexpr QLatin1String appName{"Mivo"};
inline constexpr QLatin1String currentVersionLabel{MIVO_VERSION};
inline constexpr QLatin1String apacheDir{"mivo"}; // name of the resource folder, locally and on the server

// The URL of the hotel's server that is currently used. It ends with "/", or is empty if no server is selected.
QString serverUrl();
void setServerUrl(const QString &url);

extern QProperty<bool> syncOk;    // the code tables have been updated since the login
extern QProperty<bool> wxHasLink; // the user has linked an account of the messaging app

// The stay and the reservation that are currently open. They are set and reset by their screens.
extern std::shared_ptr<const FMasterDto> masterClientData;
extern std::shared_ptr<const FMasterDto> resrvDto;
// If true, the next guest account that is opened shows only the charges of its own room, without those of linked rooms.
extern bool forceCurrentRoom;
// Ids of the stays that this workstation has changed. No code reads them.
extern QSet<qint64> updatedByMe;

extern QList<AlarmClock> timesArray;                     // alarms that remind the user of something
extern std::shared_ptr<const RoomStaClass> roomStaClass; // appearance of the room overview

// The shifts that the user can select at the login, as maps with `label` and `code`.
QVariantList cashiers();

} // namespace StaticVar
