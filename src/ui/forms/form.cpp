#include "ui/forms/form.h"

#include "ui/fields/inputs.h"
#include "ui/theme/theme.h"

#include <QWidget>
#include <climits>
#include <numeric>

const FormLayout::Measures FormLayout::fullWidthFormMeasures{
    .paddingLeft = 12, .paddingTop = 24, .paddingRight = 12, .horizontalGap = 16, .verticalGap = 15};

static constexpr double minHorizontalGap = 6;

// Whether the item is hidden. A nested layout is hidden if all its fields are.
static bool isHidden(QLayoutItem *item)
{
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

void FormLayout::addCaptionAndField(QWidget *caption, QWidget *field, QLayout *fields)
{
    const auto add = [this](QWidget *widget) {
        addChildWidget(widget);
        addItem(new QWidgetItem(widget));
        return items.last();
    };
    CaptionAndField pair{nullptr, nullptr, currentRow, pairsInCurrentRow()};
    if (caption)
        pair.caption = add(caption);
    if (field) {
        pair.field = add(field);
    } else {
        addChildLayout(fields);
        addItem(fields);
        pair.field = fields;
    }
    pairs.append(pair);
    invalidate();
}

FormLayout::ColumnWidths FormLayout::calculateColumnWidths(int width) const
{
    const auto scaled = [](double points) { return Theme::size(points); };
    ColumnWidths result;
    QList<int> fullCaptionWidths; // the widths that the captions need to be shown in full
    for (const auto &pair : pairs) {
        if (!pair.caption)
            continue;
        while (result.captions.size() <= pair.column) {
            result.captions.append(0);
            result.fields.append(0);
            fullCaptionWidths.append(0);
        }
        // The widths include hidden fields and captions, so that the others don't move when they appear.
        const auto preferredWidth = [](QLayoutItem *item) {
            const auto *widget = item->widget();
            return widget ? std::max(widget->sizeHint().width(), widget->minimumWidth()) : item->sizeHint().width();
        };
        fullCaptionWidths[pair.column] = std::max(fullCaptionWidths[pair.column], preferredWidth(pair.caption));
        auto &captionWidth = result.captions[pair.column];
        captionWidth = fullCaptionWidths[pair.column];
        if (measures.maxHeaderWidth > 0)
            captionWidth = std::min(captionWidth, scaled(measures.maxHeaderWidth));
        if (measures.headerWidth)
            captionWidth = scaled(*measures.headerWidth);
        auto &fieldWidth = result.fields[pair.column];
        fieldWidth = std::max(fieldWidth, preferredWidth(pair.field));
    }
    const int columns = int(result.fields.size());
    int availableWidth = width - scaled(measures.paddingLeft) - scaled(measures.paddingRight.value_or(0)) -
                         (2 * columns - 1) * scaled(measures.horizontalGap) -
                         std::accumulate(result.captions.begin(), result.captions.end(), 0);
    // All fields get the width of the widest one. Long texts are ignored, because they can be wrapped.
    int widestField = 0;
    for (const auto &pair : pairs)
        if (pair.caption && !qobject_cast<const TextAreaCanEnter *>(pair.field->widget()))
            widestField = std::max(widestField, pair.field->sizeHint().width());
    result.gap = scaled(measures.horizontalGap);
    // If a row has fewer fields than others, its last field may also use the empty columns beside it.
    int widestSingleColumnField = 0;
    for (qsizetype i = 0; i < pairs.size(); ++i)
        if (pairs[i].caption && (pairs[i].column == columns - 1 || pairs.value(i + 1).row == pairs[i].row))
            widestSingleColumnField = std::max(widestSingleColumnField, pairs[i].field->sizeHint().width());
    if (const int missingWidth = columns * widestSingleColumnField - availableWidth;
        measures.paddingRight && width > 0 && missingWidth > 0) {
        const int gaps = 2 * columns - 1, preferredGap = result.gap;
        result.gap =
            std::max(std::min(preferredGap, scaled(minHorizontalGap)), preferredGap - (missingWidth + gaps - 1) / gaps);
        availableWidth += gaps * (preferredGap - result.gap);
    }
    if (!measures.headerWidth) {
        int spareWidth = width > 0 ? availableWidth - columns * widestField : INT_MAX;
        for (int i = 0; i < columns; ++i) {
            const int maxCaptionWidth = std::min(fullCaptionWidths[i], 2 * scaled(measures.maxHeaderWidth));
            const int addedWidth = std::clamp(maxCaptionWidth - result.captions[i], 0, std::max(0, spareWidth));
            result.captions[i] += addedWidth;
            availableWidth -= addedWidth;
            spareWidth -= addedWidth;
        }
    }
    if (measures.paddingRight && columns > 0 && width > 0)
        result.fields.fill(std::max(0, availableWidth / columns));
    if (measures.bodyWidth)
        result.fields.fill(scaled(*measures.bodyWidth));
    return result;
}

int FormLayout::measureOrArrange(const QRect &rect, bool movesWidgets) const
{
    const auto [captionWidths, fieldWidths, gap] = calculateColumnWidths(rect.width());
    const int left = rect.x() + Theme::size(measures.paddingLeft);
    int y = rect.y() + Theme::size(measures.paddingTop);
    for (qsizetype first = 0, end = 0; first < pairs.size(); first = end) {
        const auto heightOf = [](QLayoutItem *item, int width) {
            return item->hasHeightForWidth() ? item->heightForWidth(width) : item->sizeHint().height();
        };
        const int fullWidth =
            rect.width() - Theme::size(measures.paddingLeft) - Theme::size(measures.paddingRight.value_or(0));
        int height = 0;
        for (end = first; end < pairs.size() && pairs[end].row == pairs[first].row; ++end) {
            const auto &pair = pairs[end];
            if (pair.field->isEmpty())
                continue;
            height = std::max(height, heightOf(pair.field, pair.caption ? fieldWidths[pair.column] : fullWidth));
            if (pair.caption)
                height = std::max(height, pair.caption->sizeHint().height());
        }
        if (movesWidgets) {
            int x = left;
            for (auto i = first; i < end; ++i) {
                const auto &[caption, field, row, column] = pairs[i];
                if (!caption) {
                    field->setGeometry({left, y, fullWidth, height});
                    continue;
                }
                const int fieldHeight = heightOf(field, fieldWidths[column]);
                const int captionHeight = caption->sizeHint().height();
                const auto topOffset = [height, side = caption->alignment()](int captionHeight) {
                    return side & Qt::AlignTop      ? 0
                           : side & Qt::AlignBottom ? height - captionHeight
                                                    : (height - captionHeight) / 2;
                };
                caption->widget()->setGeometry(x, y + topOffset(captionHeight), captionWidths[column], captionHeight);
                int width = fieldWidths[column];
                // The last field of a row may extend into the empty space beside it. Long texts and fields that stretch
                // use all of it.
                if (const int remainingWidth = left + fullWidth - x - captionWidths[column] - gap; i == end - 1) {
                    const auto *widget = field->widget();
                    const bool stretches = widget && widget->sizePolicy().horizontalStretch() > 0;
                    const bool usesRemainingWidth = stretches || qobject_cast<const TextAreaCanEnter *>(widget);
                    width = std::max(width, usesRemainingWidth ? remainingWidth
                                                               : std::min(field->sizeHint().width(), remainingWidth));
                }
                field->setGeometry({x + captionWidths[column] + gap, y + topOffset(fieldHeight), width, fieldHeight});
                x += captionWidths[column] + fieldWidths[column] + 2 * gap;
            }
        }
        if (height > 0)
            y += height + Theme::size(measures.verticalGap);
    }
    return y - rect.y();
}

QSize FormLayout::sizeHint() const
{
    const auto [captionWidths, fieldWidths, gap] = calculateColumnWidths(0);
    // Must be rounded in the same way as in calculateColumnWidths(). Otherwise, the captions may be one pixel too
    // narrow, and be shortened with "…".
    const int horizontalPadding = Theme::size(measures.paddingLeft) + Theme::size(measures.paddingRight.value_or(0));
    int width = horizontalPadding;
    for (int i = 0; i < fieldWidths.size(); ++i)
        width += captionWidths[i] + fieldWidths[i] + (i ? 2 : 1) * gap;
    for (const auto &pair : pairs)
        if (!pair.caption)
            width = std::max(width, horizontalPadding + pair.field->sizeHint().width());
    return {width, heightForWidth(width)};
}

void FormLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    for (const auto &pair : std::as_const(pairs))
        if (pair.caption && isHidden(pair.caption) != isHidden(pair.field))
            pair.caption->widget()->setHidden(isHidden(pair.field));
    measureOrArrange(rect, true);
}
