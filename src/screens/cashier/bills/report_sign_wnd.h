#pragma once

#include "hotel/bill/signature.h"

#include <QFrame>
#include <QImage>

// The field in which the guest draws the signature.
class SignatureField : public QWidget
{
    Q_OBJECT

public:
    explicit SignatureField(QWidget *parent = nullptr);

    bool isEmpty() const { return strokes.isEmpty(); }
    void clear();
    // Returns the signature as an image with a transparent background and without empty margins.
    QByteArray png() const;

Q_SIGNALS:
    void strokeCountChanged(); // when the guest begins a stroke, or when all are cleared

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    void drawStrokes(QPainter &painter) const;

    QList<QPolygonF> strokes;
};

// The box above the bill on the guest's screen, with the SignatureField and its buttons.
class ReportSignWnd : public QFrame
{
    Q_OBJECT

public:
    // `billName` tells the receptionist which signature is missing.
    ReportSignWnd(const QString &billName, QWidget *parent);

    void open(const SignaturePlaceholderParameters &placeholder);

Q_SIGNALS:
    void signatureStored(); // emitted after the server has stored the signature

private:
    void saveSignature();
    void handleSaveResult(bool isSaved);

    const QString billName;
    SignaturePlaceholderParameters signaturePlaceholderParameters;
    SignatureField *signatureField;
    QPushButton *okBtn, *clearBtn;
    QLabel *errorLabel;
};
