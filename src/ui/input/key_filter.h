#pragma once

#include <QHash>
#include <QPointer>
#include <QSet>
#include <chrono>

class QKeyEvent;
class QWidget;

// What is typed doesn't count when it was meant for something else: for what a refused key would have opened, for the
// form before one that takes money, or for what stood there before a question came up.
class KeyFilter
{
public:
    // Milliseconds, for keys and all that is compared with them.
    static qint64 now();

    // With what is typed behind it until the hands have rested that long.
    void rejectTyping(const QString &why, std::chrono::milliseconds until);
    bool isRejecting() const { return isActive && now() - lastKeyTime < requiredIdleTime; }
    bool rejects(const QKeyEvent &key) const;
    // Something else is begun.
    void stopRejecting();
    // Each key that is pressed. Answers whether it goes with the refused one.
    bool filterKeyPress(const QKeyEvent &key);
    void recordTyping() { lastKeyTime = now(); }
    qint64 idleTime() const { return now() - lastKeyTime; }
    // Nobody has read yet what came with an answer or by itself.
    bool isNewPanelUnread() const { return isNewPanelUnread(now() - lastKeyTime); }
    bool wasNewPanelUnread() const { return isNewPanelUnread(idleBeforeKey); } // before the key that is at work
    qint64 idleTimeBeforeKey() const { return idleBeforeKey; }

    // Forms that take money, and the keys of before they stood there.
    void addPaymentForm(QWidget *form);
    void recordFormShown(const QObject *form);
    bool isBeforeFormShown(const QWidget *place, qint64 pressedAt) const;

    // Amounts, in which no text of another field goes on, nor a number behind a refused key.
    void addAmountField(QWidget *field);
    void invalidateAmount(QWidget *field) const;
    bool isAmountField(const QObject *field) const { return amountFields.contains(field); }
    bool isTextFromOtherField(QObject *field, const QKeyEvent &key, qint64 pressedAt);
    void endTextEntry() { textStartField = nullptr; }

private:
    static bool isNewPanelUnread(qint64 rested);

    bool isActive = false, isFieldRejection = false;
    QPointer<QWidget> toast; // about it
    qint64 lastKeyTime = 0, idleBeforeKey = 0, requiredIdleTime = 0;
    QHash<const QObject *, qint64> formShownAt;
    QSet<const QObject *> amountFields;
    QPointer<QObject> textStartField; // where the running text began
    qint64 lastTextKeyTime = 0;
};
