#include "screens/rooms/board/room_tool_tip.h"

#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_board.h"
#include "hotel/shared/constants.h"
#include "local/codes/code_lists.h"
#include "ui/forms/layout.h"
#include "ui/grids/record_model.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>
#include <QStyleOption>

namespace {

// A button that shortens a long name with an ellipsis.
class ElidedTextButton : public QPushButton
{
public:
    using QPushButton::QPushButton;

protected:
    void initStyleOption(QStyleOptionButton *option) const override
    {
        QPushButton::initStyleOption(option);
        option->text = fontMetrics().elidedText(text(), Qt::ElideRight, width());
    }
};

QString formatPeriod(const QDateTime &from, const QDateTime &until, const char *format)
{
    return DateUtils::format(from, format) + " – " + DateUtils::format(until, format);
}

QString roomTypeName(const QString &code)
{
    for (const auto &type : LocalDBUtil::getRoomType())
        if (type.code == code)
            return localizedValue(QVariant::fromValue(type), "descript|descriptEn").toString();
    return code;
}

} // namespace

RoomToolTip::RoomToolTip(QWidget *board)
    : QFrame(board)
    , linesLayout(new QVBoxLayout(this))
{
    setStyleClass(this, "card");
    setFixedWidth(Theme::size(270));
    linesLayout->setSpacing(Theme::size(3));
    hide();
}

void RoomToolTip::addTextLine(const QString &text, const char *styleClass)
{
    if (text.trimmed().isEmpty())
        return;
    auto *line = new QLabel(text);
    line->setWordWrap(true);
    if (styleClass)
        setStyleClass(line, styleClass);
    linesLayout->addWidget(line);
}

void RoomToolTip::show(const RealTimeRoomSta &newRoom, const RoomToopTip &tip, const QRect &tileArea,
                       const QRect &boardArea)
{
    shownRoom = newRoom;
    QFrame::show();
    qDeleteAll(findChildren<QWidget *>(Qt::FindDirectChildrenOnly)); // the lines of the previous room
    const auto state = RoomBoard::stateOf(shownRoom);
    addTextLine(shownRoom.rmno + u' ' + roomTypeName(shownRoom.rmtype) + u' ' +
                    Language::text(RoomBoard::stateShortNameTextKey(state)),
                "title");
    addTextLine(tip.feature, "muted");
    addTextLine(tip.remark);
    const auto &stays = tip.lrif;
    for (const auto &stay : stays)
        addStay(stay);
    const auto &closures = tip.lrid;
    for (const auto &closure : closures)
        addClosure(closure);
    const bool isOutOfUse = state == RoomBoard::OutOfOrder || state == RoomBoard::OutOfService;
    if (!shownRoom.isOccupied() && !isOutOfUse)
        addBookingButtons();
    // Shows the new lines at once. Otherwise, the layout would ignore them when it calculates the height.
    for (auto *line : findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        line->show();
    linesLayout->activate();
    moveBesideTile(tileArea, boardArea);
    raise();
}

void RoomToolTip::addStay(const RoomInfoDto &stay)
{
    auto *guestLink = new ElidedTextButton(stay.name.isEmpty() ? stay.accntId : stay.name);
    setStyleClass(guestLink, "caption");
    connect(guestLink, &QPushButton::clicked, this,
            [this, id = Num(stay.accntId.toDouble())] { Q_EMIT openStayRequested(id); });
    linesLayout->addWidget(guestLink);
    addTextLine(formatPeriod(stay.arr, stay.dep, DateUtils::dayAndTimeMask));
    addTextLine(stay.companyName, "muted");
    const auto &balance = stay.blance;
    if (!balance.isEmpty())
        addTextLine(Language::text("balance") + u' ' + balance);
    addTextLine(stay.remark, "muted");
}

void RoomToolTip::addClosure(const RoomItemDto &closure)
{
    const auto *formatWithoutTime = "MM-DD"; // a room is closed for whole days
    if (closure.arr.isValid())
        addTextLine(formatPeriod(closure.arr, closure.dep, formatWithoutTime), "warning");
    addTextLine(closure.descript.isEmpty() ? closure.reason : closure.descript);
    addTextLine(closure.remark, "muted");
}

void RoomToolTip::addBookingButtons()
{
    auto *buttonRow = new QWidget;
    auto *checkInButton = createPushButton("inlive_model", this, [this] { Q_EMIT checkInRequested(shownRoom.rmno); });
    auto *reservationButton =
        createPushButton("res_model", this, [this] { Q_EMIT newReservationRequested(shownRoom.rmno); });
    checkInButton->setVisible(Views::hasScreen(StaticConst::CLIENT_MASTER));
    reservationButton->setVisible(Views::hasScreen(StaticConst::CLIENT_RESRV));
    Row{noMargin, checkInButton, reservationButton, stretch}.attachTo(buttonRow);
    linesLayout->addWidget(buttonRow);
}

void RoomToolTip::moveBesideTile(const QRect &tileArea, const QRect &boardArea)
{
    const int neededHeight =
        linesLayout->hasHeightForWidth() ? linesLayout->totalHeightForWidth(width()) : sizeHint().height();
    resize(width(), neededHeight);
    const bool hasSpaceAtRight = tileArea.right() + width() <= boardArea.right();
    const int x = hasSpaceAtRight ? tileArea.right() : tileArea.left() - width();
    const int lowestY = boardArea.bottom() - neededHeight;
    const int y = std::max(boardArea.top(), std::min(tileArea.top(), lowestY));
    move(x, y);
}
