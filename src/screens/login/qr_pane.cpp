#include "screens/login/qr_pane.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

QrPane::QrPane(Fetch fetch, std::optional<int> seconds, Kept kept)
    : fetch(std::move(fetch))
    , seconds(seconds)
    , kept(std::move(kept))
    , qrCodeImage(new QLabel)
    , resLabel(new QLabel)
    , progressBar(new QProgressBar)
    , resultImg(new QPushButton(icon("refresh"), {}))
    , result(new QWidget)
{
    const int size = Theme::size(200);
    setFixedSize(size, size);
    progressBar->setRange(0, 0);
    resLabel->setWordWrap(true);
    resLabel->setAlignment(Qt::AlignCenter);
    setText(resultImg, "refurbish");
    Column{stretch, resLabel, Row{noMargin, stretch, resultImg, stretch}, stretch}.attachTo(result);
    Column{noMargin, qrCodeImage, progressBar, result}.attachTo(this);
    connect(resultImg, &QPushButton::clicked, this, &QrPane::getQRCodeImage);
    pause.setSingleShot(true);
    connect(&pause, &QTimer::timeout, this, [this] {
        if (ask && *this->kept)
            ask(**this->kept);
    });
    show(progressBar);
}

void QrPane::getQRCodeImage()
{
    stop();
    if (*kept && QrCode::isUsable(**kept, seconds))
        return showCode();
    show(progressBar);
    const auto take = [this](const QRCodeRSDto &code) {
        *kept = code;
        (*kept)->createDatetime = DateUtils::serverTime();
        showCode();
    };
    fetch({asking.get(), take}, {asking.get(), [this](const Fault &) { fail(); }});
}

void QrPane::stop()
{
    asking = std::make_unique<QObject>();
    pause.stop();
}

void QrPane::showResult(const QString &text, bool isOver)
{
    resLabel->setText(text);
    resultImg->setVisible(isOver);
    show(result);
}

void QrPane::show(QWidget *part)
{
    for (auto *one : std::initializer_list<QWidget *>{qrCodeImage, progressBar, result})
        one->setVisible(one == part);
}

void QrPane::showCode()
{
    QPixmap picture;
    if (!picture.loadFromData((*kept)->qrCodeByte))
        return fail();
    // Whole dots only: a blurred code is hard to scan.
    const int times = std::max(1, width() / picture.width());
    qrCodeImage->setAlignment(Qt::AlignCenter);
    qrCodeImage->setPixmap(times > 1 ? picture.scaled(picture.size() * times)
                                     : picture.scaled(size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    show(qrCodeImage);
    Q_EMIT shown(**kept);
    if (ask)
        askAgain();
}

void QrPane::fail()
{
    forget();
    showResult(Language::text("service_error"));
    Q_EMIT failed();
}
