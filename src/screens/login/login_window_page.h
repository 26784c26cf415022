#pragma once

#include "ui/panels/oc_container.h"

class QComboBox;
class QPushButton;

// Creates a combo box for the language of the whole program.
QComboBox *createLanguagePicker();

// A page of the login window. To open another page, it emits pageRequested() with that page's constant from
// StaticConst.
class LoginWindowPage : public OCContainer
{
    Q_OBJECT

public:
    using OCContainer::OCContainer;

protected:
    // Creates a button that returns to the login form.
    QPushButton *createBackButton(const QString &textKey = "basic:cancel_label");

Q_SIGNALS:
    void pageRequested(const QString &pageName);
};
