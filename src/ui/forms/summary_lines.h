#pragma once

#include "ui/theme/label.h"

class QGridLayout;

// Creates the table in which a StepPanel summarizes its step: captions in the first column, values in the second.
QGridLayout *createSummaryPanelLayout(QWidget *content);
ElidedLabel *createSummaryCaptionLabel(const char *textKey);

// The rows of such a table. A row is hidden while its value is empty.
class SummaryPanelRows
{
public:
    SummaryPanelRows(QWidget *content, const QList<const char *> &captionKeys);
    void setText(int row, const QString &text, const char *styleClass = "");

private:
    QList<ElidedLabel *> captions, values;
};
