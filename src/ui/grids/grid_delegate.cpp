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

QColor alternatingColour(int rowNumber) { return Theme::colour(rowNumber % 2 ? Theme::RowAlternate : Theme::Surface); }

// Mixes two colours. `share` is the share of the second one, from 0 to 1.
QColor blend(const QColor &first, const QColor &second, double share)
{
    const auto blendChannel = [share](float x, float y) { return x * (1 - share) + y * share; };
    return QColor::fromRgbF(blendChannel(first.redF(), second.redF()), blendChannel(first.greenF(), second.greenF()),
                            blendChannel(first.blueF(), second.blueF()));
}

constexpr QByteArrayView colourFieldPrefix = "c_0x"; // the field "c_0xCC6666" stands for the colour #CC6666

// Returns the colour in the name of the field if its value is "T".
std::optional<QRgb> parseColourFromFieldName(QByteArrayView field, const QVariant &value)
{
    if (!field.startsWith(colourFieldPrefix) || value.typeId() != QMetaType::QString || value.toString() != "T")
        return {};
    bool valid = false;
    const uint rgb = field.sliced(colourFieldPrefix.size()).toByteArray().toUInt(&valid, 16);
    return valid && rgb <= 0xFFFFFF ? std::optional(rgb) : std::nullopt;
}

// Returns the colour that the server has defined for a record. If there are several, the lowest number wins, so that
// the order of the fields doesn't matter.
std::optional<QRgb> colourFromRecord(const QVariant &record)
{
    std::optional<QRgb> lowest;
    const auto keepLowest = [&lowest](std::optional<QRgb> rgb) {
        if (rgb && (!lowest || *rgb < *lowest))
            lowest = rgb;
    };
    if (const RecordType *type = RecordType::of(record.metaType())) {
        for (const RecordField &field : type->fields) {
            if (field.name.startsWith(colourFieldPrefix))
                keepLowest(parseColourFromFieldName(field.name, field.value(record.constData())));
        }
    } else if (record.typeId() == QMetaType::QVariantMap) {
        const auto &map = *static_cast<const QVariantMap *>(record.constData()); // without copying it
        // The fields of a map are sorted by name.
        const auto prefix = QString::fromLatin1(colourFieldPrefix);
        for (auto field = map.lowerBound(prefix); field != map.end() && field.key().startsWith(prefix); ++field)
            keepLowest(parseColourFromFieldName(field.key().toLatin1(), *field));
    }
    return lowest;
}
} // namespace

QColor rowColour(const QVariant &record, int rowNumber, const RowColourFunction &chooseColour)
{
    if (chooseColour)
        return chooseColour(record, alternatingColour(rowNumber));
    const auto recordColour = colourFromRecord(record);
    return recordColour ? QColor(*recordColour) : alternatingColour(rowNumber);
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

// Whether the user selects single cells instead of rows, because the table is edited like a spreadsheet.
static bool selectsSingleCells(const QAbstractItemView *view)
{
    return view->selectionBehavior() == QAbstractItemView::SelectItems;
}

// Returns the colour that fills a cell. `rowBackground` is the row's own colour if `hasOwnColour` is true, otherwise
// one of the two alternating colours.
QColor GridDelegate::fillColour(const QStyleOptionViewItem &option, const QModelIndex &index,
                                const QColor &rowBackground, bool hasOwnColour) const
{
    if (!(option.state & QStyle::State_Enabled)) {
        constexpr double mostlyGrey = 0.6;
        const QColor disabled = Theme::colour(Theme::Disabled);
        return hasOwnColour ? blend(rowBackground, disabled, mostlyGrey) : disabled;
    }
    if (option.state & QStyle::State_Selected)
        return Theme::colour(Theme::Selection);
    // With MultiSelection, the arrow keys don't select the row to which they go. So it looks like a hovered one.
    const bool isUnselectedCurrentRow =
        view->selectionMode() == QAbstractItemView::MultiSelection && index.row() == view->currentIndex().row();
    if (index.row() != hoveredRow && !isUnselectedCurrentRow)
        return rowBackground;
    constexpr double slightlyDarker = 0.08;
    return hasOwnColour ? blend(rowBackground, Theme::colour(Theme::Text), slightlyDarker)
                        : Theme::colour(Theme::Hover);
}

void GridDelegate::paint(QPainter *painter, const QStyleOptionViewItem &cell, const QModelIndex &index) const
{
    const QVariant modelColour = index.data(Qt::BackgroundRole); // invalid if the model defines no colours
    const QColor rowBackground =
        modelColour.isValid() ? qvariant_cast<QBrush>(modelColour).color() : alternatingColour(index.row());
    const bool hasOwnColour = rowBackground != alternatingColour(0) && rowBackground != alternatingColour(1);
    const QColor fill = fillColour(cell, index, rowBackground, hasOwnColour);
    painter->fillRect(cell.rect, fill);

    // A selected row is filled with the colour of the selection. Its own colour is still shown as a bar at the left.
    const bool isSelected = cell.state & QStyle::State_Selected;
    const bool isAtLeftEdge = view->visualRect(index).left() <= 0; // if it is scrolled out, so is the bar
    if (isSelected && hasOwnColour && !selectsSingleCells(view) && isAtLeftEdge)
        painter->fillRect(QRect(cell.rect.topLeft(), QSize(Theme::size(4), cell.rect.height())), rowBackground);
    paintLines(painter, cell, index);

    const bool isEnabled = cell.state & QStyle::State_Enabled;
    const bool isFilledWithOwnColour = isEnabled && hasOwnColour && !isSelected;
    paintContent(painter, cell, index, isFilledWithOwnColour ? std::optional(Theme::textColourOn(fill)) : std::nullopt);

    // The frame of the current cell is also shown while the focus is on a button.
    if (selectsSingleCells(view) && index == view->currentIndex())
        drawCurrentCellFrame(*painter, cell.rect, view->hasFocus());
}

// Paints the lines between the cells, and those that mark the current row.
void GridDelegate::paintLines(QPainter *painter, const QStyleOptionViewItem &cell, const QModelIndex &index) const
{
    const auto drawHorizontalLine = [&](QPoint start, const QColor &colour) {
        painter->fillRect(QRect(start, QSize(cell.rect.width(), 1)), colour);
    };
    const QColor lineColour = Theme::colour(Theme::Line);
    drawHorizontalLine(cell.rect.bottomLeft(), lineColour);
    // The current row is marked for users of the keyboard, unless it is obvious, because it is the only selected one.
    const bool isCurrentRow = index.row() == view->currentIndex().row();
    const bool isOnlySelectedRow =
        cell.state & QStyle::State_Selected && view->selectionMode() == QAbstractItemView::SingleSelection;
    if (isCurrentRow && !selectsSingleCells(view) && view->hasFocus() && !isOnlySelectedRow) {
        drawHorizontalLine(cell.rect.topLeft(), Theme::colour(Theme::Accent));
        drawHorizontalLine(cell.rect.bottomLeft(), Theme::colour(Theme::Accent));
    }
    if (density == TableDensity::Sheet)
        painter->fillRect(QRect(cell.rect.topRight(), QSize(1, cell.rect.height())), lineColour);
}

// Paints the text and the icon. The style doesn't paint its own background, selection and focus frame. `textColour` is
// used unless the model defines another one.
void GridDelegate::paintContent(QPainter *painter, const QStyleOptionViewItem &cell, const QModelIndex &index,
                                const std::optional<QColor> &textColour) const
{
    QStyleOptionViewItem content = cell;
    initStyleOption(&content, index);
    content.state &= ~(QStyle::State_Selected | QStyle::State_MouseOver | QStyle::State_HasFocus);
    content.backgroundBrush = {};
    content.features &= ~QStyleOptionViewItem::Alternate;
    if (textColour && !index.data(Qt::ForegroundRole).isValid())
        content.palette.setColor(QPalette::Text, *textColour);
    // A disabled list is still readable, because its texts aren't as pale as those of other disabled widgets.
    content.palette.setColor(QPalette::Disabled, QPalette::Text, Theme::colour(Theme::TextMuted));
    content.widget->style()->drawControl(QStyle::CE_ItemViewItem, &content, painter, content.widget);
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
    const bool mayContainTypedText = editor->property("isFilled").toBool();
    if (!mayContainTypedText)
        QStyledItemDelegate::setEditorData(editor, index);
    editor->setProperty("isFilled", true);
}

bool GridDelegate::eventFilter(QObject *object, QEvent *event)
{
    if (object == view) {
        // Queued, because the focus is still changing.
        if (event->type() == QEvent::FocusIn && isUnfocusedInvalidCellOpen(view))
            QMetaObject::invokeMethod(this, &GridDelegate::returnToInvalidCell, Qt::QueuedConnection);
        return false;
    }
    if (object == viewport)
        return filterViewportEvent(event);
    return filterEditorEvent(static_cast<QWidget *>(object), event);
}

// Returns the focus to a cell that is still open because its text is invalid. The user may have left it with a click on
// the header, for example.
void GridDelegate::returnToInvalidCell()
{
    if (isUnfocusedInvalidCellOpen(view))
        focusFirstInvalidField(viewport);
}

bool GridDelegate::filterViewportEvent(QEvent *event)
{
    const bool isPress = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (isPress && focusFirstInvalidField(viewport))
        return true; // the click is ignored, because the user has to correct the open cell first
    if (event->type() == QEvent::MouseMove)
        setHoveredRow(view->indexAt(static_cast<QMouseEvent *>(event)->position().toPoint()).row());
    else if (event->type() == QEvent::Leave || event->type() == QEvent::Wheel) // after scrolling, another row is there
        setHoveredRow(-1);
    return false;
}

bool GridDelegate::filterEditorEvent(QWidget *editor, QEvent *event)
{
    constexpr int noKey = 0;
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : noKey;
    // If the text is invalid, the cell editor stays open. Only Esc closes it.
    if (!Control::inputError(editor).isEmpty()) {
        if (event->type() == QEvent::FocusOut)
            return false; // doesn't call QStyledItemDelegate::eventFilter(), which would close the editor
        static constexpr int leavingKeys[] = {Qt::Key_Return, Qt::Key_Enter, Qt::Key_Tab,    Qt::Key_Backtab,
                                              Qt::Key_Up,     Qt::Key_Down,  Qt::Key_PageUp, Qt::Key_PageDown};
        const bool isLeavingKey = std::ranges::find(leavingKeys, key) != std::end(leavingKeys);
        if (isLeavingKey)
            return focusFirstInvalidField(viewport); // true, because it finds this editor; so the key is ignored
    }
    const bool isTextField = qobject_cast<QLineEdit *>(editor) || qobject_cast<DropField *>(editor);
    const bool isEnter = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (!isTextField || !isEnter)
        return QStyledItemDelegate::eventFilter(editor, event);
    // Enter closes the cell editor immediately. Qt would do that later, and the next keys would be typed into the old
    // cell.
    Q_EMIT commitData(editor);
    Q_EMIT closeEditor(editor, SubmitModelCache);
    return true;
}

void GridDelegate::setHoveredRow(int row)
{
    if (row == hoveredRow)
        return;
    const int previousRow = hoveredRow;
    hoveredRow = row;
    repaintRow(previousRow);
    repaintRow(hoveredRow);
}

void GridDelegate::repaintRow(int row)
{
    if (row < 0 || !view->model())
        return;
    const QRect firstCell = view->visualRect(view->model()->index(row, 0, view->rootIndex()));
    viewport->update(0, firstCell.top(), viewport->width(), firstCell.height());
}

bool isUnfocusedInvalidCellOpen(const QAbstractItemView *view)
{
    const auto *focused = view->window()->focusWidget();
    // Qt creates cell editors as children of the viewport.
    const auto editors = view->viewport()->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly);
    return std::ranges::any_of(
        editors, [focused](const auto *editor) { return editor != focused && !Control::inputError(editor).isEmpty(); });
}

static constexpr int sortArrowWidth = 7; // in points

static QFont captionFont() { return Theme::boldFont(Theme::Secondary); }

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
    const bool isHovered =
        isEnabled() && sectionsClickable() && rect.contains(viewport()->mapFromGlobal(QCursor::pos()));
    painter->fillRect(rect, Theme::colour(isHovered ? Theme::Hover : Theme::Surface));
    painter->fillRect(QRect(rect.bottomLeft(), QSize(rect.width(), 1)), Theme::colour(Theme::Outline));
    const int gap = Theme::size(Theme::Gap);
    const bool isLastColumn = visualIndex(section) >= count() - 1;
    if (!isLastColumn)
        painter->fillRect(QRect(rect.right(), rect.top() + gap, 1, rect.height() - 2 * gap),
                          Theme::colour(Theme::Line));

    QRect captionArea = rect.adjusted(gap, 0, -gap, 0);
    if (isSortIndicatorShown() && sortIndicatorSection() == section)
        captionArea.setRight(paintSortArrow(painter, captionArea) - gap / 2);

    painter->setFont(captionFont());
    painter->setPen(captionColour(section));
    const QString text = model()->headerData(section, Qt::Horizontal).toString();
    if (maxDisplayedLines == 1) {
        painter->drawText(captionArea, horizontalAlignment(section) | Qt::AlignVCenter,
                          painter->fontMetrics().elidedText(text, Qt::ElideRight, captionArea.width()));
        return;
    }
    // If the caption has too many lines, only the first ones are painted.
    const int height = std::min(painter->boundingRect(captionArea, Qt::TextWordWrap, text).height(),
                                maxDisplayedLines * painter->fontMetrics().lineSpacing());
    captionArea.adjust(0, (captionArea.height() - height) / 2, 0, 0); // centres the lines
    captionArea.setHeight(height);
    painter->drawText(captionArea, horizontalAlignment(section) | Qt::TextWordWrap, text);
}

QColor GridHeader::captionColour(int section) const
{
    if (!isEnabled())
        return Theme::colour(Theme::TextDisabled);
    const auto *table = qobject_cast<QAbstractItemView *>(parentWidget());
    const bool isCurrentColumn = table && selectsSingleCells(table) && table->currentIndex().column() == section;
    return Theme::colour(isCurrentColumn ? Theme::Accent : Theme::TextMuted);
}

// Paints the arrow at the right end of the caption's area, and returns its left edge.
int GridHeader::paintSortArrow(QPainter *painter, const QRect &captionArea) const
{
    const double width = Theme::size(sortArrowWidth), height = width * 0.8;
    const double top = captionArea.center().y() - width / 2 + 1; // almost centred
    const QRectF arrow(captionArea.right() - width, top, width, height);
    const bool pointsUp = sortIndicatorOrder() == Qt::AscendingOrder;
    const double tip = pointsUp ? arrow.top() : arrow.bottom();
    const double base = pointsUp ? arrow.bottom() : arrow.top();
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(Theme::colour(Theme::Accent));
    painter->drawPolygon(QPolygonF{{arrow.left(), base}, {arrow.right(), base}, {arrow.center().x(), tip}});
    painter->restore();
    return int(arrow.left());
}

// Returns the alignment that the model defines for the caption, otherwise that of the first cell below it.
int GridHeader::horizontalAlignment(int section) const
{
    QVariant alignment = model()->headerData(section, Qt::Horizontal, Qt::TextAlignmentRole);
    if (!alignment.isValid())
        alignment = model()->index(0, section).data(Qt::TextAlignmentRole);
    return (alignment.isValid() ? alignment.toInt() : int(Qt::AlignLeft)) & Qt::AlignHorizontal_Mask;
}

int GridHeader::captionWidth(int section) const
{
    const QFontMetrics metrics(captionFont());
    return metrics.horizontalAdvance(model()->headerData(section, Qt::Horizontal).toString()) +
           2 * Theme::size(Theme::Gap) + 1; // one pixel more, because the width of the text is rounded
}

QSize GridHeader::sectionSizeFromContents(int section) const
{
    const int lineHeight = QFontMetrics(captionFont()).lineSpacing();
    return {captionWidth(section) + Theme::size(Theme::Gap + sortArrowWidth),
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
