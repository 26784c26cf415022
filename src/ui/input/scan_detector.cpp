#include "ui/input/scan_detector.h"

#include "ui/panels/popup.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

static constexpr quint64 maxDigitIntervalMs = 60; // a person types more slowly
static constexpr int minCodeLength = 10;          // an amount has fewer digits

// Returns the line edit of the field. In a spin box, it is a child widget.
static QLineEdit *findLineEdit(QWidget *field)
{
    auto *spinBox = qobject_cast<QAbstractSpinBox *>(field);
    return spinBox ? spinBox->findChild<QLineEdit *>() : qobject_cast<QLineEdit *>(field);
}

ScanDetector::ScanDetector(std::function<void(const QString &code)> onCode)
    : codeScanned(std::move(onCode))
{
    endTimer.setSingleShot(true);
    endTimer.setInterval(int(2 * maxDigitIntervalMs)); // so that it doesn't end before the next digit
    endTimer.callOnTimeout([this] { finish(); });
}

void ScanDetector::registerCodeField(QLineEdit *field, QWidget *forwardingWidget)
{
    codeFields.removeIf([](const CodeField &registered) { return !registered.field; });
    codeFields.append({field, forwardingWidget});
}

bool ScanDetector::receivesOrForwardsCodes(const QWidget *widget) const
{
    const auto isPartOfRegistration = [widget](const CodeField &registered) {
        const auto &[field, forwardingWidget] = registered;
        return field == widget || forwardingWidget == widget ||
               (forwardingWidget && forwardingWidget->isAncestorOf(widget));
    };
    return widget && std::any_of(codeFields.begin(), codeFields.end(), isPartOfRegistration);
}

bool ScanDetector::enterCodeInRegisteredField(const QString &code) const
{
    for (const auto &[field, forwardingWidget] : codeFields)
        if (field && field->isVisible() && field->isEnabled() && !Popup::isCoveredByModalPopup(field)) {
            field->setText(code);
            field->setFocus(Qt::OtherFocusReason);
            return true;
        }
    return false;
}

bool ScanDetector::detectCode(const QKeyEvent &key)
{
    const auto text = key.text();
    const bool isDigit = text.size() == 1 && text[0].isDigit() && !key.isAutoRepeat();
    const auto keyTime = key.timestamp();
    const bool endsPreviousCode = !isDigit || keyTime - scan.lastDigitTime > maxDigitIntervalMs;
    if (endsPreviousCode)
        finish(); // the code is entered before this key takes effect, for example the Enter of the scanner
    if (!isDigit)
        return false;
    if (scan.digits.isEmpty()) {
        scan.startTime = keyTime;
        scan.field = findLineEdit(QApplication::focusWidget());
        scan.textBefore = scan.field ? scan.field->text() : QString();
    }
    scan.digits += text;
    scan.lastDigitTime = keyTime;
    const bool isFirstProofOfCode = scan.digits.size() == minCodeLength; // the caller already knows it for later digits
    return isFirstProofOfCode;
}

bool ScanDetector::continueInterceptingIfStarted()
{
    if (scan.isIntercepted)
        endTimer.start();
    return scan.isIntercepted;
}

void ScanDetector::restoreTextBeforeScan() const
{
    if (!scan.field || scan.field->text() == scan.textBefore)
        return;
    scan.field->selectAll();
    // insert() restores the text exactly as the user has typed it. The setText() of an amount would change a typing
    // error, such as "38o".
    scan.field->insert(scan.textBefore);
}

void ScanDetector::finish()
{
    endTimer.stop();
    const auto endedScan = std::exchange(scan, {});
    if (endedScan.isIntercepted) // otherwise, the focused field has received the digits
        codeScanned(endedScan.digits);
}
