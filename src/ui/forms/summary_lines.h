#pragma once

#include "ui/theme/label.h"

class QGridLayout;

// What a step holds, told in a few lines: captions beside what they stand for.
QGridLayout *summaryTable(QWidget *content);
ElidedLabel *summaryCaption(const char *textKey);

// Lines of such a table that take no room while they have nothing to say.
class SummaryLines
{
public:
    SummaryLines(QWidget *content, const QList<const char *> &captions);
    void setText(int line, const QString &text, const char *look = "");

private:
    QList<ElidedLabel *> captions, values;
};
