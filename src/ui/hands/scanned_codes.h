#pragma once

#include <QPointer>
#include <QTimer>
#include <functional>

class QKeyEvent;
class QLineEdit;

// Tells what a scanner types from what hands do: it is faster, and a code has more digits than an amount.
class ScannedCodes
{
public:
    explicit ScannedCodes(std::function<void(const QString &code)> whole);

    void addField(QLineEdit *field, QWidget *before);
    bool belongsTo(const QWidget *field) const;
    // Into the first such field that can be reached.
    bool enter(const QString &code) const;

    // Whether this key makes a code of the digits before it. They went like any others: to where the cursor stood, or
    // they wait.
    bool completes(const QKeyEvent &key);
    const QString &digits() const { return scan.digits; }
    qint64 begun() const { return scan.since; }
    // From here on its digits go nowhere until it is whole.
    void hold() { scan.isCode = true; }
    bool holds();
    void restoreField() const;

private:
    struct Scan
    {
        QString digits, before; // what stood in the field
        QPointer<QLineEdit> field;
        qint64 since = 0, at = 0; // its last digit, by the keyboard's clock
        bool isCode = false;
    };
    void end();

    Scan scan;
    QTimer pause; // ends a code without Enter
    std::function<void(const QString &code)> whole;
    QList<std::pair<QPointer<QLineEdit>, QPointer<QWidget>>> fields; // and those before them
};
