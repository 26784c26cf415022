#pragma once

#include "base/callback.h"

#include <QElapsedTimer>
#include <QFrame>
#include <QPointer>
#include <QTimer>

class QLabel;
class QPushButton;

// What the program has to say by itself: a wake-up call, an overdue night audit, a setting that another workstation
// offers. It stands below the open screen until it is answered, what a guest waits for before all else and then the
// newest, but of wake-up calls the earliest that rings. It takes neither the focus nor a key from whoever types. F10
// goes there and back, and Tab from one answer to the other. Of those behind it one about money or the hotel's day is
// named, or else the next one.
class NoticeBar : public QFrame
{
    Q_OBJECT

public:
    struct Answer
    {
        QString textKey;
        Callback<> onChosen{};
    };

    enum Topic { General, MoneyOrBusinessDay, WaitingGuest };

    struct Notice
    {
        QString name, text;
        QList<Answer> answers;
        Topic topic;
    };

    explicit NoticeBar(QWidget *parent = nullptr);

    // In place of an earlier notice with this name; without answers it has an OK.
    static void showNotice(const QString &name, const QString &text, QList<Answer> answers = {}, Topic about = General);
    // Several of one kind stand in this order, also those that are said already; a new one brings all to the front.
    static void showNotice(const QList<Notice> &inTurn);
    static bool hasNotice(const QString &name);
    // What the notice says isn't so any more.
    static void removeNotice(const QString &name) { extractNotices(name); }
    // A question takes its place, and may say it again.
    static QList<Notice> extractNotices(const QString &name);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    bool isButtonHovered();
    void scheduleUpdate();
    void updateContent();
    void handleAnswer(int index);
    void returnFocus();

    QList<Notice> notices;
    QElapsedTimer shownSince, hoveredSince;
    QTimer hoverTimer;
    QPointer<QWidget> previousFocus;
    QLabel *text, *more;
    QList<QPushButton *> buttons;
};
