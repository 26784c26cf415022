#pragma once

#include "base/value.h"

#include <functional>

// Links in the text of a message from the server: "event:" and a kind, a text and parameters, separated by "|".
namespace MessageLink {

// Opens the reservation of a stay; set by the program's start.
extern std::function<void(Num stayId)> openStay;

// TOOLBAR opens stays, HTTP a page in the browser, any other kind is the title of a notice.
void open(const QString &link);
QList<Num> stayIds(const QString &parameters);

} // namespace MessageLink
