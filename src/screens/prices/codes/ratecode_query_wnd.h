#pragma once

#include "ui/panels/callout_panel.h"

class SuggestDataInput;

class RatecodeQueryWnd : public ResultPanel<QStringList>
{
    Q_OBJECT

public:
    explicit RatecodeQueryWnd(QWidget *owner);

private:
    SuggestDataInput *const rateCodeInput;
};
