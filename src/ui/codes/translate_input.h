#pragma once

#include "ui/fields/inputs.h"

// The line edit of a code field. Paints the description of the code beside it. With `hidesCode`, the description covers
// the code unless the field has the focus.
class TranslateInput : public SelectAllInput
{
    Q_OBJECT

public:
    explicit TranslateInput(bool hidesCode = false, QWidget *parent = nullptr);

    // Returns the description that is shown for the code; empty if there is none, or if the code was edited since.
    QString translate() const { return text() == codeOfShownDescription ? description : QString(); }
    void showDescriptionBesideCode(const QString &description);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const bool hidesCode;
    QString codeOfShownDescription, description;
};
