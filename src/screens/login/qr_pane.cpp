#include "screens/login/qr_pane.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

QrPane::QrPane(FetchCode fetchCode, std::optional<int> lifetimeSeconds, QrCodeCache cached)
    : fetchCode(std::move(fetchCode))
    , lifetimeSeconds(lifetimeSeconds)
    , cachedCode(std::move(cached)) // a pointer to an optional code, which other panes can share
    , qrCodeImage(new QLabel)
    , progressBar(new QProgressBar)
    , messagePanel(new QWidget)
    , resLabel(new QLabel)
    , resultImg(new QPushButton(icon("refresh"), {})) // despite its name, the button that fetches a new code
{
    const int codeSize = Theme::size(200);
    setFixedSize(codeSize, codeSize);
    constexpr int unknownDuration = 0;
    progressBar->setRange(0, unknownDuration);
    resLabel->setWordWrap(true);
    resLabel->setAlignment(Qt::AlignCenter);
    setText(resultImg, "refurbish" /* "Refresh" */);
    Column{stretch, resLabel, Row{noMargin, stretch, resultImg, stretch}, stretch}.attachTo(messagePanel);
    Column{noMargin, qrCodeImage, progressBar, messagePanel}.attachTo(this);
    connect(resultImg, &QPushButton::clicked, this, &QrPane::getQRCodeImage);
    statusCheckTimer.setSingleShot(true);
    connect(&statusCheckTimer, &QTimer::timeout, this, [this] {
        const std::optional<QRCodeRSDto> &code = *cachedCode;
        if (fetchStatus && code)
            fetchStatus(*code);
    });
    showOnly(progressBar);
}

void QrPane::getQRCodeImage()
{
    stopPolling();
    const std::optional<QRCodeRSDto> &previousCode = *cachedCode;
    if (previousCode && QrCode::isCodeUnexpired(*previousCode, lifetimeSeconds))
        return showCachedCode();
    showOnly(progressBar);
    const auto handleCode = [this](const QRCodeRSDto &code) {
        *cachedCode = code;
        (*cachedCode)->createDatetime = DateUtils::serverTime(); // its lifetime begins now
        showCachedCode();
    };
    fetchCode({pendingReplyContext.get(), handleCode},
              {pendingReplyContext.get(), [this](const Fault &) { showFailure(); }});
}

void QrPane::stopPolling()
{
    // Deletes the previous context, so that its reply is ignored. The next request uses the new one.
    pendingReplyContext = std::make_unique<QObject>();
    statusCheckTimer.stop();
}

void QrPane::showTextInsteadOfCode(const QString &text, NewCodeButton newCodeButton)
{
    resLabel->setText(text);
    resultImg->setVisible(newCodeButton == WithNewCodeButton);
    showOnly(messagePanel);
}

void QrPane::showOnly(QWidget *visibleWidget)
{
    for (auto *widget : std::initializer_list<QWidget *>{qrCodeImage, progressBar, messagePanel})
        widget->setVisible(widget == visibleWidget);
}

void QrPane::showCachedCode()
{
    QPixmap picture;
    const QRCodeRSDto &code = **cachedCode;
    if (!picture.loadFromData(code.qrCodeByte))
        return showFailure();
    // Enlarges small pictures by a whole number, because a blurred code is hard to scan. Others are fitted into the
    // pane.
    const int wholeScaleFactor = width() / picture.width();
    qrCodeImage->setAlignment(Qt::AlignCenter);
    qrCodeImage->setPixmap(wholeScaleFactor > 1
                               ? picture.scaled(picture.size() * wholeScaleFactor)
                               : picture.scaled(size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    showOnly(qrCodeImage);
    Q_EMIT codeDisplayStarted(code);
    if (fetchStatus)
        scheduleStatusCheck();
}

void QrPane::showFailure()
{
    clearCachedCode();
    showTextInsteadOfCode(Language::text("service_error"), WithNewCodeButton);
    Q_EMIT codeRequestFailed();
}
