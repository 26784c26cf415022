#include "ui/grids/grid_cells.h"

#include "base/record.h"
#include "ui/fields/drop_field.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/grids/record_model.h"
#include "ui/panels/toast.h"
#include "ui/theme/untrusted_html_document.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QHelpEvent>
#include <QLineEdit>
#include <QMetaProperty>
#include <QPainter>
#include <QScreen>
#include <QTableView>
#include <QToolTip>

namespace {

QVariant editorValue(const QWidget *editor) { return editor->metaObject()->userProperty().read(editor); }

// Returns a list of names with one name per line. Names that are wider than `width` are shortened with "…".
QString elidedNamesAsLines(QString names, const QFontMetrics &metrics, int width)
{
    names.remove(u'\n'); // only the semicolons separate the names
    if (names.isEmpty())
        return names;
    QStringList lines;
    for (const auto &name : names.split(u';'))
        lines.append(metrics.elidedText(name, Qt::ElideRight, width));
    return lines.join(QChar::LineSeparator); // Qt's delegates also use this character instead of "\n"
}

int textMargin() { return Theme::size(Theme::Gap); }

// Returns the area of a document with formatted text in a cell. The document adds a margin of its own, so that the text
// is aligned with the texts of other cells.
QRect richTextRect(const QRect &cell)
{
    const int margin = textMargin() - UntrustedHtmlDocument::margin();
    return cell.adjusted(margin, 0, -margin, 0);
}

} // namespace

GridCellDelegate::GridCellDelegate(QAbstractItemView *view, const RecordModel *records, TableDensity density)
    : GridDelegate(view, density)
    , recordModel(records)
{}

bool GridCellDelegate::hasBranchArrow(const QModelIndex &index) const
{
    return recordModel->isTree && index.column() == 0 && recordModel->isBranch(index.row());
}

QRect GridCellDelegate::branchArrowRect(const QRect &cell, const QModelIndex &index) const
{
    const int arrowWidth = Theme::size(17), leftMargin = Theme::size(4);
    const int indentation = recordModel->level(index.row()) * arrowWidth; // deeper branches are further to the right
    return {cell.x() + leftMargin + indentation, cell.y(), arrowWidth, cell.height()};
}

bool GridCellDelegate::isOnBranchArrow(const QRect &cell, const QModelIndex &index, QPoint point) const
{
    return hasBranchArrow(index) && branchArrowRect(cell, index).contains(point);
}

void GridCellDelegate::initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const
{
    GridDelegate::initStyleOption(option, index);
    if (recordModel->isTree && index.column() == 0)
        option->rect.setLeft(branchArrowRect(option->rect, index).right()); // the text follows the arrow
    // The icon of an editable cell is at its end, as in an input field.
    if (recordModel->columns[index.column()].createEditor)
        option->decorationPosition = QStyleOptionViewItem::Right;
    switch (recordModel->columns[index.column()].kind) {
    case GridColumn::OneNamePerLine:
        option->text = elidedNamesAsLines(option->text, option->fontMetrics, option->rect.width() - 2 * textMargin());
        break;
    case GridColumn::Wrapped:
        option->features |= QStyleOptionViewItem::WrapText;
        break;
    case GridColumn::RichText:
        option->text.clear();
        break;
    case GridColumn::SelectionCheckBox:
        option->features |= QStyleOptionViewItem::HasCheckIndicator;
        option->checkState = option->state & QStyle::State_Selected ? Qt::Checked : Qt::Unchecked;
        break;
    default:
        break;
    }
    // If the text is aligned to the right, the icon is placed directly beside it. At the left edge of the cell, it
    // would seem to belong to the previous column.
    if (!option->icon.isNull() && option->displayAlignment & Qt::AlignRight) {
        const auto contentSize =
            option->widget->style()->sizeFromContents(QStyle::CT_ItemViewItem, option, {}, option->widget);
        option->rect.setLeft(std::max(option->rect.left(), option->rect.right() + 1 - contentSize.width()));
    }
}

QSize GridCellDelegate::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    auto size = GridDelegate::sizeHint(option, index);
    const bool hasSpaceForArrow = recordModel->isTree && index.column() == 0; // also in rows that aren't branches
    if (hasSpaceForArrow) {
        const QRect cellAtOrigin;
        size.rwidth() += branchArrowRect(cellAtOrigin, index).right();
    }
    return size;
}

// Whether the row is a charge or payment of a receivable account (what a company owes the hotel) that no user has
// checked yet. Such an entry can't be transferred, so it is marked with a red dot. Other records don't have the field
// "auditTag".
static bool isUnauditedEntry(const QVariant &row)
{
    constexpr QStringView audited = u"1";
    const auto auditTag = value(row, "auditTag");
    return auditTag.isValid() && auditTag.toString() != audited;
}

void GridCellDelegate::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    GridDelegate::paint(painter, option, index);
    const auto kind = recordModel->columns[index.column()].kind;
    if (kind == GridColumn::RichText)
        paintRichText(painter, option, index);
    if (kind == GridColumn::SelectionCheckBox && isUnauditedEntry(recordModel->row(index.row())))
        paintRedDot(painter, option.rect);
    if (hasBranchArrow(index))
        paintBranchArrow(painter, option.rect, index);
}

void GridCellDelegate::paintRichText(QPainter *painter, const QStyleOptionViewItem &option,
                                     const QModelIndex &index) const
{
    painter->save();
    const auto textArea = richTextRect(option.rect);
    painter->translate(textArea.topLeft());
    UntrustedHtmlDocument(recordModel->text(recordModel->row(index.row()), index.column()), option.font,
                          textArea.width())
        .drawContents(painter, QRectF(QPointF(), textArea.size()));
    painter->restore();
}

void GridCellDelegate::paintRedDot(QPainter *painter, const QRect &cell)
{
    const double diameter = Theme::size(6), rightMargin = diameter / 2;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(Theme::colour(Theme::Error));
    painter->drawEllipse(
        QRectF(cell.right() - rightMargin - diameter, cell.center().y() - diameter / 2, diameter, diameter));
    painter->restore();
}

void GridCellDelegate::paintBranchArrow(QPainter *painter, const QRect &cell, const QModelIndex &index) const
{
    const double halfHeight = Theme::size(4);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(Theme::colour(Theme::TextMuted), Theme::size(1.5), Qt::SolidLine, Qt::RoundCap));
    painter->translate(QRectF(branchArrowRect(cell, index)).center());
    painter->rotate(recordModel->isOpen(index.row()) ? 90 : 0); // the arrow of an open branch points down
    painter->drawPolyline(
        QPolygonF{{-halfHeight / 2, -halfHeight}, {halfHeight / 2, 0}, {-halfHeight / 2, halfHeight}});
    painter->restore();
}

// Returns the position of a tooltip above its cell, so that it covers neither the cell nor the row below.
static QPoint toolTipPosition(const QRect &cell, QSize tip, const QWidget *view)
{
    const QPoint corner = view->mapToGlobal(QPoint(cell.center().x() - tip.width() / 2, cell.top() - tip.height()));
    const QRect screenArea = view->screen()->availableGeometry();
    return {std::clamp(corner.x(), screenArea.left(), std::max(screenArea.left(), screenArea.right() - tip.width())),
            std::max(corner.y(), screenArea.top())};
}

bool GridCellDelegate::helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option,
                                 const QModelIndex &index)
{
    if (event->type() != QEvent::ToolTip || !index.isValid())
        return GridDelegate::helpEvent(event, view, option, index);
    const auto text = index.data().toString();
    const bool isTextCut = option.fontMetrics.horizontalAdvance(text) > option.rect.width() - 2 * textMargin();
    const QString noToolTip;
    QToolTip::showText(event->globalPos(), isTextCut ? text : noToolTip, view);
    // Qt shows the tooltip below the mouse. QTipLabel is Qt's private class for its window, which is moved here.
    const auto windows = QApplication::topLevelWidgets();
    const auto toolTip = std::find_if(windows.begin(), windows.end(),
                                      [](const QWidget *window) { return window->inherits("QTipLabel"); });
    const QRect visiblePartOfCell = option.rect & view->viewport()->rect();
    if (isTextCut && toolTip != windows.end())
        (*toolTip)->move(toolTipPosition(visiblePartOfCell, (*toolTip)->size(), view->viewport()));
    return true;
}

QWidget *GridCellDelegate::createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const
{
    auto *editor = recordModel->columns[index.column()].createEditor(parent, recordModel->row(index.row()));
    if (!editor) // this row can't be edited
        return nullptr;
    editor->setParent(parent);
    // A DropField contains a line edit, which has the focus. When that loses it, the grid isn't notified, and wouldn't
    // close the editor. So a FocusOut event is sent to the field itself.
    if (auto *field = qobject_cast<DropField *>(editor))
        connect(field, &DropField::editingFinished, field, [field] {
            QFocusEvent focusOut(QEvent::FocusOut);
            QCoreApplication::sendEvent(field, &focusOut);
        });
    return editor;
}

// The editor fills the whole cell, even if the cell has an icon.
void GridCellDelegate::updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                                            const QModelIndex &index) const
{
    auto cell = option;
    initStyleOption(&cell, index);
    editor->setGeometry(cell.rect);
}

void GridCellDelegate::setEditorData(QWidget *editor, const QModelIndex &index) const
{
    GridDelegate::setEditorData(editor, index);
    const bool isFilledFirstTime = !editor->property("initialValue").isValid();
    if (isFilledFirstTime)
        editor->setProperty("initialValue", editorValue(editor));
}

// The editor is about to close, so its error is passed to the table. If the user has clicked a button such as Save, the
// button's action finds the error there.
static void passErrorToTable(QWidget *table, const QString &error)
{
    if (error.isEmpty())
        clearFieldError(table);
    else if (table->isVisible())
        rejectFieldAfterLeaving(table, error);
    else // the table was hidden, so it can't show the error itself
        showToast(error, ToastKind::Error);
}

void GridCellDelegate::setModelData(QWidget *editor, QAbstractItemModel *model, const QModelIndex &index) const
{
    if (const auto *field = qobject_cast<DropField *>(editor); field && field->isValidationPending())
        return; // Qt calls this function again when the code is validated: see Grid::saveCodeWhenValidated()
    const auto editedValue = editorValue(editor);
    const auto error = errorAfterLeavingField(editor);
    passErrorToTable(Control::tableOfCellEditor(editor), error);
    // An invalid text is kept. But an invalid date or number would make the cell empty, so the cell keeps its old
    // value.
    const bool isText = editedValue.typeId() == QMetaType::QString;
    if (!error.isEmpty() && !isText)
        return;
    const auto *lineEdit = qobject_cast<QLineEdit *>(editor);
    const bool hasUserTyped = lineEdit && lineEdit->isModified(); // perhaps the same value again
    const bool hasValueChanged = editedValue != editor->property("initialValue");
    // If the user has deleted a number, the cell keeps its old value.
    const bool isEmptyNumber = editedValue.typeId() == QMetaType::Double && std::isnan(editedValue.toDouble());
    if ((hasUserTyped || hasValueChanged) && !isEmptyNumber)
        GridDelegate::setModelData(editor, model, index);
}

QString GridCellDelegate::linkAt(const QRect &cell, const QModelIndex &index, QPoint point) const
{
    if (recordModel->columns[index.column()].kind != GridColumn::RichText)
        return {};
    const auto textArea = richTextRect(cell);
    const QFont gridFont; // the font of the application, which grids don't change
    const UntrustedHtmlDocument document(recordModel->text(recordModel->row(index.row()), index.column()), gridFont,
                                         textArea.width());
    return document.documentLayout()->anchorAt(point - textArea.topLeft());
}

int GridCellDelegate::heightFor(const QModelIndex &index, int width) const
{
    const auto text = index.data().toString();
    const QFontMetrics metrics{QFont()};
    const int textWidth = width - 2 * textMargin();
    const int verticalMargins = Theme::size(8);
    switch (recordModel->columns[index.column()].kind) {
    case GridColumn::OneNamePerLine:
        return (int(text.count(u';')) + 1) * metrics.lineSpacing() + verticalMargins;
    case GridColumn::Wrapped: {
        constexpr int unlimitedHeight = 10000;
        return metrics.boundingRect(0, 0, textWidth, unlimitedHeight, Qt::TextWordWrap, text).height() +
               verticalMargins;
    }
    case GridColumn::RichText: {
        const UntrustedHtmlDocument document(text, QFont(), richTextRect({0, 0, width, 0}).width());
        return int(std::ceil(document.size().height()));
    }
    default:
        return 0;
    }
}

SelectAllHeader::SelectAllHeader(QTableView *view, const RecordModel *records, TableDensity density)
    : GridHeader(view, density)
    , view(view)
    , recordModel(records)
{}

bool SelectAllHeader::areAllRowsSelected() const
{
    return view->selectionModel()->selectedRows().size() == recordModel->rowCount();
}

void SelectAllHeader::paintSection(QPainter *painter, const QRect &rect, int section) const
{
    GridHeader::paintSection(painter, rect, section);
    if (recordModel->columns.value(section).kind != GridColumn::SelectionCheckBox)
        return;
    const bool isChecked = recordModel->rowCount() > 0 && areAllRowsSelected();
    QStyleOptionButton box;
    box.initFrom(view);
    const int boxSize = style()->pixelMetric(QStyle::PM_IndicatorWidth);
    box.rect = {rect.x() + textMargin(), rect.center().y() - boxSize / 2, boxSize, boxSize};
    box.state |= isChecked ? QStyle::State_On : QStyle::State_Off;
    style()->drawPrimitive(QStyle::PE_IndicatorItemViewItemCheck, &box, painter, view);
}

void SelectAllHeader::mouseReleaseEvent(QMouseEvent *event)
{
    const int section = logicalIndexAt(event->pos());
    if (recordModel->columns.value(section).kind != GridColumn::SelectionCheckBox) {
        GridHeader::mouseReleaseEvent(event);
        return;
    }
    if (areAllRowsSelected()) // a click here doesn't sort the rows
        view->clearSelection();
    else
        view->selectAll();
}
