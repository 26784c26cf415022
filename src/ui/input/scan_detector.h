#pragma once

#include <QPointer>
#include <QTimer>
#include <functional>

class QKeyEvent;
class QLineEdit;

// Tells what a scanner types from what hands do: it is faster, and a code has more digits than an amount.
class ScanDetector
{
public:
    explicit ScanDetector(std::function<void(const QString &code)> whole);

    void addField(QLineEdit *field, QWidget *before);
    bool isScanField(const QWidget *field) const;
    // Into the first such field that can be reached.
    bool enterCode(const QString &code) const;

    // Whether this key makes a code of the digits before it. They went like any others: to where the cursor stood, or
    // they wait.
    bool detectCode(const QKeyEvent &key);
    const QString &digits() const { return scan.digits; }
    qint64 startTime() const { return scan.startTime; }
    // From here on its digits go nowhere until it is whole.
    void startCapture() { scan.isCode = true; }
    bool isCapturing();
    void restoreField() const;

private:
    struct Scan
    {
        QString digits, textBefore; // what stood in the field
        QPointer<QLineEdit> field;
        qint64 startTime = 0, lastDigitTime = 0; // its last digit, by the keyboard's clock
        bool isCode = false;
    };
    void finish();

    Scan scan;
    QTimer endTimer; // ends a code without Enter
    std::function<void(const QString &code)> codeScanned;
    QList<std::pair<QPointer<QLineEdit>, QPointer<QWidget>>> fields; // and those before them
};
