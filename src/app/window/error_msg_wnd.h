#pragma once

#include "ui/panels/dialog.h"

class QLabel;
class QPlainTextEdit;
class QPushButton;

// The one dialog for faults. A later fault takes the place of the one that is shown.
class ErrorMsgWnd : public AbstractWnd
{
    Q_OBJECT

public:
    static void show(const QString &title, const QString &faultString, const QString &faultDetail);

protected:
    // Enter closes, and leaves the details as they are.
    void setInitialFocus() override { defaultButton()->setFocus(Qt::PopupFocusReason); }

private:
    ErrorMsgWnd();

    QLabel *faultString;
    QPushButton *detailButton;
    QPlainTextEdit *faultDetail;
};
