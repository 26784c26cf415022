#pragma once

#include "ui/fields/inputs.h"

// A line in which a code is typed. Its description stands beside the code, or in its place while the line has no focus.
class TranslateInput : public SelectAllInput
{
    Q_OBJECT

public:
    explicit TranslateInput(bool hidesCode = false, QWidget *parent = nullptr);

    // The description of the text, empty for an unknown code.
    QString translate() const { return text() == translated ? description : QString(); }
    void setTranslate(const QString &description);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const bool hidesCode;
    QString translated, description;
};
