/*
 * Splits a link at "|" and acts on its kind, which may be written in upper or lower case.
 */
#include "ui/theme/message_link.h"

#include "ui/panels/the_alert.h"
#include "ui/theme/web_page.h"

std::function<void(Num stayId)> MessageLink::openStay;

QList<Num> MessageLink::parseStayIds(const QString &parameters)
{
    QList<Num> ids;
    for (const auto &parameter : parameters.split(u'&')) {
        const auto nameAndValue = parameter.split(u'=');
        // Skips parts such as "a" or "a=1=2".
        if (nameAndValue.size() != 2)
            continue;
        const double id = nameAndValue[1].toDouble();
        if (id > 0)
            ids.append(id);
    }
    return ids;
}

void MessageLink::open(const QString &link)
{
    static constexpr QLatin1String prefix("event:");
    const auto parts = link.mid(link.startsWith(prefix) ? prefix.size() : 0).split(u'|');
    // Kind and text are required. Missing parameters count as empty, which opens no stay.
    if (parts.size() < 2)
        return;
    const auto kind = parts[0].toUpper(), text = parts[1], parameters = parts.value(2);
    if (kind == u"TOOLBAR") { // the server's name for links to stays
        for (const Num id : parseStayIds(parameters))
            if (openStay) // set by the main program, but not by others such as tests
                openStay(id);
    } else if (kind == u"HTTP") {
        openWebPage(text);
    } else {
        TheAlert::show(text, parts[0]);
    }
}
