#pragma once

#include "ui/panels/callout_panel.h"

// A modal dialog in the middle of the window. The user can drag it by its title.
class AbstractWnd : public CalloutPanel
{
    Q_OBJECT

public:
    using CalloutPanel::CalloutPanel;

    void open(Callback<> closeFunc = {}) { openModal(nullptr, std::move(closeFunc)); }
    void recenter() { Popup::updatePosition(); } // for example after its size has changed

protected:
    // The widget that gets the focus when the dialog opens, often the button that closes it. If null, the first field
    // gets the focus.
    QWidget *quitBtn = nullptr;
    void focusWhenOpened(QWidget *widget) { quitBtn = widget; }

    void setInitialFocus() override
    {
        if (quitBtn)
            quitBtn->setFocus(Qt::PopupFocusReason);
        else
            CalloutPanel::setInitialFocus();
    }
};
