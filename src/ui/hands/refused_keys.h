#pragma once

#include <QHash>
#include <QPointer>
#include <QSet>
#include <chrono>

class QKeyEvent;
class QWidget;

// What is typed doesn't count when it was meant for something else: for what a refused key would have opened, for the
// form before one that takes money, or for what stood there before a question came up.
class RefusedKeys
{
public:
    // Milliseconds, for keys and all that is compared with them.
    static qint64 now();

    // With what is typed behind it until the hands have rested that long.
    void refuse(const QString &why, std::chrono::milliseconds until);
    bool isRefusing() const { return isOn && now() - typedAt < restEnds; }
    bool refuses(const QKeyEvent &key) const;
    // Something else is begun.
    void end();
    // Each key that is pressed. Answers whether it goes with the refused one.
    bool add(const QKeyEvent &key);
    void noteTyped() { typedAt = now(); }
    qint64 restsFor() const { return now() - typedAt; }
    // Nobody has read yet what came with an answer or by itself.
    bool isUnread() const { return isUnread(now() - typedAt); }
    bool wasUnread() const { return isUnread(rested); } // before the key that is at work
    qint64 restedFor() const { return rested; }

    // Forms that take money, and the keys of before they stood there.
    void addForm(QWidget *form);
    void noteShown(const QObject *form);
    bool isTooEarly(const QWidget *place, qint64 pressedAt) const;

    // Amounts, in which no text of another field goes on, nor a number behind a refused key.
    void addAmount(QWidget *field);
    void endNumber(QWidget *field) const;
    bool isAmount(const QObject *field) const { return amounts.contains(field); }
    bool isFromElsewhere(QObject *field, const QKeyEvent &key, qint64 pressedAt);
    void endText() { begun = nullptr; }

private:
    static bool isUnread(qint64 rested);

    bool isOn = false, isOfField = false;
    QPointer<QWidget> note; // about it
    qint64 typedAt = 0, rested = 0, restEnds = 0;
    QHash<const QObject *, qint64> stoodSince;
    QSet<const QObject *> amounts;
    QPointer<QObject> begun; // where the running text began
    qint64 lastOfText = 0;
};
