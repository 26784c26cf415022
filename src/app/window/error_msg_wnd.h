#pragma once

#include "ui/panels/dialog.h"

class QLabel;
class QPlainTextEdit;
class QPushButton;

// The dialog that shows errors of the server. There is only one: if it is already open, a new error replaces the
// displayed one.
class ErrorMsgWnd : public AbstractWnd
{
    Q_OBJECT

public:
    static void show(const QString &title, const QString &text, const QString &detail);

protected:
    // Gives the focus to the button that closes the dialog, so that Enter doesn't show or hide the details.
    void setInitialFocus() override { defaultButton()->setFocus(Qt::PopupFocusReason); }

private:
    ErrorMsgWnd();

    QLabel *textLabel;
    QPushButton *detailButton;
    QPlainTextEdit *detailField;
};
