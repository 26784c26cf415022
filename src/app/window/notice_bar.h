#pragma once

#include "base/callback.h"

#include <QElapsedTimer>
#include <QFrame>
#include <QPointer>
#include <QTimer>

class QLabel;
class QPushButton;

// Shows notices below the current screen until the user answers them, for example about a wake-up call or an overdue
// night audit. Unlike a dialog, the bar never takes the focus while the user is typing. F10 moves the focus to the bar
// and back, and Tab moves between the answers. Only one notice is visible at a time. Notices for a waiting guest come
// first, then the newest one. The bar also shows the number of hidden notices and the beginning of one of them,
// preferably about money or the business day.
class NoticeBar : public QFrame
{
    Q_OBJECT

public:
    struct Answer
    {
        QString textKey;
        Callback<> onChosen{}; // if not set, the answer only removes the notice
    };

    // Notices for a waiting guest come first. Those about money or the business day are only preferred in the text
    // about hidden notices.
    enum Priority { General, MoneyOrBusinessDay, WaitingGuest };

    struct Notice
    {
        QString name, text;
        QList<Answer> answers;
        Priority priority;
    };

    explicit NoticeBar(QWidget *parent = nullptr);

    // Shows a notice. It replaces an earlier notice with the same name. If there are no answers, the bar shows an OK
    // button.
    static void showNotice(const QString &name, const QString &text, QList<Answer> answers = {},
                           Priority priority = General);
    // Shows several notices in the given order, such as all wake-up calls that are due. They may include notices that
    // are already in the bar. If at least one is new, all of them move to the front.
    static void showNotices(const QList<Notice> &orderedNotices);
    static bool hasNotice(const QString &name);
    static void removeNotice(const QString &name) { takeNotices(name); }
    // Removes and returns the notices with this name. A dialog can show their content instead, and add them again
    // later.
    static QList<Notice> takeNotices(const QString &name);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void updateOutsideButtonHoverTime();
    bool isUserAboutToClickOutside() const;
    void updateNowOrAfterClick();
    void updateContent();
    QString hiddenNoticesText() const;
    void handleAnswer(int index);
    void returnFocus();

    QList<Notice> notices;
    QElapsedTimer textShownSince;
    QElapsedTimer outsideButtonHoveredSince; // see isUserAboutToClickOutside()
    QTimer delayedUpdateTimer;
    QPointer<QWidget> previousFocus;
    QLabel *textLabel, *hiddenNoticesLabel;
    QList<QPushButton *> buttons;
};
