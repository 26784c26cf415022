#pragma once

#include "ui/forms/button_bar.h"

#include <QVariant>

// Chooses a guest's sex from the rows of its code table, named in the user's language.
class SexButtonBar : public ButtonBar
{
    Q_OBJECT
    Q_PROPERTY(QString code READ code WRITE setCode USER true)

public:
    explicit SexButtonBar(QWidget *parent = nullptr);
    void setRows(const QVariantList &rows);

    QString code() const;
    void setCode(const QString &code);
    // Stands for a code that isn't known; without one, the first does.
    QString fallbackCode;
    // Without a code none is chosen.
    bool allowsNoSelection = false;

private:
    void updateTexts();

    QVariantList rows;
};
