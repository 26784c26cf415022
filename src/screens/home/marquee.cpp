#include "screens/home/marquee.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/message/notification_util.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/theme/html_text.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPainter>
#include <QPropertyAnimation>

MarqueeClient::MarqueeClient()
    : text(new QLabel(this))
    , animation(new QPropertyAnimation(text, "pos", this))
{
    setFixedHeight(Theme::size(26));
    setStyleClass(this, "band");
    text->setAttribute(Qt::WA_TransparentForMouseEvents);
    animation->setLoopCount(-1);
    connect(&NotificationUtil::getInstance(), &NotificationUtil::pollRequestSent, this, &MarqueeClient::getMarqueeData);
}

QVariantList MarqueeClient::activeAnnouncements(const QVariantList &rows, const QDateTime &now)
{
    auto current = rows;
    current.removeIf([&](const QVariant &row) {
        const auto second = now.toSecsSinceEpoch();
        const auto begin = value(row, "timestamp").toDouble(), lifetime = value(row, "timeToLive").toDouble();
        return !value(row, "header").toString().contains(u"MARQUEE") || second < qint64(begin / 1000) ||
               second > qint64((begin + lifetime) / 1000);
    });
    return current;
}

QString MarqueeClient::announcementText(const QVariantList &rows)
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
    auto *owner = UserManager::sessionContext();
    const IgnoreFailures background;
    const auto now = QString::number(DateUtils::serverTime().toMSecsSinceEpoch());
    FCommonFacadeService::listBySyslistMeta(
        {}, "listMarqueeData", "timestamp <= " + now + " AND (timestamp+time_to_live) >= " + now,
        {owner, [this](const QVariantList &answer) {
             const auto found = activeAnnouncements(answer, DateUtils::serverTime());
             if (found == announcements && found.isEmpty() == isHidden())
                 return;
             announcements = found;
             EventLocator::dispatchEvent(EventTypes::MARQUEE, !announcements.isEmpty());
             complete();
         }});
}

MarqueeClient::Movement MarqueeClient::computeMovement(const QString &mode, int durationTime, QSize area, QSize text)
{
    constexpr int edge = 6, referenceLength = 600;
    const bool isHorizontal = mode.startsWith(u'h');
    const int length = isHorizontal ? text.width() : text.height(),
              areaLength = isHorizontal ? area.width() : area.height();
    const int crossPosition = isHorizontal ? (area.height() - text.height()) / 2 : edge / 2;
    const auto textPosition = [&](int position) {
        return isHorizontal ? QPoint(position, crossPosition) : QPoint(crossPosition, position);
    };
    Movement pass{textPosition(edge - length), textPosition(areaLength - edge),
                  qRound(double(durationTime) * std::max(referenceLength, length) / referenceLength)};
    if (mode != u"hlr" && mode != u"vtb")
        std::swap(pass.from, pass.to);
    return pass;
}

void MarqueeClient::complete()
{
    const bool isHorizontal = mode.startsWith(u'h');
    // Draws the text as a picture, because a label would load external resources that an announcement contains.
    HtmlText html(isHorizontal ? announcementText(announcements).replace("<br>", "&nbsp;&nbsp;&nbsp;&nbsp;")
                               : announcementText(announcements),
                  font(), isHorizontal ? -1 : width() - 6);
    QPixmap picture(html.size().toSize() * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    html.drawContents(&painter);
    painter.end();
    text->setPixmap(picture);
    text->adjustSize();
    animation->stop();
    if (announcements.isEmpty())
        return;
    const auto pass = computeMovement(mode, durationTime, size(), text->size());
    animation->setStartValue(pass.from);
    animation->setEndValue(pass.to);
    animation->setDuration(pass.duration);
    animation->start();
}

void MarqueeClient::enterEvent(QEnterEvent *)
{
    if (animation->state() == QAbstractAnimation::Running)
        animation->pause();
}

void MarqueeClient::leaveEvent(QEvent *)
{
    if (animation->state() == QAbstractAnimation::Paused)
        animation->resume();
}

void MarqueeClient::resizeEvent(QResizeEvent *event)
{
    OCContainer::resizeEvent(event);
    complete();
}
