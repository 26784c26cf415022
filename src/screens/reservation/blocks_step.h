#pragma once

#include "screens/stay/record/stay_step.h"

class BlockFields;
class ButtonBar;
class Pricing;
class QPushButton;
class RateFields;

// The blocks of a reservation, one at a time: days, room type, number of rooms and what they cost.
class ResrvStep1 : public StayStep
{
    Q_OBJECT

public:
    ResrvStep1(ShownStay &stay, Pricing &pricing, RateFields *fields);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    int shownPart() const override;
    void showPart(int index) override;
    bool validate() override;
    bool waitsForAnswer() const override;
    bool focusStart() override;
    // With all prices there, and allowed.
    void confirm(const Reply<> &allowed) override;

    void addBlock();

private:
    RsvSrc &block();
    void showBlock(int index);
    void showValues();
    void deleteBlock();
    void confirmFrom(int index, int shown, const Reply<> &allowed);
    bool refuseFaults();
    void lock();

    Pricing &pricing;
    RateFields *const fields;
    ButtonBar *btnbar, *rbgRsvClass;
    QPushButton *addResrvBtn, *delResrvBtn;
    BlockFields *room;
};
