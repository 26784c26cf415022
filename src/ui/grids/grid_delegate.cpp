#include "ui/grids/grid_delegate.h"

#include "base/record.h"
#include "ui/fields/drop_field.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>
#include <QTableView>

namespace {
int rowHeightForDensity(TableDensity density)
{
    return Theme::size(density == TableDensity::Sheet ? Theme::SheetRowHeight : Theme::RowHeight);
}

QColor alternatingColour(int row) { return Theme::colour(row % 2 ? Theme::RowAlternate : Theme::Surface); }

QColor blend(const QColor &a, const QColor &b, double share)
{
    const auto blendChannel = [share](float x, float y) { return x * (1 - share) + y * share; };
    return QColor::fromRgbF(blendChannel(a.redF(), b.redF()), blendChannel(a.greenF(), b.greenF()),
                            blendChannel(a.blueF(), b.blueF()));
}

// Returns the colour that a field defines by its name, such as "c_0xCC6666", if its value is "T".
std::optional<QRgb> parseColourFromFieldName(QByteArrayView field, const QVariant &value)
{
    if (!field.startsWith("c_0x") || value.typeId() != QMetaType::QString || value.toString() != "T")
        return {};
    bool valid = false;
    const uint rgb = field.sliced(4).toByteArray().toUInt(&valid, 16);
    return valid && rgb <= 0xFFFFFF ? std::optional(rgb) : std::nullopt;
}

std::optional<QRgb> colourFromRecord(const QVariant &record)
{
    std::optional<QRgb> lowest;
    const auto keepLowest = [&lowest](std::optional<QRgb> rgb) {
        if (rgb && (!lowest || *rgb < *lowest))
            lowest = rgb;
    };
    if (const RecordType *type = RecordType::of(record.metaType())) {
        for (const RecordField &field : type->fields) {
            if (field.name.startsWith("c_0x"))
                keepLowest(parseColourFromFieldName(field.name, field.value(record.constData())));
        }
    } else if (record.typeId() == QMetaType::QVariantMap) {
        const auto &map = *static_cast<const QVariantMap *>(record.constData());
        for (auto i = map.lowerBound("c_0x"); i != map.end() && i.key().startsWith(u"c_0x"); ++i)
            keepLowest(parseColourFromFieldName(i.key().toLatin1(), *i));
    }
    return lowest;
}
} // namespace

QColor rowColour(const QVariant &record, int row, const RowColourFunction &function)
{
    if (function)
        return function(record, alternatingColour(row));
    const auto recordColour = colourFromRecord(record);
    return recordColour ? QColor(*recordColour) : alternatingColour(row);
}

GridDelegate::GridDelegate(QAbstractItemView *view, TableDensity density)
    : QStyledItemDelegate(view)
    , view(view)
    , viewport(view->viewport())
    , density(density)
{
    viewport->setMouseTracking(true);
    viewport->installEventFilter(this);
    view->installEventFilter(this);
}

void GridDelegate::paint(QPainter *painter, const QStyleOptionViewItem &given, const QModelIndex &index) const
{
    const QVariant modelColour = index.data(Qt::BackgroundRole);
    const QColor rowBackground =
        modelColour.isValid() ? qvariant_cast<QBrush>(modelColour).color() : alternatingColour(index.row());
    const bool hasOwnColour = rowBackground != alternatingColour(0) && rowBackground != alternatingColour(1);
    const bool enabled = given.state & QStyle::State_Enabled;
    const bool selected = given.state & QStyle::State_Selected;
    const bool isSheet = view->selectionBehavior() == QAbstractItemView::SelectItems;
    const bool allowsSeveralRows = view->selectionMode() != QAbstractItemView::SingleSelection && !isSheet;
    const bool isCurrentRow = index.row() == view->currentIndex().row();

    QColor fill = rowBackground;
    if (!enabled)
        fill =
            hasOwnColour ? blend(rowBackground, Theme::colour(Theme::Disabled), 0.6) : Theme::colour(Theme::Disabled);
    else if (selected)
        fill = Theme::colour(Theme::Selection);
    else if (index.row() == hoveredRow || (isCurrentRow && view->selectionMode() == QAbstractItemView::MultiSelection))
        fill = hasOwnColour ? blend(rowBackground, Theme::colour(Theme::Text), 0.08) : Theme::colour(Theme::Hover);
    painter->fillRect(given.rect, fill);

    // If the row is selected, its own colour is still shown as a bar at the left.
    if (selected && hasOwnColour && !isSheet && view->visualRect(index).left() <= 0)
        painter->fillRect(QRect(given.rect.topLeft(), QSize(Theme::size(4), given.rect.height())), rowBackground);
    const QColor lineColour = Theme::colour(Theme::Line);
    painter->fillRect(QRect(given.rect.bottomLeft(), QSize(given.rect.width(), 1)), lineColour);
    // Marks the current row with lines above and below it, for users of the keyboard. If only one row can be selected,
    // and this is the one, the selection is sufficient.
    if (isCurrentRow && !isSheet && view->hasFocus() && (allowsSeveralRows || !selected))
        for (const QPoint start : {given.rect.topLeft(), given.rect.bottomLeft()})
            painter->fillRect(QRect(start, QSize(given.rect.width(), 1)), Theme::colour(Theme::Accent));
    if (density == TableDensity::Sheet)
        painter->fillRect(QRect(given.rect.topRight(), QSize(1, given.rect.height())), lineColour);

    QStyleOptionViewItem option = given;
    initStyleOption(&option, index);
    option.state &= ~(QStyle::State_Selected | QStyle::State_MouseOver | QStyle::State_HasFocus);
    option.backgroundBrush = {};
    option.features &= ~QStyleOptionViewItem::Alternate;
    if (enabled && hasOwnColour && !selected && !index.data(Qt::ForegroundRole).isValid())
        option.palette.setColor(QPalette::Text, Theme::textColourOn(fill));
    // A disabled list is still readable, because its texts aren't as pale as those of other disabled widgets.
    option.palette.setColor(QPalette::Disabled, QPalette::Text, Theme::colour(Theme::TextMuted));
    option.widget->style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, option.widget);

    // In a sheet, the current cell has a frame, even if the focus is on a button.
    if (isSheet && index == view->currentIndex())
        drawCurrentCellFrame(*painter, given.rect, view->hasFocus());
}

void drawCurrentCellFrame(QPainter &painter, const QRect &cell, bool hasFocus)
{
    const double width = Theme::size(2);
    painter.setPen(QPen(Theme::colour(hasFocus ? Theme::Accent : Theme::Border), width, Qt::SolidLine, Qt::SquareCap,
                        Qt::MiterJoin));
    painter.drawRect(QRectF(cell).adjusted(width / 2, width / 2, -width / 2, -width / 2));
}

QSize GridDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return {QStyledItemDelegate::sizeHint(option, index).width(), rowHeightForDensity(density)};
}

void GridDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    if (!editor->property("isFilled").toBool())
        QStyledItemDelegate::setEditorData(editor, index);
    editor->setProperty("isFilled", true);
}

bool GridDelegate::eventFilter(QObject *object, QEvent *event)
{
    if (object == view) {
        // Returns the focus to a cell that is still open because its text is invalid. The user may have left it with a
        // click on the header, for example.
        const auto returnToInvalidCell = [this] {
            if (isUnfocusedInvalidCellOpen(view))
                focusFirstInvalidField(viewport);
        };
        if (event->type() == QEvent::FocusIn && isUnfocusedInvalidCellOpen(view))
            QMetaObject::invokeMethod(this, returnToInvalidCell, Qt::QueuedConnection);
        return false;
    }
    if (object != viewport)
        return filterEditorEvent(static_cast<QWidget *>(object), event);
    if ((event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick) &&
        focusFirstInvalidField(viewport))
        return true;
    if (event->type() == QEvent::MouseMove)
        setHoveredRow(view->indexAt(static_cast<QMouseEvent *>(event)->position().toPoint()).row());
    else if (event->type() == QEvent::Leave || event->type() == QEvent::Wheel)
        setHoveredRow(-1);
    return false;
}

bool GridDelegate::filterEditorEvent(QWidget *editor, QEvent *event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    // If the text is invalid, the cell editor stays open. Only Esc closes it.
    if (!Control::inputError(editor).isEmpty()) {
        static constexpr int leavingKeys[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Tab,    Qt::Key_Backtab,
                                              Qt::Key_Up,     Qt::Key_Down,  Qt::Key_PageUp, Qt::Key_PageDown};
        if (event->type() == QEvent::FocusOut)
            return false;
        if (std::ranges::count(leavingKeys, key) > 0)
            return focusFirstInvalidField(viewport);
    }
    const bool isTextField = qobject_cast<QLineEdit *>(editor) || qobject_cast<DropField *>(editor);
    if (!isTextField || (key != Qt::Key_Return && key != Qt::Key_Enter))
        return QStyledItemDelegate::eventFilter(editor, event);
    // Enter closes the cell editor immediately. Qt would do that later, and the next keys would be typed into the old
    // cell.
    Q_EMIT commitData(editor);
    Q_EMIT closeEditor(editor, SubmitModelCache);
    return true;
}

void GridDelegate::setHoveredRow(int row)
{
    const auto repaint = [this](int row) {
        if (row < 0 || !view->model())
            return;
        const QRect cell = view->visualRect(view->model()->index(row, 0, view->rootIndex()));
        view->viewport()->update(0, cell.top(), view->viewport()->width(), cell.height());
    };
    if (row == hoveredRow)
        return;
    repaint(std::exchange(hoveredRow, row));
    repaint(row);
}

bool isUnfocusedInvalidCellOpen(const QAbstractItemView *view)
{
    const auto cells = view->viewport()->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly);
    return std::ranges::any_of(cells, [focused = view->window()->focusWidget()](const auto *cell) {
        return cell != focused && !Control::inputError(cell).isEmpty();
    });
}

static constexpr int sortArrowSize = 7; // the width and height of the sort arrow

GridHeader::GridHeader(QWidget *parent, TableDensity density)
    : QHeaderView(Qt::Horizontal, parent)
    , density(density)
{
    setSectionsClickable(true);
    setHighlightSections(false);
    setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    setTextElideMode(Qt::ElideRight);
    setMinimumSectionSize(Theme::size(21));
}

void GridHeader::setMaxDisplayedLines(int lines)
{
    maxDisplayedLines = lines;
    updateGeometry();
    viewport()->update();
}

void GridHeader::paintSection(QPainter *painter, const QRect &rect, int section) const
{
    const bool hovered = isEnabled() && sectionsClickable() && rect.contains(viewport()->mapFromGlobal(QCursor::pos()));
    painter->fillRect(rect, Theme::colour(hovered ? Theme::Hover : Theme::Surface));
    painter->fillRect(QRect(rect.bottomLeft(), QSize(rect.width(), 1)), Theme::colour(Theme::Outline));
    const int gap = Theme::size(Theme::Gap);
    if (visualIndex(section) < count() - 1)
        painter->fillRect(QRect(rect.right(), rect.top() + gap, 1, rect.height() - 2 * gap),
                          Theme::colour(Theme::Line));

    QRect captionArea = rect.adjusted(gap, 0, -gap, 0);
    if (isSortIndicatorShown() && sortIndicatorSection() == section) {
        const double side = Theme::size(sortArrowSize);
        const QRectF arrow(captionArea.right() - side, rect.center().y() - side / 2 + 1, side, side * 0.8);
        const bool up = sortIndicatorOrder() == Qt::AscendingOrder;
        const double tip = up ? arrow.top() : arrow.bottom();
        const double base = up ? arrow.bottom() : arrow.top();
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->setPen(Qt::NoPen);
        painter->setBrush(Theme::colour(Theme::Accent));
        painter->drawPolygon(QPolygonF{{arrow.left(), base}, {arrow.right(), base}, {arrow.center().x(), tip}});
        painter->restore();
        captionArea.setRight(int(arrow.left()) - gap / 2);
    }

    const QVariant ownAlignment = model()->headerData(section, Qt::Horizontal, Qt::TextAlignmentRole);
    const QVariant alignment =
        ownAlignment.isValid() ? ownAlignment : model()->index(0, section).data(Qt::TextAlignmentRole);
    const int horizontalAlignment =
        (alignment.isValid() ? alignment.toInt() : int(Qt::AlignLeft)) & Qt::AlignHorizontal_Mask;
    // In a sheet, the caption of the current column is highlighted.
    const auto *sheet = qobject_cast<QAbstractItemView *>(parentWidget());
    const bool isCurrentColumn = sheet && sheet->selectionBehavior() == QAbstractItemView::SelectItems &&
                                 sheet->currentIndex().column() == section;
    painter->setFont(Theme::font(Theme::Secondary, true));
    painter->setPen(Theme::colour(!isEnabled()      ? Theme::TextDisabled
                                  : isCurrentColumn ? Theme::Accent
                                                    : Theme::TextMuted));
    const QString text = model()->headerData(section, Qt::Horizontal).toString();
    if (maxDisplayedLines == 1)
        return painter->drawText(captionArea, horizontalAlignment | Qt::AlignVCenter,
                                 painter->fontMetrics().elidedText(text, Qt::ElideRight, captionArea.width()));
    // If the caption has too many lines, only the first ones are painted.
    const int height = std::min(painter->boundingRect(captionArea, Qt::TextWordWrap, text).height(),
                                maxDisplayedLines * painter->fontMetrics().lineSpacing());
    captionArea.adjust(0, (captionArea.height() - height) / 2, 0, 0);
    captionArea.setHeight(height);
    painter->drawText(captionArea, horizontalAlignment | Qt::TextWordWrap, text);
}

int GridHeader::captionWidth(int section) const
{
    const QFontMetrics metrics(Theme::font(Theme::Secondary, true));
    return metrics.horizontalAdvance(model()->headerData(section, Qt::Horizontal).toString()) +
           2 * Theme::size(Theme::Gap) + 1; // one pixel more, because the width of the text is rounded
}

QSize GridHeader::sectionSizeFromContents(int section) const
{
    const int lineHeight = QFontMetrics(Theme::font(Theme::Secondary, true)).lineSpacing();
    return {captionWidth(section) + Theme::size(Theme::Gap + sortArrowSize),
            Theme::size(density == TableDensity::Sheet ? Theme::SheetHeaderHeight : Theme::HeaderRowHeight) +
                (maxDisplayedLines - 1) * lineHeight};
}

void applyGridStyle(QTableView *table, TableDensity density)
{
    table->setItemDelegate(new GridDelegate(table, density));
    table->setHorizontalHeader(new GridHeader(table, density));
    table->verticalHeader()->hide();
    table->verticalHeader()->setMinimumSectionSize(rowHeightForDensity(density));
    table->verticalHeader()->setDefaultSectionSize(rowHeightForDensity(density));
    table->setShowGrid(false);
    table->setWordWrap(false);
    table->setSelectionBehavior(QAbstractItemView::SelectRows);
    table->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    table->horizontalHeader()->setStretchLastSection(true);
}
