#pragma once

#include <QLabel>

// A text whose lines end with "..." where it lacks room, and is then shown whole as a tip.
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
    QString shown() const;
};

// A caption with a value that is only shown. setText() changes the value.
class TextLabel : public QWidget
{
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText USER true)

public:
    explicit TextLabel(const QString &captionKey = {}, QWidget *parent = nullptr);

    QString text() const { return value->text(); }
    void setText(const QString &text) { value->setText(text); }

    ElidedLabel *const caption;
    ElidedLabel *const value;
};
