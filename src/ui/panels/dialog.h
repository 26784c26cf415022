#pragma once

#include "ui/panels/callout_panel.h"

// A window in the middle of the application that is moved by its title.
class AbstractWnd : public CalloutPanel
{
    Q_OBJECT

public:
    using CalloutPanel::CalloutPanel;

    void open(Callback<> closeFunc = {}) { CalloutPanel::open(nullptr, true, std::move(closeFunc)); }
    void recenter() { Popup::place(); }

protected:
    // Has the focus when the window opens.
    QWidget *quitBtn = nullptr;

    void setInitialFocus() override
    {
        if (quitBtn)
            quitBtn->setFocus(Qt::PopupFocusReason);
        else
            CalloutPanel::setInitialFocus();
    }
};
