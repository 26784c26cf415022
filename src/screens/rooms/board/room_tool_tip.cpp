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
class GuestLink : public QPushButton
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

QString periodText(const QDateTime &from, const QDateTime &until, const char *format)
{
    return DateUtils::format(from, format) + " – " + DateUtils::format(until, format);
}

QString typeName(const QString &code)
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

void RoomToolTip::addLine(const QString &text, const char *look)
{
    if (text.trimmed().isEmpty())
        return;
    auto *line = new QLabel(text);
    line->setWordWrap(true);
    if (look)
        setStyleClass(line, look);
    linesLayout->addWidget(line);
}

void RoomToolTip::show(const RealTimeRoomSta &newRoom, const RoomToopTip &tip, const QRect &tile, const QRect &area)
{
    room = newRoom;
    QFrame::show(); // shown before lines are added, because hidden lines have no height
    qDeleteAll(findChildren<QWidget *>(Qt::FindDirectChildrenOnly));
    addLine(room.rmno + u' ' + typeName(room.rmtype) + u' ' +
                Language::text(RoomBoard::shortNameKey(RoomBoard::stateOf(room))),
            "title");
    addLine(tip.feature, "muted");
    addLine(tip.remark);
    for (const auto &stay : tip.lrif) {
        auto *name = new GuestLink(stay.name.isEmpty() ? stay.accntId : stay.name);
        setStyleClass(name, "caption");
        connect(name, &QPushButton::clicked, this,
                [this, id = Num(stay.accntId.toDouble())] { Q_EMIT openStayRequested(id); });
        linesLayout->addWidget(name);
        addLine(periodText(stay.arr, stay.dep, "MM-DD JJ:NN"));
        addLine(stay.companyName, "muted");
        if (!stay.blance.isEmpty())
            addLine(Language::text("balance") + u' ' + stay.blance);
        addLine(stay.remark, "muted");
    }
    for (const auto &closure : tip.lrid) {
        if (closure.arr.isValid())
            addLine(periodText(closure.arr, closure.dep, "MM-DD"), "warning"); // whole days, including the last one
        addLine(closure.descript.isEmpty() ? closure.reason : closure.descript);
        addLine(closure.remark, "muted");
    }
    const auto state = RoomBoard::stateOf(room);
    if (room.occSta != u"O" && state != RoomBoard::OutOfOrder && state != RoomBoard::OutOfService) {
        auto *row = new QWidget;
        auto *checkIn = pushButton("inlive_model", this, [this] { Q_EMIT checkInRequested(room.rmno); });
        auto *reserve = pushButton("res_model", this, [this] { Q_EMIT reservationRequested(room.rmno); });
        checkIn->setVisible(Views::hasClient(StaticConst::CLIENT_MASTER));
        reserve->setVisible(Views::hasClient(StaticConst::CLIENT_RESRV));
        Row{noMargin, checkIn, reserve, stretch}.attachTo(row);
        linesLayout->addWidget(row);
    }
    for (auto *line : findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        line->show();
    linesLayout->activate();
    const int neededHeight =
        linesLayout->hasHeightForWidth() ? linesLayout->totalHeightForWidth(width()) : sizeHint().height();
    resize(width(), neededHeight);
    const int x = tile.right() + width() > area.right() ? tile.left() - width() : tile.right();
    const int y = std::max(area.top(), std::min(tile.top(), area.bottom() - neededHeight));
    move(x, y);
    raise();
}
