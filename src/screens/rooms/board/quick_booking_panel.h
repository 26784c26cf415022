#pragma once

#include "hotel/rate/pricing.h"
#include "hotel/room/quick_stays.h"
#include "hotel/room/room.h"
#include "remote/service.h"
#include "screens/rooms/board/selected_rooms_panel.h"

class SingleChoiceButtonBar;
class MemberCardNumberInput;
class CompanyInput;
class CusNumericStepper;
class MemberCardReaderButton;
class RoomRateEditor;
class SuggestDataInput;
struct RateKind;

// Books the rooms that the user selects on the room board. Depending on the mode, passes the rooms to the reservation
// screen, or checks the guests in immediately.
class QuickBookingPanel : public SelectedRoomsPanel
{
    Q_OBJECT

public:
    enum Mode { Reserve, CheckIn };

    explicit QuickBookingPanel(const std::function<bool(const QString &rmno)> &isRoomDirty);

    void start(Mode newMode);
    // Sets the selected rooms, and returns the numbers of those that can be booked.
    QStringList selectBookableRooms(const QList<RealTimeRoomSta> &rooms);
    void applyActionToSelectedRooms() override;
    bool isCheckInFormVisible() const { return isVisible() && bookingMode == CheckIn; }

    void opened() override;

Q_SIGNALS:
    // Emitted after the reply to the check-in. `stays` is empty if no guest was checked in.
    void checkInFinished(const QList<ResrvListDto> &stays);
    // Emitted when the data of the member has been entered. The room board can take the focus again, so that the user
    // can select more rooms, or press Enter to check in.
    void memberInputFinished();

private:
    // The buttons of guestType, from left to right. A booking source, such as a reservation center, books for guests.
    enum GuestType { Member, Company, BookingSource };
    enum StayLengthUnit { Nights, Hours }; // the buttons of rsvClassSuggest, from left to right

    void createLayout();
    void connectFields();
    void connectPricing();
    bool isHourlyStaySelected() const;
    const RateKind &rateKindOfCompanyOrSource() const;
    QString selectedGuestTypeCode() const;
    SuggestDataInput *visibleRatecodeInput() const { return isHourlyStaySelected() ? coderateHour : rateCodeInput; }
    void resetFieldsForGuestType();
    void rebuildStayTemplate();
    int minimumStayLength() const;
    void raiseMinimumHours(double hours);
    void applySelectedMember();
    void applySelectedCompany();
    void updateDeparture();
    void resetStayLength();
    void updateFieldsFromStayTemplate();
    void updateRateEditors();
    RoomRateEditor *findRateEditor(const QString &rmtype) const;
    void searchEnteredMember(bool isTyped); // `isTyped` is false if the user has only passed through the field
    // `action` tells how the user has left the search: see the constants in ListMemberQueryWnd.
    void handleMemberSelection(const QString &action, const QVariant &card);
    void fetchAndApplyMember(const QString &cardNo, bool isGuestCardHolder);
    void applyMember(const VipGuestInfoDto &holder, bool isGuestCardHolder);
    void moveFocusFromMemberFields();
    void stopWaitingForMember();
    void openReservation();
    // The steps of a check-in. Each function calls the next one.
    void confirmDirtyRoomsAndCheckIn();
    void validateRatesAndCheckIn(int firstRateEditor = 0);
    void validateHoursAndCheckIn();
    void checkInSelectedRooms();
    void sendCheckIns(const QList<FMasterDto> &stays);

    const std::function<bool(const QString &rmno)> isRoomDirtyCallback;
    Mode bookingMode = Reserve;
    QList<QuickStays::SelectedRoom> selectedRooms;
    FMasterDto stayTemplate; // the data that the stays in all selected rooms have in common
    Pricing pricing;         // finds the rate code for stayTemplate; the prices are in roomTypeRateEditors
    std::optional<VipGuestInfoDto> selectedMember;
    QStringList lastRatecodeQueryKey;    // identifies the list of rate codes that the field offers
    StaleReplyFilter latestMemberLookup; // ignores the reply for a previous member
    // A request for the member's data. If the user confirms the booking before the reply, the window is blocked, and
    // the reply continues the booking. The user can cancel this wait.
    struct MemberLookup
    {
        WindowBlockingToken windowBlock; // set when the user confirms the booking
        bool isBookingConfirmed() const { return windowBlock != nullptr; }
    };
    std::weak_ptr<MemberLookup> pendingMemberLookup; // belongs to the callback of the request; empty after the reply

    MemberCardNumberInput *vipInput;        // number of the member's card
    SingleChoiceButtonBar *rsvClassSuggest; // nights or hours
    SingleChoiceButtonBar *guestType;
    QLabel *stayLengthFieldCaption;
    CusNumericStepper *liveTime; // number of nights or hours
    QWidget *guestTypeInVip;     // contains the input fields for a member
    MemberCardReaderButton *readCard;
    QWidget *priceRow;
    CompanyInput *companyInput;
    SuggestDataInput *rateCodeInput, *coderateHour; // the rate code (price list) for stays by the night and by the hour
    QList<RoomRateEditor *> roomTypeRateEditors;
};
