#pragma once

#include "base/value.h"

#include <functional>

// Opens links in messages from the server. A link consists of "event:" and three parts, separated by "|": its kind, a
// text, and parameters.
namespace MessageLink {

// The function that opens a stay. It is set when the program starts.
extern std::function<void(Num stayId)> openStay;

// Opens a link. If its kind is TOOLBAR, opens the stays in the parameters. If it is HTTP, opens a page in the browser.
// For any other kind, shows a message box with the text; the kind is its title.
void open(const QString &link);
// Returns the ids in the parameters of a link: "a=123&b=124" contains the stays 123 and 124.
QList<Num> parseStayIds(const QString &parameters);

} // namespace MessageLink
