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
    constexpr int entriesPerRow = 3;
    int nextEntryIndex = 0;
    const auto addLegendEntry = [&](const QPixmap &picture, const QString &text) {
        auto *image = new QLabel;
        image->setPixmap(picture);
        // Each entry takes two columns: the picture and the text.
        const int row = nextEntryIndex / entriesPerRow, column = 2 * (nextEntryIndex % entriesPerRow);
        grid->addWidget(image, row, column);
        grid->addWidget(new QLabel(text), row, column + 1);
        ++nextEntryIndex;
    };
    for (int i = RoomBoard::VacantClean; i <= RoomBoard::Inspected; ++i) {
        const auto state = RoomBoard::RoomState(i);
        QPixmap tilePixmap(QSize(2, 1) * Theme::size(Theme::Icon));
        QPainter painter(&tilePixmap);
        ChartContainer::paintPatternedTile(painter, tilePixmap.rect(), state,
                                           ChartContainer::roomStateColour(style, state));
        painter.end();
        addLegendEntry(tilePixmap, Language::text(RoomBoard::stateShortNameTextKey(state)) + " – " +
                                       Language::text(RoomBoard::stateDescriptionTextKey(state)));
    }
    while (nextEntryIndex % entriesPerRow != 0) // the marks begin in a new row
        ++nextEntryIndex;
    // The user can't filter by the first two marks, so their names aren't in filterableFlags().
    QHash<QString, QString> flagNames{{"jArr", Language::text("will_arrive")}, {"jDep", Language::text("will_leave")}};
    for (const auto &flagRecord : RoomBoard::filterableFlags())
        flagNames.insert(value(flagRecord, "code").toString(), value(flagRecord, "descript").toString());
    for (const auto &flag : RoomBoard::allRoomFlags())
        if (flag.icon)
            addLegendEntry(icon(flag.icon, Theme::Text).pixmap(Theme::size(Theme::Icon)), flagNames.value(flag.code));
}
