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

    explicit QuickBookingPanel(const std::function<bool(const QString &rmno)> &isDirty);

    void start(Mode newMode);
    // Sets the selected rooms, and returns the numbers of those that can be booked.
    QStringList keepOnlyBookableRooms(const QList<RealTimeRoomSta> &rooms);
    void applyActionToSelectedRooms() override;
    bool isCheckInFormVisible() const { return isVisible() && bookingMode == CheckIn; }

    void opened() override;

Q_SIGNALS:
    void guestsCheckedIn(const QList<ResrvListDto> &stays);
    // Emitted when the data of the member has been entered. The room board can take the focus again, so that the user
    // can select more rooms, or press Enter to check in.
    void memberInputFinished();

private:
    enum GuestType { Member, Company, BookingSource }; // in the order of the buttons, like StayLengthUnit
    enum StayLengthUnit { Nights, Hours };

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
    void openMemberSearch(bool isTyped); // `isTyped`: the user has typed in the field, maybe the same number again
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
    FMasterDto stayTemplate;
    Pricing pricing;
    std::optional<VipGuestInfoDto> selectedMember;
    QStringList lastRatecodeQueryKey;
    StaleReplyFilter latestMemberLookup;
    // Valid while the member's data is loading. If the user confirms the booking meanwhile, the rooms are booked when
    // the data has arrived. Until then, it contains a token that blocks the window. The user can cancel this wait.
    std::weak_ptr<WindowBlockingToken> runningMemberLookup;

    MemberCardNumberInput *vipInput;
    SingleChoiceButtonBar *rsvClassSuggest, *guestType;
    QLabel *stayLengthFieldCaption;
    CusNumericStepper *liveTime; // number of nights or hours
    QWidget *guestTypeInVip;     // contains the input fields for a member
    MemberCardReaderButton *readCard;
    QWidget *priceRow;
    CompanyInput *companyInput;
    SuggestDataInput *rateCodeInput, *coderateHour; // for stays by the night and by the hour
    QList<RoomRateEditor *> roomTypeRateEditors;
};
