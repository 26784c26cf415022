#include "screens/rooms/board/room_legend.h"

#include "base/text/language.h"
#include "hotel/room/room_board.h"
#include "screens/rooms/board/chart_container.h"
#include "ui/theme/icon.h"

#include <QGridLayout>
#include <QLabel>
#include <QPainter>

SubListRoomHelp::SubListRoomHelp(const RoomStaClass &style)
    : CalloutPanel("board_legend")
{
    auto *grid = new QGridLayout(content());
    int cell = 0;
    const auto addLegendEntry = [&](const QPixmap &picture, const QString &text) {
        auto *image = new QLabel;
        image->setPixmap(picture);
        grid->addWidget(image, cell / 3, cell % 3 * 2);
        grid->addWidget(new QLabel(text), cell / 3, cell % 3 * 2 + 1);
        ++cell;
    };
    for (int i = RoomBoard::VacantClean; i <= RoomBoard::Inspected; ++i) {
        const auto state = RoomBoard::RoomState(i);
        QPixmap tile(QSize(2, 1) * Theme::size(Theme::Icon));
        QPainter painter(&tile);
        ChartContainer::paintOverviewTile(painter, tile.rect(), state, ChartContainer::roomStateColour(style, state));
        painter.end();
        addLegendEntry(tile, Language::text(RoomBoard::stateShortNameTextKey(state)) + " – " +
                                 Language::text(RoomBoard::stateDescriptionTextKey(state)));
    }
    cell = (cell + 2) / 3 * 3;
    QHash<QString, QString> flagNames{{"jArr", Language::text("will_arrive")}, {"jDep", Language::text("will_leave")}};
    for (const auto &flagRow : RoomBoard::filterableFlags())
        flagNames.insert(value(flagRow, "code").toString(), value(flagRow, "descript").toString());
    for (const auto &flag : RoomBoard::allRoomFlags())
        if (flag.icon)
            addLegendEntry(icon(flag.icon, Theme::Text).pixmap(Theme::size(Theme::Icon)), flagNames.value(flag.code));
}
