#include "screens/cashier/bills/report_sign_wnd.h"

#include "app/window/notice_bar.h"
#include "hotel/staff/session.h"
#include "ui/forms/layout.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme.h"

#include <QBuffer>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QPushButton>

SignatureField::SignatureField(QWidget *parent)
    : QWidget(parent)
{
    setCursor(Qt::CrossCursor);
}

void SignatureField::clear()
{
    strokes.clear();
    update();
    Q_EMIT strokeCountChanged();
}

void SignatureField::drawStrokes(QPainter &painter) const
{
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Theme::colour(Theme::Text), Theme::size(3), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    for (const auto &stroke : strokes) {
        if (stroke.size() > 1)
            painter.drawPolyline(stroke);
        else
            painter.drawPoint(stroke.first());
    }
}

QByteArray SignatureField::png() const
{
    constexpr int margin = 3; // half of the line's width, with a reserve for large screens
    QRectF strokesArea;
    for (const auto &stroke : strokes)
        strokesArea |= stroke.boundingRect().adjusted(-margin, -margin, margin, margin);
    const auto imageArea = strokesArea.toAlignedRect() & rect();
    QImage image(imageArea.size(), QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.translate(-imageArea.topLeft());
    drawStrokes(painter);
    painter.end();
    QByteArray content;
    QBuffer file(&content);
    image.save(&file, "PNG");
    return content;
}

void SignatureField::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Theme::colour(Theme::Surface));
    const int signatureLineY = height() * 3 / 4, lineMargin = width() / 12;
    painter.fillRect(lineMargin, signatureLineY, width() - 2 * lineMargin, 1, Theme::colour(Theme::Line));
    drawStrokes(painter);
}

void SignatureField::mousePressEvent(QMouseEvent *event)
{
    strokes.append(QPolygonF{event->position()});
    update();
    Q_EMIT strokeCountChanged();
}

void SignatureField::mouseMoveEvent(QMouseEvent *event)
{
    if (strokes.isEmpty() || !event->buttons())
        return;
    strokes.last().append(event->position());
    update();
}

ReportSignWnd::ReportSignWnd(const QString &billName, QWidget *parent)
    : QFrame(parent)
    , billName(billName)
    , signatureField(new SignatureField)
    , okBtn(createPushButton("sure", this, [this] { saveSignature(); }))
    , clearBtn(new QPushButton)
    , errorLabel(new QLabel)
{
    setStyleClass(this, "card");
    hide();
    setStyleClass(okBtn, "primary");
    setText(clearBtn, "clear");
    auto *caption = new QLabel;
    setText(caption, "sign_here");
    setStyleClass(caption, "title");
    setStyleClass(errorLabel, "error");
    setText(errorLabel, "sign_not_saved");
    signatureField->setFixedSize(Theme::size(520), Theme::size(220));
    Column{caption, signatureField, errorLabel,
           Row{createPushButton("close_label", this, [this] { hide(); }), stretch, clearBtn, okBtn}}
        .attachTo(this);

    connect(signatureField, &SignatureField::strokeCountChanged, this, [this] {
        okBtn->setEnabled(!signatureField->isEmpty());
        clearBtn->setEnabled(!signatureField->isEmpty());
        errorLabel->hide();
    });
    connect(clearBtn, &QPushButton::clicked, signatureField, &SignatureField::clear);
}

void ReportSignWnd::open(const SignaturePlaceholderParameters &placeholder)
{
    signaturePlaceholderParameters = placeholder; // always on the same bill, which may have been loaded again
    if (isVisible()) {                            // keeps what the guest has already drawn
        raise();
        return;
    }
    signatureField->clear(); // also disables the buttons
    adjustSize();
    move((parentWidget()->width() - width()) / 2, (parentWidget()->height() - height()) / 2);
    show();
    raise();
}

// Notifies the receptionist of an error, too, because this window may close before the guest can try again.
void ReportSignWnd::saveSignature()
{
    setEnabled(false);
    const auto handleResult = [signatureBox = QPointer(this), billName = billName](const QString &error,
                                                                                   const QString & /* title */) {
        const bool isSaved = error.isEmpty();
        const QList<NoticeBar::Answer> noAnswers;
        if (isSaved)
            NoticeBar::removeNotice(billName); // an earlier attempt may have failed
        else
            NoticeBar::showNotice(billName, billName + ": " + error, noAnswers, NoticeBar::WaitingGuest);
        if (signatureBox)
            signatureBox->handleSaveResult(isSaved);
    };
    storeSignature(signatureField->png(), signaturePlaceholderParameters,
                   {UserManager::sessionContext(), handleResult});
}

// If the server can't store the signature, the strokes remain, so that the guest can save them again.
void ReportSignWnd::handleSaveResult(bool isSaved)
{
    setEnabled(true);
    errorLabel->setVisible(!isSaved);
    if (!isSaved)
        return;
    hide();
    Q_EMIT signatureStored();
}
