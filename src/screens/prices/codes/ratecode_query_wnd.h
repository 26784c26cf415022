#pragma once

#include "ui/panels/callout_panel.h"

class SuggestDataInput;

// Asks which rate codes shall be shown.
class RatecodeQueryWnd : public ResultPanel<QStringList>
{
    Q_OBJECT

public:
    explicit RatecodeQueryWnd(QWidget *owner);

private:
    SuggestDataInput *const rateCodeInput;
};
