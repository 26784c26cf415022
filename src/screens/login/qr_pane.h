#pragma once

#include "base/callback.h"
#include "hotel/staff/messaging_account.h"

#include <QTimer>
#include <QWidget>

class QLabel;
class QProgressBar;
class QPushButton;

// A code that is scanned with the phone: it is fetched, shown while it holds, and watched until the phone has answered.
// Nothing of it keeps anybody from working elsewhere.
class QrPane : public QWidget
{
    Q_OBJECT

public:
    using FetchCode = std::function<void(const Callback<QRCodeRSDto> &code, const Callback<Fault> &failure)>;
    using SharedCode = std::shared_ptr<std::optional<QRCodeRSDto>>;

    // A kept code is shown again for so many seconds; without them as long as it says itself.
    explicit QrPane(FetchCode fetch, std::optional<int> seconds = {},
                    SharedCode kept = std::make_shared<SharedCode::element_type>());

    // Asks the server what became of the code; its answer calls askAgain() or ends it.
    std::function<void(const QRCodeRSDto &code)> fetchStatus;
    void scheduleStatusCheck(std::chrono::milliseconds after = QrCode::pollInterval) { statusCheckTimer.start(after); }

    void getQRCodeImage();
    void stop();
    void discardCode() { cachedCode->reset(); }
    // The next one that is shown is new; this one is still asked about.
    void expireCode()
    {
        if (*cachedCode)
            (*cachedCode)->createDatetime = {};
    }
    // In place of the code; an outdated one can be refreshed.
    void showResult(const QString &text, bool isOver = true);

Q_SIGNALS:
    void codeShown(const QRCodeRSDto &code);
    void failed();

private:
    void showPart(QWidget *part);
    void showCode();
    void showFailure();

    const FetchCode fetch;
    const std::optional<int> lifetimeSeconds;
    const SharedCode cachedCode;
    std::unique_ptr<QObject> requestOwner; // owns the answer that is out
    QTimer statusCheckTimer;
    QLabel *qrCodeImage, *resLabel;
    QProgressBar *progressBar;
    QPushButton *resultImg;
    QWidget *result;
};
