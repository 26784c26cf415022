#pragma once

#include "base/callback.h"
#include "hotel/staff/messaging_account.h"

#include <QTimer>
#include <QWidget>

class QLabel;
class QProgressBar;
class QPushButton;

// Shows a QR code for the user's phone. Fetches the code, and then polls the server until the user has confirmed on the
// phone or the code has expired. The program can be used meanwhile.
class QrPane : public QWidget
{
    Q_OBJECT

public:
    using FetchCode = std::function<void(const Callback<QRCodeRSDto> &code, const Callback<Fault> &failure)>;
    // Keeps a code for the next pane that gets the same cache.
    using QrCodeCache = std::shared_ptr<std::optional<QRCodeRSDto>>;

    static QrCodeCache createCache() { return std::make_shared<std::optional<QRCodeRSDto>>(); }

    // If the pane is shown again within the lifetime of a code, it shows the same code. After that, it fetches a new
    // one.
    static constexpr std::nullopt_t lifetimeSetByServer = std::nullopt;
    explicit QrPane(FetchCode fetchCode, std::optional<int> lifetimeSeconds = lifetimeSetByServer,
                    QrCodeCache cached = createCache());

    // Asks the server for the status of the code. The reply's handler calls scheduleStatusCheck() to continue. If this
    // function isn't set, the pane only shows the code.
    std::function<void(const QRCodeRSDto &code)> fetchStatus;
    void scheduleStatusCheck(std::chrono::milliseconds after = QrCode::pollInterval) { statusCheckTimer.start(after); }

    // Despite its name, returns nothing: shows the cached code or, if it has expired, a new one.
    void getQRCodeImage();
    void stopPolling();
    void clearCachedCode() { cachedCode->reset(); }
    // The next call of getQRCodeImage() fetches a new code. Unlike after clearCachedCode(), the current one is still
    // polled.
    void markCachedCodeExpired()
    {
        if (*cachedCode)
            (*cachedCode)->createDatetime = {}; // a code without this time counts as expired
    }
    enum NewCodeButton { WithoutButton, WithNewCodeButton }; // the button fetches a new code
    void showTextInsteadOfCode(const QString &text, NewCodeButton newCodeButton = WithNewCodeButton);

Q_SIGNALS:
    void codeDisplayStarted(const QRCodeRSDto &code);
    void codeRequestFailed();

private:
    void showOnly(QWidget *visibleWidget);
    void showCachedCode();
    void showFailure();

    const FetchCode fetchCode;
    const std::optional<int> lifetimeSeconds;
    const QrCodeCache cachedCode;
    std::unique_ptr<QObject> pendingReplyContext; // context of the pending request; deleting it discards the reply
    QTimer statusCheckTimer;
    QLabel *qrCodeImage;
    QProgressBar *progressBar;
    QWidget *messagePanel;  // replaces the code, with the next two widgets
    QLabel *resLabel;       // says why there is no code
    QPushButton *resultImg; // despite its name, a button: fetches a new code
};
