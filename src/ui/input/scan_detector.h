#pragma once

#include <QPointer>
#include <QTimer>
#include <functional>

class QKeyEvent;
class QLineEdit;

// Recognizes codes from a barcode scanner, which sends them as key presses like a keyboard. Digits are a code if they
// follow each other faster than a person types, and if there are more of them than in an amount.
class ScanDetector
{
public:
    explicit ScanDetector(std::function<void(const QString &code)> onCode);

    // Registers a field for codes. It also gets the codes that are scanned while the focus is in `forwardingWidget`,
    // for example in the list of payment methods. That may be null.
    void registerCodeField(QLineEdit *field, QWidget *forwardingWidget);
    // Whether the widget is a registered field, or forwards codes to one.
    bool receivesOrForwardsCodes(const QWidget *widget) const;
    // Writes the code into the first registered field that is visible and enabled. Returns false if there is none.
    bool enterCodeInRegisteredField(const QString &code) const;

    // Call this for each key press. Returns true once for each code, when enough digits have arrived to recognize it.
    // Until then, they were treated as typed text. If the caller removes them from the focused field or the input
    // queue, it also has to call startInterceptingDigits().
    bool detectCode(const QKeyEvent &key);
    const QString &scannedDigits() const { return scan.digits; }
    quint64 startTime() const { return scan.startTime; }
    // Keeps the following digits out of the focused field until the code is complete.
    void startInterceptingDigits() { scan.isIntercepted = true; }
    bool continueInterceptingIfStarted(); // returns true if the current key must not reach the focused field
    // Removes the digits of the code that have already been typed into the focused field.
    void restoreTextBeforeScan() const;

private:
    struct CodeField
    {
        QPointer<QLineEdit> field;
        QPointer<QWidget> forwardingWidget; // see registerCodeField()
    };
    struct Scan
    {
        QString digits, textBefore; // the field's text before the scan
        QPointer<QLineEdit> field;
        quint64 startTime = 0, lastDigitTime = 0; // timestamps of key events
        bool isIntercepted = false;               // false if the digits may be typed text, or stay in the focused field
    };
    void finish();

    Scan scan;
    QTimer endTimer; // ends the code if the scanner doesn't send Enter after it
    std::function<void(const QString &code)> codeScanned;
    QList<CodeField> codeFields;
};
