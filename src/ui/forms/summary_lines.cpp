/*
 * Builds a two-column table of captions and values, in which a row is visible only while its value
 * has text. The constructor adds the rows, and setText() later changes them by their index.
 */
#include "ui/forms/summary_lines.h"

#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QGridLayout>

static constexpr int captionColumn = 0, valueColumn = 1;

QGridLayout *createSummaryPanelLayout(QWidget *content)
{
    auto *table = new QGridLayout(content);
    table->setVerticalSpacing(Theme::size(2));
    table->setColumnStretch(valueColumn, 1);
    table->setAlignment(Qt::AlignTop);
    return table;
}

ElidedLabel *createSummaryCaptionLabel(const char *textKey)
{
    auto *label = new ElidedLabel;
    setStyleClass(label, "muted");
    setCaption(label, textKey);
    return label;
}

SummaryPanelRows::SummaryPanelRows(QWidget *content, const QList<const char *> &captionKeys)
{
    auto *table = createSummaryPanelLayout(content);
    for (const auto *captionKey : captionKeys) {
        captions.append(createSummaryCaptionLabel(captionKey));
        values.append(new ElidedLabel);
        // An empty QGridLayout already reports one row, so index 0 of `values` lands in table row
        // 1, index 1 in table row 2, and so on.
        const int tableRow = table->rowCount();
        table->addWidget(captions.last(), tableRow, captionColumn);
        table->addWidget(values.last(), tableRow, valueColumn);
        const int newRow = int(values.size()) - 1;
        setText(newRow, {}); // hides the row until it gets a value
    }
}

// `row` counts from 0 in the order of the caption keys and must be less than their number.
void SummaryPanelRows::setText(int row, const QString &text, const char *styleClass)
{
    values[row]->setText(text);
    setStyleClass(values[row], styleClass);
    values[row]->setVisible(!text.isEmpty());
    captions[row]->setVisible(!text.isEmpty());
}
