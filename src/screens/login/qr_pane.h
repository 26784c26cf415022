#pragma once

#include "base/reply.h"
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
    using Fetch = std::function<void(const Reply<QRCodeRSDto> &code, const Reply<Fault> &failure)>;
    using Kept = std::shared_ptr<std::optional<QRCodeRSDto>>;

    // A kept code is shown again for so many seconds; without them as long as it says itself.
    explicit QrPane(Fetch fetch, std::optional<int> seconds = {}, Kept kept = std::make_shared<Kept::element_type>());

    // Asks the server what became of the code; its answer calls askAgain() or ends it.
    std::function<void(const QRCodeRSDto &code)> ask;
    void askAgain(std::chrono::milliseconds after = QrCode::pause) { pause.start(after); }

    void getQRCodeImage();
    void stop();
    void forget() { kept->reset(); }
    // The next one that is shown is new; this one is still asked about.
    void forgetLater()
    {
        if (*kept)
            (*kept)->createDatetime = {};
    }
    // In place of the code; an outdated one can be refreshed.
    void showResult(const QString &text, bool isOver = true);

Q_SIGNALS:
    void shown(const QRCodeRSDto &code);
    void failed();

private:
    void show(QWidget *part);
    void showCode();
    void fail();

    const Fetch fetch;
    const std::optional<int> seconds;
    const Kept kept;
    std::unique_ptr<QObject> asking; // owns the answer that is out
    QTimer pause;
    QLabel *qrCodeImage, *resLabel;
    QProgressBar *progressBar;
    QPushButton *resultImg;
    QWidget *result;
};
