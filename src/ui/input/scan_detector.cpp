#include "ui/input/scan_detector.h"

#include "ui/panels/popup.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

static constexpr quint64 maxScanInterval = 60;
static constexpr int minCodeLength = 10;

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
    endTimer.setInterval(int(2 * maxScanInterval));
    endTimer.callOnTimeout([this] { finish(); });
}

void ScanDetector::registerCodeField(QLineEdit *field, QWidget *selector)
{
    fields.removeIf([](const auto &entry) { return !entry.first; });
    fields.append({field, selector});
}

bool ScanDetector::isCodeFieldOrItsSelector(const QWidget *field) const
{
    return std::any_of(fields.begin(), fields.end(), [field](const auto &entry) {
        return field &&
               (entry.first == field || entry.second == field || (entry.second && entry.second->isAncestorOf(field)));
    });
}

bool ScanDetector::enterCodeInRegisteredField(const QString &code) const
{
    for (const auto &[field, selector] : fields)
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
    if (!isDigit || keyTime - scan.lastDigitTime > maxScanInterval)
        finish();
    if (!isDigit)
        return false;
    if (scan.digits.isEmpty()) {
        scan.startTime = keyTime;
        scan.field = findLineEdit(QApplication::focusWidget());
        scan.textBefore = scan.field ? scan.field->text() : QString();
    }
    scan.digits += text;
    scan.lastDigitTime = keyTime;
    return scan.digits.size() == minCodeLength;
}

bool ScanDetector::continueInterceptingIfStarted()
{
    if (scan.isRecognizedAsCode)
        endTimer.start();
    return scan.isRecognizedAsCode;
}

void ScanDetector::restoreTextBeforeScan() const
{
    if (!scan.field || scan.field->text() == scan.textBefore)
        return;
    scan.field->selectAll();
    // insert() restores the text exactly as the user has typed it; setText() of an amount would change "38o".
    scan.field->insert(scan.textBefore);
}

void ScanDetector::finish()
{
    endTimer.stop();
    if (const auto ended = std::exchange(scan, {}); ended.isRecognizedAsCode)
        codeScanned(ended.digits);
}
