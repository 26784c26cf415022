#pragma once

#include "hotel/rate/pricing.h"
#include "hotel/room/quick_stays.h"
#include "hotel/room/room.h"
#include "screens/rooms/board/room_selection_panel.h"

class ButtonBar;
class CardNumberInput;
class CompanyInput;
class CusNumericStepper;
class MemberCardReader;
class RoomRateEditor;
class SuggestDataInput;

// Sells the rooms that are picked on the board: hands them to the reservation screen, or checks their guests in at
// once.
class QuickBookingPanel : public RoomSelectionPanel
{
    Q_OBJECT

public:
    enum Mode { Reserve, CheckIn };

    // The board knows which rooms aren't clean.
    explicit QuickBookingPanel(const std::function<bool(const QString &rmno)> &isDirty);

    void start(Mode use);
    // What the user has picked; answers what of it can be sold so.
    QStringList setRooms(const QList<RealTimeRoomSta> &picked);
    void confirm() override;
    bool isCheckingIn() const { return isVisible() && mode == CheckIn; }

    void opened() override;

Q_SIGNALS:
    void checkedIn(const QList<ResrvListDto> &stays);
    // The card is done with: Enter checks in, and other rooms can be picked.
    void guestInputFinished();

private:
    enum GuestType { Vip, Company, Source };

    bool isHourly() const;
    QString guestKind() const;
    SuggestDataInput *ratecodeField() const { return isHourly() ? coderateHour : rateCodeInput; }
    void showGuestType();
    void resetStayTemplate();
    void applyStayLength();
    void resetStayLength();
    void showStayTemplate();
    void updateRoomRates();
    void findMember(bool isTyped);
    void memberPicked(const QString &action, const QVariant &card);
    void applyMember(const QString &cardNo, bool isSelf);
    void validateRates(int from);
    void sendCheckIns();

    const std::function<bool(const QString &rmno)> isDirty;
    Mode mode = Reserve;
    QList<QuickStays::Room> selectedRooms;
    FMasterDto stayTemplate;
    Pricing pricing;
    std::optional<VipGuestInfoDto> member;
    QStringList ratecodeListKey;
    StaleReplyFilter latestMember;
    std::weak_ptr<void> pendingMemberLookup; // the member; no room is sold to the one before meanwhile
    bool confirmsAfterLookup = false;

    CardNumberInput *vipInput;
    ButtonBar *rsvClassSuggest, *guestType;
    QLabel *stayLengthCaption;
    CusNumericStepper *liveTime;
    QWidget *guestTypeInVip;
    MemberCardReader *readCard;
    QWidget *priceRow;
    CompanyInput *companyInput;
    SuggestDataInput *rateCodeInput, *coderateHour;
    QList<RoomRateEditor *> rateEditors;
};
