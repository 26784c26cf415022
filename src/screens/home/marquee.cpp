#include "screens/home/marquee.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/message/notification_util.h"
#include "hotel/staff/session.h"
#include "hotel/system/common_service.h"
#include "hotel/system/event_types.h"
#include "remote/background.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPropertyAnimation>

MarqueeClient::MarqueeClient()
    : text(new QLabel(this))
    , move(new QPropertyAnimation(text, "pos", this))
{
    setFixedHeight(Theme::size(26));
    setLook(this, "band");
    text->setTextFormat(Qt::RichText);
    text->setAttribute(Qt::WA_TransparentForMouseEvents);
    move->setLoopCount(-1);
    connect(&NotificationUtil::getInstance(), &NotificationUtil::polled, this, &MarqueeClient::getMarqueeData);
}

QVariantList MarqueeClient::current(const QVariantList &rows, const QDateTime &now)
{
    auto current = rows;
    current.removeIf([&](const QVariant &row) {
        const auto second = now.toSecsSinceEpoch();
        const auto begin = value(row, "timestamp").toDouble(), length = value(row, "timeToLive").toDouble();
        return !value(row, "header").toString().contains(u"MARQUEE") || second < qint64(begin / 1000) ||
               second > qint64((begin + length) / 1000);
    });
    return current;
}

QString MarqueeClient::textOf(const QVariantList &rows)
{
    if (rows.size() == 1)
        return value(rows[0], "body").toString();
    QString text;
    for (int i = 0; i < rows.size(); ++i)
        text += Language::text("msg_model") + QString::number(i + 1) + ": " +
                value(rows[i], "body").toString().trimmed().remove(u'\n') + "<br>";
    return text;
}

void MarqueeClient::getMarqueeData()
{
    auto *owner = UserManager::whileLoggedIn();
    const Unheard background;
    const auto now = QString::number(DateUtils::serverTime().toMSecsSinceEpoch());
    FCommonFacadeService::listBySyslistMeta({}, "listMarqueeData",
                                            "timestamp <= " + now + " AND (timestamp+time_to_live) >= " + now,
                                            {owner, [this](const QVariantList &answer) {
                                                 const auto found = current(answer, DateUtils::serverTime());
                                                 if (found == rows && found.isEmpty() == isHidden())
                                                     return;
                                                 rows = found;
                                                 EventLocator::dispatchEvent(EventTypes::MARQUEE, !rows.isEmpty());
                                                 complete();
                                             }});
}

void MarqueeClient::complete()
{
    text->setText(textOf(rows).replace("<br>", "&nbsp;&nbsp;&nbsp;&nbsp;"));
    text->adjustSize();
    const int edge = 6, y = (height() - text->height()) / 2;
    move->stop();
    if (rows.isEmpty())
        return;
    move->setStartValue(QPoint(width() - edge, y));
    move->setEndValue(QPoint(edge - text->width(), y));
    move->setDuration(25'000 * std::max(600, text->width()) / 600);
    move->start();
}

void MarqueeClient::enterEvent(QEnterEvent *)
{
    if (move->state() == QAbstractAnimation::Running)
        move->pause();
}

void MarqueeClient::leaveEvent(QEvent *)
{
    if (move->state() == QAbstractAnimation::Paused)
        move->resume();
}

void MarqueeClient::resizeEvent(QResizeEvent *event)
{
    OCContainer::resizeEvent(event);
    complete();
}
