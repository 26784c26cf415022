#pragma once

#include "hotel/bill/signature.h"

#include <QFrame>
#include <QImage>

// What somebody writes on with a pen, a finger or the mouse.
class SignatureField : public QWidget
{
    Q_OBJECT

public:
    explicit SignatureField(QWidget *parent = nullptr);

    bool isEmpty() const { return strokes.isEmpty(); }
    void clear();
    // The ink alone, on a transparent ground.
    QByteArray png() const;

Q_SIGNALS:
    void changed();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    void draw(QPainter &painter) const;

    QList<QPolygonF> strokes;
};

// Where a guest signs, above the bill on their own screen.
class ReportSignWnd : public QFrame
{
    Q_OBJECT

public:
    explicit ReportSignWnd(QWidget *parent);

    void open(const SignAnchor &anchor);

Q_SIGNALS:
    void finished(); // the hotel has the signature

private:
    void saveSignature();

    SignAnchor anchor;
    SignatureField *field;
    QPushButton *okBtn, *clearBtn;
    QLabel *note;
};
