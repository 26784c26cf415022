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
        Reply<> chosen{};
    };

    enum About { Anything, MoneyOrDay, WaitingGuest };

    struct Notice
    {
        QString name, text;
        QList<Answer> answers;
        About about;
    };

    explicit NoticeBar(QWidget *parent = nullptr);

    // In place of an earlier notice with this name; without answers it has an OK.
    static void say(const QString &name, const QString &text, QList<Answer> answers = {}, About about = Anything);
    // Several of one kind stand in this order, also those that are said already; a new one brings all to the front.
    static void say(const QList<Notice> &inTurn);
    static bool says(const QString &name);
    // What the notice says isn't so any more.
    static void takeBack(const QString &name) { setAside(name); }
    // A question takes its place, and may say it again.
    static QList<Notice> setAside(const QString &name);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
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
