#pragma once

#include <QLabel>

// A label that shortens lines with "…" if there isn't enough space. The tooltip then shows the full text.
class ElidedLabel : public QLabel
{
    Q_OBJECT

public:
    using QLabel::QLabel;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;
    bool event(QEvent *event) override;

private:
    QString elidedText() const;
};

// A caption with a value beside it. The user can't edit the value; the program sets it with setText().
class TextLabel : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText USER true)

public:
    explicit TextLabel(const QString &captionKey = {}, QWidget *parent = nullptr);

    QString text() const { return value->text(); }
    void setText(const QString &text) { value->setText(text); }

    ElidedLabel *const captionLabel;
    ElidedLabel *const value;
};
