#pragma once

#include "ui/panels/callout_panel.h"

class SuggestDataInput;

// Offers the rate codes that a member's card allows, when there are several.
class RateCodeSelectView : public ResultPanel<QString>
{
public:
    // The codes are separated by ",". The answer is empty when the user cancels; Esc answers nothing.
    static void choose(const QString &rateCodeStr, Reply<QString> picked);

protected:
    void focusStart() override;

private:
    explicit RateCodeSelectView(const QString &rateCodeStr);

    SuggestDataInput *ratecodeInput;
};
