#pragma once

#include "ui/panels/oc_container.h"

class QComboBox;
class QPushButton;

// Changes the language of the whole program.
QComboBox *languagePicker();

// A page of the login window. It asks for another one with an option of StaticConst.
class LoginPage : public OCContainer
{
    Q_OBJECT

public:
    using OCContainer::OCContainer;

protected:
    // To the form of the login.
    QPushButton *backButton(const QString &textKey = "basic:cancel_label");

Q_SIGNALS:
    void pageRequested(const QString &option);
};
