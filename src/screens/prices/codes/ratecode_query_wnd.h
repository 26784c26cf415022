#pragma once

#include "ui/panels/callout_panel.h"

class SuggestDataInput;

// Asks the user which rate codes the price list should show.
class RatecodeQueryWnd : public DialogWithResult<QStringList>
{
    Q_OBJECT

public:
    explicit RatecodeQueryWnd(QWidget *owner);

private:
    SuggestDataInput *const rateCodeInput;
};
