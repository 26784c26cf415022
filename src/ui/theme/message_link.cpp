#include "ui/theme/message_link.h"

#include "ui/panels/the_alert.h"
#include "ui/theme/web_page.h"

std::function<void(Num stayId)> MessageLink::openStay;

QList<Num> MessageLink::parseStayIds(const QString &parameters)
{
    QList<Num> ids;
    for (const auto &pair : parameters.split(u'&')) {
        const auto parts = pair.split(u'=');
        if (const double id = parts.value(1).toDouble(); parts.size() == 2 && id > 0)
            ids.append(id);
    }
    return ids;
}

void MessageLink::open(const QString &link)
{
    const auto fields = link.mid(link.startsWith(u"event:") ? 6 : 0).split(u'|');
    if (fields.size() < 2)
        return;
    const auto kind = fields[0].toUpper();
    if (kind == u"TOOLBAR") {
        for (const Num id : parseStayIds(fields.value(2)))
            if (openStay)
                openStay(id);
    } else if (kind == u"HTTP") {
        openWebPage(fields[1]);
    } else {
        TheAlert::show(fields[1], fields[0]);
    }
}
