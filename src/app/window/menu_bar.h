#pragma once

#include "ui/panels/oc_container.h"

struct Command;
class CalloutPanel;
class QGridLayout;
class QPushButton;

// The way to all screens that the program has. What is used all day stands in the bar, the back office behind More.
class MivoMenuBar : public OCContainer
{
    Q_OBJECT

public:
    MivoMenuBar();
    void opened() override;

private:
    void showEntries();

    CalloutPanel *callout;
    QGridLayout *backOffice;
    QPushButton *more;
    QList<QPair<const Command *, QPushButton *>> entries;
};
