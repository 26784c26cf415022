#include "screens/home/marquee.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/message/notification_util.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/theme/theme.h"
#include "ui/theme/untrusted_html_document.h"

#include <QLabel>
#include <QPainter>
#include <QPropertyAnimation>

// A text that scrolls up or down leaves this width free, half of it at each side.
static constexpr int sideMargins = 6;

MarqueeClient::MarqueeClient()
    : text(new QLabel(this))
    , animation(new QPropertyAnimation(text, "pos", this))
{
    setFixedHeight(Theme::size(26));
    setStyleClass(this, "band");
    text->setAttribute(Qt::WA_TransparentForMouseEvents);
    animation->setLoopCount(-1);
    // Asks for new announcements whenever the program asks the server for messages.
    connect(&NotificationUtil::getInstance(), &NotificationUtil::pollRequestSent, this, &MarqueeClient::getMarqueeData);
}

QVariantList MarqueeClient::activeAnnouncements(const QVariantList &rows, const QDateTime &now)
{
    const auto isActive = [nowInSeconds = now.toSecsSinceEpoch()](const QVariant &row) {
        // Both are in milliseconds.
        const auto begin = value(row, "timestamp").toDouble(), lifetime = value(row, "timeToLive").toDouble();
        const auto firstSecond = qint64(begin / 1000), lastSecond = qint64((begin + lifetime) / 1000);
        return nowInSeconds >= firstSecond && nowInSeconds <= lastSecond;
    };
    QVariantList activeRows;
    for (const auto &row : rows) {
        const bool isAnnouncement = value(row, "header").toString().contains(u"MARQUEE");
        if (isAnnouncement && isActive(row))
            activeRows << row;
    }
    return activeRows;
}

// If there are several announcements, each of them gets a number and a line of its own.
QString MarqueeClient::joinAnnouncementTexts(const QVariantList &rows)
{
    if (rows.size() == 1)
        return value(rows[0], "body").toString();
    QString text;
    for (int i = 0; i < rows.size(); ++i)
        text += Language::text("msg_model" /* "Messages" */) + QString::number(i + 1) + ": " +
                value(rows[i], "body").toString().trimmed().remove(u'\n') + "<br>";
    return text;
}

void MarqueeClient::getMarqueeData()
{
    auto *owner = UserManager::sessionContext();   // the strip itself may be hidden, and appears after the reply
    const IgnoreFailuresScope backgroundCallScope; // the user isn't told if this call fails
    const auto nowInMilliseconds = QString::number(DateUtils::serverTime().toMSecsSinceEpoch());
    const auto isActiveNow =
        "timestamp <= " + nowInMilliseconds + " AND (timestamp+time_to_live) >= " + nowInMilliseconds;
    FCommonFacadeService::listBySyslistMeta("listMarqueeData", isActiveNow,
                                            {owner, [this](const QVariantList &rows) { showAnnouncements(rows); }});
}

void MarqueeClient::showAnnouncements(const QVariantList &rows)
{
    // The time is compared again, because an announcement may have ended since the request.
    const auto newAnnouncements = activeAnnouncements(rows, DateUtils::serverTime());
    const bool isShown = !isHidden(), mustBeShown = !newAnnouncements.isEmpty();
    const bool isUpToDate = newAnnouncements == announcements && isShown == mustBeShown;
    if (isUpToDate)
        return;
    announcements = newAnnouncements;
    EventLocator::dispatchEvent(EventTypes::MARQUEE, !announcements.isEmpty()); // shows or hides this strip
    complete();
}

// The text moves through the whole strip. At both ends, only its edge is visible.
MarqueeClient::Movement MarqueeClient::computeMovement(const QString &mode, int durationTime, QSize area, QSize text)
{
    constexpr int edgeMargin = 6;        // the visible part of the text at both ends
    constexpr int referenceLength = 600; // longer texts need more than `durationTime`
    const bool isHorizontal = mode.startsWith(u'h');
    const int textLength = isHorizontal ? text.width() : text.height(),
              areaLength = isHorizontal ? area.width() : area.height();
    // The position in the direction in which the text doesn't move.
    const int crossPosition = isHorizontal ? (area.height() - text.height()) / 2 : sideMargins / 2;
    const auto textPosition = [&](int position) {
        return isHorizontal ? QPoint(position, crossPosition) : QPoint(crossPosition, position);
    };
    Movement movement{textPosition(edgeMargin - textLength), textPosition(areaLength - edgeMargin),
                      qRound(double(durationTime) * std::max(referenceLength, textLength) / referenceLength)};
    const bool movesRightOrDown = mode == u"hlr" || mode == u"vtb";
    if (!movesRightOrDown)
        std::swap(movement.from, movement.to);
    return movement;
}

void MarqueeClient::complete()
{
    drawAnnouncements();
    restartScrolling();
}

void MarqueeClient::drawAnnouncements()
{
    const bool isHorizontal = mode.startsWith(u'h');
    auto announcementHtml = joinAnnouncementTexts(announcements);
    if (isHorizontal)
        announcementHtml.replace("<br>", "&nbsp;&nbsp;&nbsp;&nbsp;");
    constexpr int singleLine = -1;
    const int textWidth = isHorizontal ? singleLine : width() - sideMargins;
    // Draws the text as a picture, because a label would load external resources that an announcement contains.
    UntrustedHtmlDocument html(announcementHtml, font(), textWidth);
    QPixmap picture(html.size().toSize() * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    html.drawContents(&painter);
    painter.end();
    text->setPixmap(picture);
    text->adjustSize();
}

void MarqueeClient::restartScrolling()
{
    animation->stop();
    if (announcements.isEmpty())
        return;
    const auto movement = computeMovement(mode, durationTime, size(), text->size());
    animation->setStartValue(movement.from);
    animation->setEndValue(movement.to);
    animation->setDuration(movement.duration);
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
