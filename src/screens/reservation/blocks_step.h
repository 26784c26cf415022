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
    bool isAwaitingReply() const override;
    bool setInitialFocus() override;
    // With all prices there, and allowed.
    void confirm(const Callback<> &allowed) override;

    void addBlock();

private:
    RsvSrc &block();
    void showBlock(int index);
    void showValues();
    void deleteBlock();
    void confirmBlocksFrom(int index, int shown, const Callback<> &allowed);
    bool validateBlocks();
    void lock();

    Pricing &pricing;
    RateFields *const fields;
    ButtonBar *btnbar, *rbgRsvClass;
    QPushButton *addResrvBtn, *delResrvBtn;
    BlockFields *room;
};
