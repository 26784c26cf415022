#pragma once

#include "hotel/rate/pricing.h"
#include "screens/stay/stay_screen.h"

class ResrvStep1;
class ResrvStep3;

// Takes a reservation, and shows and changes those that are there.
class ResrvClient : public StayScreen
{
    Q_OBJECT

public:
    ResrvClient();
    void opened() override;

protected:
    FMasterDto newRecord() override;
    QString firstStep() const override;
    void save() override;
    void setPageStatus() override;
    // Esc asks about what was changed, as the close button does.
    void keyPressEvent(QKeyEvent *event) override;

private:
    // Going on from the last step that a new reservation needs saves it.
    void save(bool goingOn);
    void print();
    void send(bool goingOn);
    void saved(const FMasterDto &answer, bool goingOn);
    // The first night of each block that costs nothing though it should.
    void tellFreeNights(const FMasterDto &answer);

    Pricing pricing;
    QPushButton *detail, *printBtn;
    ResrvStep1 *blocksStep;
    ResrvStep3 *salesStep;
    Latest confirmed;
};
