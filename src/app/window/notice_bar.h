#pragma once

#include "base/reply.h"

#include <QElapsedTimer>
#include <QFrame>
#include <QPointer>
#include <QTimer>

class QLabel;
class QPushButton;

// What the program has to say by itself: a wake-up call, an overdue night audit, a setting that another workstation
// offers. It stands below the open screen until it is answered, what a guest waits for before all else and then the
// newest, and takes neither the focus nor a key from whoever types. F10 goes there and back. Of those behind it one
// about money or the hotel's day is named, or else the newest.
class NoticeBar : public QFrame
{
    Q_OBJECT

public:
    struct Answer
    {
        QString textKey;
        Reply<> chosen{};
    };

    enum About { Anything, MoneyOrDay, WaitingGuest };

    explicit NoticeBar(QWidget *parent = nullptr);

    // In place of an earlier notice with this name; without answers it has an OK.
    static void say(const QString &name, const QString &text, QList<Answer> answers = {}, About about = Anything);
    static bool says(const QString &name);
    // What the notice says isn't so any more.
    static void takeBack(const QString &name);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    struct Notice
    {
        QString name, text;
        QList<Answer> answers;
        About about;
    };
    bool isAimedAbove();
    void showSoon();
    void show();
    void answer(int index);
    void goBack();

    QList<Notice> notices;
    QElapsedTimer shownSince, aimedSince;
    QTimer aimed;
    QPointer<QWidget> cameFrom;
    QLabel *text, *more;
    QList<QPushButton *> buttons;
};
