#pragma once

#include "hotel/rate/pricing.h"
#include "hotel/room/quick_stays.h"
#include "hotel/room/room.h"
#include "screens/rooms/board/pick_panel.h"

class ButtonBar;
class CardNumberInput;
class CompanyInput;
class CusNumericStepper;
class MemberCardReader;
class RoomRateEditor;
class SuggestDataInput;

// Sells the rooms that are picked on the board: hands them to the reservation screen, or checks their guests in at
// once.
class QuickPanel : public PickPanel
{
    Q_OBJECT

public:
    enum Use { Reserve, CheckIn };

    // The board knows which rooms aren't clean.
    explicit QuickPanel(const std::function<bool(const QString &rmno)> &isDirty);

    void begin(Use use);
    // What the user has picked; answers what of it can be sold so.
    QStringList pick(const QList<RealTimeRoomSta> &picked);
    void confirm() override;
    bool checksIn() const { return isVisible() && use == CheckIn; }

    void opened() override;

Q_SIGNALS:
    void checkedIn(const QList<ResrvListDto> &stays);
    // The card is done with: Enter checks in, and other rooms can be picked.
    void guestKnown();

private:
    enum GuestType { Vip, Company, Source };

    bool byHour() const;
    QString guestKind() const;
    SuggestDataInput *ratecodeField() const { return byHour() ? coderateHour : rateCodeInput; }
    void showGuestType();
    void restart();
    void takeLength();
    void beginLength();
    void showSale();
    void priceRooms();
    void findMember(bool isTyped);
    void memberPicked(const QString &action, const QVariant &card);
    void takeMember(const QString &cardNo, bool isSelf);
    void confirmRates(int from);
    void send();

    const std::function<bool(const QString &rmno)> isDirty;
    Use use = Reserve;
    QList<QuickStays::Room> picked;
    FMasterDto sale;
    Pricing terms;
    std::optional<VipGuestInfoDto> member;
    QStringList listedFor;
    Latest latestMember;
    std::weak_ptr<void> finding; // the member; no room is sold to the one before meanwhile
    bool confirmsThen = false;

    CardNumberInput *vipInput;
    ButtonBar *rsvClassSuggest, *guestType;
    QLabel *lengthCaption;
    CusNumericStepper *liveTime;
    QWidget *guestTypeInVip;
    MemberCardReader *readCard;
    QWidget *priceRow;
    CompanyInput *companyInput;
    SuggestDataInput *rateCodeInput, *coderateHour;
    QList<RoomRateEditor *> rates;
};
