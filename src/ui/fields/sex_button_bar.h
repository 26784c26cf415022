#pragma once

#include "ui/forms/single_choice_button_bar.h"

#include <QVariant>

// Buttons to select the sex of a guest. There is a button for each row of the hotel's code table.
class SexButtonBar : public SingleChoiceButtonBar
{
    Q_OBJECT
    Q_PROPERTY(QString code READ code WRITE setCode USER true)

public:
    explicit SexButtonBar(QWidget *parent = nullptr);
    void setCodeRows(const QVariantList &rows);

    QString code() const;
    void setCode(const QString &code);
    // If setCode() gets an unknown code, this code is selected. If this is empty, the first button is selected.
    QString unknownCodeReplacement;
    bool allowsNoSelection = false;

private:
    void updateTexts();

    QVariantList codeRows;
};
