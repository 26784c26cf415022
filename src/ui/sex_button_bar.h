#pragma once

#include "ui/button_bar.h"

#include <QVariant>

// Chooses a guest's sex from the rows of its code table, named in the user's language.
class SexButtonBar : public ButtonBar
{
    Q_OBJECT

public:
    explicit SexButtonBar(QWidget *parent = nullptr);
    void setRows(const QVariantList &rows);

private:
    void name();

    QVariantList rows;
};
