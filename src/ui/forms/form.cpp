#include "ui/forms/form.h"

#include "ui/fields/inputs.h"
#include "ui/theme/theme.h"

#include <QWidget>
#include <climits>
#include <numeric>

const FormLayout::Measures FormLayout::fullWidthFormMeasures{
    .paddingLeft = 12, .paddingTop = 24, .paddingRight = 12, .horizontalGap = 16, .verticalGap = 15};

static constexpr double minHorizontalGap = 6; // a preferred gap that is even smaller isn't changed

// Whether the item is hidden. A nested layout is hidden if all its fields are.
static bool isHidden(QLayoutItem *item)
{
    // isHidden() is also true for a new widget whose window hasn't been shown yet. The attribute excludes that case.
    if (const auto *widget = item->widget())
        return widget->isHidden() && widget->testAttribute(Qt::WA_WState_ExplicitShowHide);
    const auto *fields = item->layout();
    if (!fields || fields->count() == 0)
        return false;
    for (int i = 0; i < fields->count(); ++i)
        if (!isHidden(fields->itemAt(i)))
            return false;
    return true;
}

FormLayout::~FormLayout()
{
    // A nested layout removes itself from the list when it is deleted.
    while (!items.isEmpty())
        delete items.takeLast();
}

void FormLayout::addItem(QLayoutItem *item) { items.append(item); }

QLayoutItem *FormLayout::takeAt(int index)
{
    if (index < 0 || index >= items.size())
        return nullptr;
    auto *item = items.takeAt(index);
    pairs.removeIf([item](const CaptionAndField &pair) { return pair.caption == item || pair.field == item; });
    return item;
}

int FormLayout::pairsInCurrentRow() const
{
    return int(std::count_if(pairs.begin(), pairs.end(),
                             [this](const CaptionAndField &pair) { return pair.row == currentRow; }));
}

void FormLayout::addCaptionAndField(QWidget *caption, QWidget *field)
{
    auto *captionItem = addWidgetItem(caption);
    addPair(captionItem, addWidgetItem(field));
}

void FormLayout::addCaptionAndField(QWidget *caption, QLayout *fields)
{
    auto *captionItem = addWidgetItem(caption);
    addChildLayout(fields);
    addItem(fields);
    addPair(captionItem, fields);
}

QLayoutItem *FormLayout::addWidgetItem(QWidget *widget)
{
    if (!widget)
        return nullptr;
    addChildWidget(widget);
    addItem(new QWidgetItem(widget));
    return items.last();
}

void FormLayout::addPair(QLayoutItem *caption, QLayoutItem *field)
{
    pairs.append({caption, field, currentRow, pairsInCurrentRow()});
    invalidate();
}

FormLayout::ColumnWidths FormLayout::preferredColumnWidths() const
{
    // The widths include hidden fields and captions, so that the others don't move when they appear.
    const auto preferredWidth = [](QLayoutItem *item) {
        const auto *widget = item->widget();
        return widget ? std::max(widget->sizeHint().width(), widget->minimumWidth()) : item->sizeHint().width();
    };
    const auto limitedCaptionWidth = [this](int fullWidth) {
        if (const auto fixedWidth = measures.headerWidth)
            return Theme::size(*fixedWidth);
        const bool hasLimit = measures.maxHeaderWidth > 0;
        return hasLimit ? std::min(fullWidth, Theme::size(measures.maxHeaderWidth)) : fullWidth;
    };
    int columnCount = 0; // a field without a caption takes a whole row, and isn't in a column
    for (const auto &pair : pairs)
        if (pair.caption)
            columnCount = std::max(columnCount, pair.column + 1);
    ColumnWidths widths;
    widths.gap = Theme::size(measures.horizontalGap);
    widths.captions = widths.fields = widths.fullCaptions = QList<int>(columnCount, 0);
    for (const auto &pair : pairs) {
        if (!pair.caption)
            continue;
        auto &fullCaptionWidth = widths.fullCaptions[pair.column];
        fullCaptionWidth = std::max(fullCaptionWidth, preferredWidth(pair.caption));
        widths.captions[pair.column] = limitedCaptionWidth(fullCaptionWidth);
        auto &fieldWidth = widths.fields[pair.column];
        fieldWidth = std::max(fieldWidth, preferredWidth(pair.field));
    }
    return widths;
}

// If a row has fewer fields than others, its last field may also use the empty columns beside it. Returns the width of
// the widest field that can't do that.
int FormLayout::widestSingleColumnField(int columnCount) const
{
    int widest = 0;
    for (qsizetype i = 0; i < pairs.size(); ++i) {
        const bool isInLastColumn = pairs[i].column == columnCount - 1;
        const bool isFollowedByField = i + 1 < pairs.size() && pairs[i + 1].row == pairs[i].row;
        const bool hasEmptyColumnBeside = !isInLastColumn && !isFollowedByField;
        if (pairs[i].caption && !hasEmptyColumnBeside)
            widest = std::max(widest, pairs[i].field->sizeHint().width());
    }
    return widest;
}

// Makes the gaps smaller, because the fields need `missingWidth` more. Returns the width that the fields gain.
int FormLayout::shrinkGaps(ColumnWidths &widths, int missingWidth)
{
    const int gapCount = widths.gapCount(), preferredGap = widths.gap;
    const int minGap = std::min(preferredGap, Theme::size(minHorizontalGap));
    const int missingWidthPerGap = (missingWidth + gapCount - 1) / gapCount; // rounded up
    widths.gap = std::max(minGap, preferredGap - missingWidthPerGap);
    return gapCount * (preferredGap - widths.gap);
}

// Makes shortened captions wider, up to twice their normal limit. If there is no limit, they already have their full
// width. Returns the used part of `spareWidth`.
int FormLayout::widenCaptions(ColumnWidths &widths, int spareWidth) const
{
    int usedWidth = 0;
    for (int i = 0; i < widths.captions.size(); ++i) {
        const int maxCaptionWidth = std::min(widths.fullCaptions[i], 2 * Theme::size(measures.maxHeaderWidth));
        const int remainingWidth = std::max(0, spareWidth - usedWidth);
        const int addedWidth = std::clamp(maxCaptionWidth - widths.captions[i], 0, remainingWidth);
        widths.captions[i] += addedWidth;
        usedWidth += addedWidth;
    }
    return usedWidth;
}

// Ignores long texts, because they can be wrapped.
int FormLayout::widestFieldExceptLongTexts() const
{
    int widest = 0;
    for (const auto &pair : pairs)
        if (pair.caption && !qobject_cast<const TextAreaCanEnter *>(pair.field->widget()))
            widest = std::max(widest, pair.field->sizeHint().width());
    return widest;
}

FormLayout::ColumnWidths FormLayout::calculateColumnWidths(int width) const
{
    const bool isWidthKnown = width > 0;
    const bool fillsWidth = measures.paddingRight && isWidthKnown; // without this padding, fields aren't stretched
    auto result = preferredColumnWidths();
    const int columnCount = int(result.fields.size());
    const int padding = Theme::size(measures.paddingLeft) + Theme::size(measures.paddingRight.value_or(0));
    const int widthOfCaptions = std::accumulate(result.captions.begin(), result.captions.end(), 0);
    int widthOfAllFields = width - padding - result.gapCount() * result.gap - widthOfCaptions;
    // The gaps get smaller only for fields that can't extend into empty columns.
    const int widthForSingleColumnFields = columnCount * widestSingleColumnField(columnCount);
    const int missingWidth = widthForSingleColumnFields - widthOfAllFields; // negative if there is space left
    if (fillsWidth && missingWidth > 0)
        widthOfAllFields += shrinkGaps(result, missingWidth);
    const bool haveCaptionsFixedWidth = measures.headerWidth.has_value();
    if (!haveCaptionsFixedWidth) {
        // The captions get wider only if every field can still be as wide as the widest one.
        const int widthForWidestFields = columnCount * widestFieldExceptLongTexts();
        const int spareWidth = isWidthKnown ? widthOfAllFields - widthForWidestFields : INT_MAX;
        widthOfAllFields -= widenCaptions(result, spareWidth);
    }
    if (fillsWidth && columnCount > 0)
        result.fields.fill(std::max(0, widthOfAllFields / columnCount));
    if (measures.bodyWidth)
        result.fields.fill(Theme::size(*measures.bodyWidth));
    return result;
}

static int heightOfItem(QLayoutItem *item, int width)
{
    return item->hasHeightForWidth() ? item->heightForWidth(width) : item->sizeHint().height();
}

// Returns the height of the highest field or caption; 0 if all fields of the row are hidden.
int FormLayout::heightOfRow(qsizetype firstPair, qsizetype endPair, int rowWidth, const ColumnWidths &widths) const
{
    int height = 0;
    for (auto i = firstPair; i < endPair; ++i) {
        const auto &pair = pairs[i];
        // Unlike isHidden(), this can also be true for a new widget that Qt hasn't shown yet.
        const bool isFieldHidden = pair.field->isEmpty();
        if (isFieldHidden)
            continue;
        const int fieldWidth = pair.caption ? widths.fields[pair.column] : rowWidth;
        height = std::max(height, heightOfItem(pair.field, fieldWidth));
        if (pair.caption)
            height = std::max(height, pair.caption->sizeHint().height());
    }
    return height;
}

int FormLayout::measureOrArrange(const QRect &rect, Task task) const
{
    const auto widths = calculateColumnWidths(rect.width());
    const int left = rect.x() + Theme::size(measures.paddingLeft);
    const int rowWidth =
        rect.width() - Theme::size(measures.paddingLeft) - Theme::size(measures.paddingRight.value_or(0));
    int y = rect.y() + Theme::size(measures.paddingTop);
    qsizetype first = 0; // the first pair of the row
    while (first < pairs.size()) {
        qsizetype end = first;
        while (end < pairs.size() && pairs[end].row == pairs[first].row)
            ++end;
        const int height = heightOfRow(first, end, rowWidth, widths);
        if (task == Arrange)
            arrangeRow(first, end, {left, y, rowWidth, height}, widths);
        if (height > 0)
            y += height + Theme::size(measures.verticalGap);
        first = end;
    }
    return y - rect.y(); // includes the gap below the last row
}

void FormLayout::arrangeRow(qsizetype firstPair, qsizetype endPair, const QRect &rowRect,
                            const ColumnWidths &widths) const
{
    int x = rowRect.x();
    for (auto i = firstPair; i < endPair; ++i) {
        const auto &pair = pairs[i];
        if (!pair.caption) {
            pair.field->setGeometry(rowRect);
            continue;
        }
        // The field is aligned like its caption.
        const auto topOfItem = [&rowRect, alignment = pair.caption->alignment()](int itemHeight) {
            const int freeHeight = rowRect.height() - itemHeight;
            if (alignment & Qt::AlignTop)
                return rowRect.y();
            if (alignment & Qt::AlignBottom)
                return rowRect.y() + freeHeight;
            return rowRect.y() + freeHeight / 2;
        };
        const int captionWidth = widths.captions[pair.column], captionHeight = pair.caption->sizeHint().height();
        pair.caption->widget()->setGeometry(x, topOfItem(captionHeight), captionWidth, captionHeight);

        const int columnWidth = widths.fields[pair.column];
        const int fieldX = x + captionWidth + widths.gap;
        int fieldWidth = columnWidth;
        // The last field of a row may extend into the empty space beside it. Long texts and fields that stretch use all
        // of it.
        const bool isLastInRow = i == endPair - 1;
        if (isLastInRow) {
            const int remainingWidth = rowRect.x() + rowRect.width() - fieldX;
            const auto *widget = pair.field->widget();
            const bool stretches = widget && widget->sizePolicy().horizontalStretch() > 0;
            const bool usesRemainingWidth = stretches || qobject_cast<const TextAreaCanEnter *>(widget);
            const int neededWidth = std::min(pair.field->sizeHint().width(), remainingWidth);
            fieldWidth = std::max(columnWidth, usesRemainingWidth ? remainingWidth : neededWidth);
        }
        const int fieldHeight = heightOfItem(pair.field, columnWidth); // heightOfRow() uses this width, too
        pair.field->setGeometry({fieldX, topOfItem(fieldHeight), fieldWidth, fieldHeight});
        x = fieldX + columnWidth + widths.gap;
    }
}

QSize FormLayout::sizeHint() const
{
    constexpr int unknownWidth = 0;
    const auto widths = calculateColumnWidths(unknownWidth);
    // Must be rounded in the same way as in calculateColumnWidths(). Otherwise, the captions may be one pixel too
    // narrow, and be shortened with "…".
    const int horizontalPadding = Theme::size(measures.paddingLeft) + Theme::size(measures.paddingRight.value_or(0));
    int width = horizontalPadding;
    for (int column = 0; column < widths.fields.size(); ++column) {
        const int gapBeforeCaption = column == 0 ? 0 : widths.gap;
        width += gapBeforeCaption + widths.captions[column] + widths.gap + widths.fields[column];
    }
    for (const auto &pair : pairs)
        if (!pair.caption)
            width = std::max(width, horizontalPadding + pair.field->sizeHint().width());
    return {width, heightForWidth(width)};
}

void FormLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    // Captions appear and disappear with their fields. Qt calls this function after a field was shown or hidden.
    for (const auto &pair : std::as_const(pairs))
        if (pair.caption && isHidden(pair.caption) != isHidden(pair.field))
            pair.caption->widget()->setHidden(isHidden(pair.field));
    measureOrArrange(rect, Arrange);
}
