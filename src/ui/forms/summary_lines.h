#pragma once

#include "ui/theme/label.h"

class QGridLayout;

// Creates the table in which a StepPanel summarizes its step: captions in the first column, values in the second.
QGridLayout *createSummaryTable(QWidget *content);
ElidedLabel *createSummaryCaptionLabel(const char *textKey);

// Rows of a createSummaryTable(). A row is hidden while its value is empty.
class SummaryTableRows
{
public:
    SummaryTableRows(QWidget *content, const QList<const char *> &captions);
    void setText(int line, const QString &text, const char *styleClass = "");

private:
    QList<ElidedLabel *> captions, values;
};
