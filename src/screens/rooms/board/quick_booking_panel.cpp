#include "screens/rooms/board/quick_booking_panel.h"

#include "app/rights.h"
#include "app/window/module_area.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/rate_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/new_stay_defaults.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/profiles/company_input.h"
#include "screens/rooms/board/room_rate_editor.h"
#include "screens/stay/guests/member_card_reader_button.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/check_ins.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QLabel>

QuickBookingPanel::QuickBookingPanel(const std::function<bool(const QString &rmno)> &isRoomDirty)
    : isRoomDirtyCallback(isRoomDirty)
    , pricing([this]() -> FMasterDto & { return stayTemplate; })
    , vipInput(new MemberCardNumberInput)
    // The choice between nights and hours.
    , rsvClassSuggest(new SingleChoiceButtonBar({"allday_hour_house_arr[0]", "allday_hour_house_arr[1]"}))
    // "Member", "Company" and "Reservation center".
    , guestType(new SingleChoiceButtonBar({"mem_gridColumn", "company", "simple_m_agent"}))
    , stayLengthFieldCaption(new QLabel)
    , liveTime(new CusNumericStepper(1, 999))
    , guestTypeInVip(new QWidget) // contains the input fields for a member
    , readCard(new MemberCardReaderButton)
    , priceRow(new QWidget)
    , companyInput(new CompanyInput([this]() -> const RateKind & { return rateKindOfCompanyOrSource(); }))
{
    const auto fetchRatecodes = [this](const SuggestedRecordsCallback &answer) {
        // The field creates a BackgroundCallScope before it asks for its list. A failure is shown at the field.
        const auto &showFailureAtField = BackgroundCallScope::current()->onFailure;
        pricing.fetchRatecodes(answer, showFailureAtField);
    };
    rateCodeInput = new SuggestDataInput(SuggestRateCode, fetchRatecodes);
    coderateHour = new SuggestDataInput(SuggestHourRateCode, fetchRatecodes);

    setLocked(roomNumbersInput, "picked"); // the user picks the rooms on the board
    setPlaceholder(vipInput, "vip_no");
    createLayout();
    connectFields();
    connectPricing();
    // Selected rooms alone don't count as unsaved input.
    const auto hasUnsavedInput = [this] {
        const bool isGuestEntered = !vipInput->text().isEmpty() || !companyInput->text().isEmpty();
        const bool isRateEdited = std::ranges::any_of(roomTypeRateEditors, &RoomRateEditor::isRateEdited);
        return isVisible() && (isGuestEntered || isRateEdited);
    };
    new UnsavedChanges(this, {.isModified = hasUnsavedInput, .discard = [this] { Q_EMIT cancelled(); }});
    connect(cancel, &QPushButton::clicked, this, &QuickBookingPanel::stopWaitingForMember);
}

void QuickBookingPanel::createLayout()
{
    Row{noMargin, {vipInput, 1}, readCard}.attachTo(guestTypeInVip);
    Row priceRowLayout{noMargin};
    for (int i = 0; i < QuickStays::maxRmtypes; ++i) {
        auto *rateEditor = new RoomRateEditor;
        connect(rateEditor, &RoomRateEditor::minimumHoursChanged, this, &QuickBookingPanel::raiseMinimumHours);
        priceRowLayout->addWidget(rateEditor);
        roomTypeRateEditors << rateEditor;
    }
    priceRowLayout->addStretch();
    priceRowLayout.attachTo(priceRow);
    Column{Row{noMargin,
               captionLabel,
               {roomNumbersInput, 1},
               rsvClassSuggest,
               stayLengthFieldCaption,
               liveTime,
               ok,
               cancel},
           Row{noMargin,
               guestType,
               {guestTypeInVip, 1},
               {companyInput, 1},
               "room_rate_code_colon",
               {rateCodeInput, 1},
               {coderateHour, 1}},
           priceRow}
        .attachTo(this);
}

void QuickBookingPanel::connectFields()
{
    connect(rsvClassSuggest, &SingleChoiceButtonBar::changedByUser, this, [this] {
        rebuildStayTemplate();
        resetStayLength();
    });
    connect(liveTime, &QSpinBox::valueChanged, this, &QuickBookingPanel::updateDeparture);
    connect(guestType, &SingleChoiceButtonBar::changedByUser, this, [this] {
        const bool wasHourly = isHourlyStaySelected();
        resetFieldsForGuestType();
        rebuildStayTemplate();
        const bool isUnitChanged = isHourlyStaySelected() != wasHourly; // hours instead of nights, or vice versa
        if (isUnitChanged)
            resetStayLength();
    });
    // After selecting the kind of guest, the user types a name or number. The click itself still focuses the button, so
    // the focus moves on afterwards.
    connect(guestType, &SingleChoiceButtonBar::selectionFinished, this, [this](int type) {
        QWidget *nextField = companyInput;
        if (type == Member)
            nextField = vipInput;
        moveFocusAfterFocusChange(nextField, [nextField] { nextField->setFocus(Qt::TabFocusReason); });
    });
    connect(companyInput, &DropField::changedByUser, this, &QuickBookingPanel::rebuildStayTemplate);
    connect(vipInput, &MemberCardNumberInput::fieldLeft, this, &QuickBookingPanel::searchEnteredMember);
    connect(readCard, &MemberCardReaderButton::cardRead, this, [this](const MemberWithCardDto &holder) {
        constexpr bool isGuestCardHolder = true;
        fetchAndApplyMember(holder.cardInfoDto.cardBase.cardNo, isGuestCardHolder);
    });
    for (auto *field : {rateCodeInput, coderateHour}) {
        field->holdsFocusUntilLoaded = true; // otherwise, the previous rate code would be used
        connect(field, &DropField::changedByUser, this,
                [this, field] { pricing.applySelectedRatecode(field->text()); });
    }
}

void QuickBookingPanel::connectPricing()
{
    connect(&pricing, &Pricing::rateFieldsRecalculated, this, &QuickBookingPanel::updateFieldsFromStayTemplate);
    // If a member card allows several rate codes, uses the first one instead of asking the user.
    connect(&pricing, &Pricing::ratecodeSelectionRequired, this,
            [this](const QStringList &codes) { pricing.applySelectedRatecode(codes.first()); });
    connect(&pricing, &Pricing::ratecodeNotOffered, this,
            [this](const QString &code) { visibleRatecodeInput()->showInvalidCodeError(code); });
    connect(&pricing, &Pricing::queryFailed, this, createFaultToastCallback(this));
}

void QuickBookingPanel::opened()
{
    priceRow->setFixedHeight(roomTypeRateEditors.first()->sizeHint().height()); // so that the board below doesn't move
    readCard->connectReader(contextWhileOpen());
    TypeAhead::setCancelButton(cancel); // also works while the program waits for a reply
    // The main window has a search for members, too.
    EventLocator::listen(EventTypes::MAINVIPSEL, contextWhileOpen(),
                         [this](const QString &action, const QVariant &card) { handleMemberSelection(action, card); });
}

bool QuickBookingPanel::isHourlyStaySelected() const { return rsvClassSuggest->selectedIndex() == Hours; }

const RateKind &QuickBookingPanel::rateKindOfCompanyOrSource() const
{
    const auto &bookingSourceRates = StaticConst::CODE_ZJJ, &companyRates = StaticConst::CODE_XYJ;
    const bool isBookingSource = guestType->selectedIndex() == BookingSource;
    return RateKind::forCategoryFlag(isBookingSource ? bookingSourceRates : companyRates);
}

QString QuickBookingPanel::selectedGuestTypeCode() const
{
    if (selectedMember)
        return StaticConst::GUEST_VIP;
    if (!companyInput->selectedCompany().isValid())
        return {};
    return guestType->selectedIndex() == BookingSource ? StaticConst::GUEST_SOURCE : StaticConst::GUEST_COMPANY;
}

void QuickBookingPanel::start(Mode newMode)
{
    bookingMode = newMode;
    // "Reserve room:" or "Check-in:".
    ::setText(captionLabel, bookingMode == Reserve ? "res_house_mark_colon" : "in_live_colon");
    selectedRooms.clear();
    setRoomNumbersText({});
    guestType->setSelectedIndex(Member);
    rsvClassSuggest->setSelectedIndex(Nights);
    const bool canChangeRates = UserManager::hasRights(bookingMode == Reserve ? "resrv!ratechange" : "recept!chgrate");
    for (auto *rate : std::as_const(roomTypeRateEditors)) {
        rate->clearValues();
        rate->setReadOnly(!canChangeRates);
    }
    resetFieldsForGuestType();
    rebuildStayTemplate();
    resetStayLength();
    show();
}

// Shows the fields for the selected kind of guest, and clears the data of the previous guest.
void QuickBookingPanel::resetFieldsForGuestType()
{
    const bool isMember = guestType->selectedIndex() == Member;
    latestMemberLookup.discardPending(); // ignores the data of a member that is still loading
    pendingMemberLookup.reset();
    selectedMember.reset();
    vipInput->clear();
    companyInput->setText({});
    companyInput->invalidateSuggestedRecords();
    guestTypeInVip->setVisible(isMember);
    companyInput->setHidden(isMember);
    const bool canStayByHour = isMember && bookingMode == CheckIn;
    rsvClassSuggest->setVisible(canStayByHour);
    if (!isMember)
        rsvClassSuggest->setSelectedIndex(Nights);
}

// Creates the data that all new stays have in common. It depends on the guest and on whether the stays are hourly.
void QuickBookingPanel::rebuildStayTemplate()
{
    const bool isFirstNightEnding = bookingMode == CheckIn && !isHourlyStaySelected() &&
                                    QuickStays::isNightOfPlannedArrivalEnding(stayTemplate.masterBase.arr);
    stayTemplate = QuickStays::createDefaultStay(selectedGuestTypeCode(), isHourlyStaySelected());
    pricing.resetForLoadedStay(stayTemplate); // forgets the company and card of the previous template
    liveTime->setMinimum(minimumStayLength());
    if (isFirstNightEnding) // the new template begins after midnight, so this night no longer counts
        liveTime->setValue(liveTime->value() - 1);
    updateDeparture(); // the new template needs it even if the number in the field hasn't changed
    if (selectedMember)
        applySelectedMember();
    else if (companyInput->selectedCompany().isValid())
        applySelectedCompany();
    updateFieldsFromStayTemplate();
}

// Returns the smallest number of hours or nights that the user can enter.
int QuickBookingPanel::minimumStayLength() const
{
    if (isHourlyStaySelected())
        return 1;
    // A guest who arrives in the early morning pays for the previous night, and may leave on the same day.
    const bool canLeaveToday = bookingMode == CheckIn && MivoUtil::isArrivalForPreviousNight(DateUtils::serverTime());
    if (canLeaveToday)
        return 0;
    const int defaultNights = int(stayTemplate.liveDayNum.orZero());
    return std::max(1, defaultNights);
}

void QuickBookingPanel::raiseMinimumHours(double hours)
{
    if (isHourlyStaySelected())
        liveTime->setMinimum(std::max(liveTime->minimum(), int(std::ceil(hours))));
}

void QuickBookingPanel::applySelectedMember()
{
    const bool isGuestCardHolder = selectedMember->isSelf;
    const auto &stayAtQuery = stayTemplate; // the user hasn't edited the guest's data since the query
    if (isGuestCardHolder)
        GuestMatching::applyFoundGuestData(stayTemplate, stayAtQuery, GuestDataSource::Member,
                                           QVariant::fromValue(*selectedMember));
    auto &base = stayTemplate.masterBase;
    base.setMemberCard(selectedMember->cardNo, selectedMember->innerCardNo.toDouble());
    base.salesman = selectedMember->salesman;
    // Hourly stays keep the hotel's rate code for members, which the template already contains.
    if (!isHourlyStaySelected())
        pricing.applySelectedCard(selectedMember->cardNo, isGuestCardHolder);
}

// Applies the company's rate code. If the company has none, the default one is kept.
void QuickBookingPanel::applySelectedCompany()
{
    const auto defaultRatecode = stayTemplate.masterBase.ratecode;
    pricing.applySelectedCompany(companyInput->selectedCompany());
    if (stayTemplate.masterBase.ratecode.isEmpty())
        pricing.applySelectedRatecode(defaultRatecode);
}

void QuickBookingPanel::resetStayLength() { liveTime->setValue(liveTime->minimum()); }

// Sets the departure. The offered rate codes depend on it.
void QuickBookingPanel::updateDeparture()
{
    auto &base = stayTemplate.masterBase;
    if (isHourlyStaySelected())
        base.dep = base.arr.addSecs(liveTime->value() * 3600);
    else
        base.dep = dateTimeAt(base.arr.date().addDays(liveTime->value()), base.dep.time());
}

void QuickBookingPanel::updateFieldsFromStayTemplate()
{
    // "Hours:" or "Nights:".
    setCaption(stayLengthFieldCaption, isHourlyStaySelected() ? "hour_colon" : "inlive_days_colon");
    rateCodeInput->setHidden(isHourlyStaySelected());
    coderateHour->setVisible(isHourlyStaySelected());
    auto *visibleRatecodeField = visibleRatecodeInput();
    const auto ratecodeQueryKey = pricing.ratecodeListCacheKey();
    const bool isListOutdated = ratecodeQueryKey != lastRatecodeQueryKey;
    lastRatecodeQueryKey = ratecodeQueryKey;
    if (isListOutdated)
        visibleRatecodeField->invalidateSuggestedRecords();
    if (isListOutdated || visibleRatecodeField->text() != stayTemplate.masterBase.ratecode)
        visibleRatecodeField->setText(stayTemplate.masterBase.ratecode);
    visibleRatecodeField->setEditable(!pricing.isRatecodeFixedByCard());
    updateRateEditors();
}

QStringList QuickBookingPanel::selectBookableRooms(const QList<RealTimeRoomSta> &rooms)
{
    selectedRooms.clear();
    QStringList numbers;
    QSet<QString> types;
    for (const auto &room : rooms) {
        const bool isUnavailableNow = room.isOccupied() || room.roomSta == RoomSta::OUT_OF_ORDER;
        if (bookingMode == CheckIn && isUnavailableNow)
            continue;
        const bool isNewType = !types.contains(room.rmtype);
        if (isNewType && types.size() == QuickStays::maxRmtypes) {
            TheAlert::show(Language::text("board_too_many_types"));
            break;
        }
        types.insert(room.rmtype);
        selectedRooms.append({room.rmno, room.rmtype});
        numbers << room.rmno;
    }
    setRoomNumbersText(numbers);
    updateRateEditors();
    return numbers;
}

// Shows the rate of each selected room type. An edited rate is kept when other room types are added or removed.
void QuickBookingPanel::updateRateEditors()
{
    QMap<QString, int> roomCountByType;
    for (const auto &room : std::as_const(selectedRooms))
        ++roomCountByType[room.rmtype];
    for (auto *rateEditor : std::as_const(roomTypeRateEditors))
        if (!roomCountByType.contains(rateEditor->rmtype()))
            rateEditor->clearValues();
    for (const auto &[rmtype, roomCount] : roomCountByType.asKeyValueRange()) {
        auto *rateEditor = findRateEditor(rmtype);
        if (!rateEditor)
            rateEditor = findRateEditor({}); // an unused one; there is an editor for each of the maxRmtypes types
        rateEditor->queryRate(stayTemplate, rmtype, roomCount);
    }
}

RoomRateEditor *QuickBookingPanel::findRateEditor(const QString &rmtype) const
{
    for (auto *rateEditor : roomTypeRateEditors)
        if (rateEditor->rmtype() == rmtype)
            return rateEditor;
    return nullptr;
}

void QuickBookingPanel::searchEnteredMember(bool isTyped)
{
    const auto cardNo = vipInput->text().trimmed();
    const auto currentCardNo = selectedMember ? selectedMember->cardNo : QString();
    if (cardNo == currentCardNo && !isTyped) // the user has only passed through the field
        return;
    if (cardNo.isEmpty()) {
        selectedMember.reset();
        return rebuildStayTemplate();
    }
    ListMemberQueryWnd::open(
        cardNo, {this, [this](const QString &action, const QVariant &card) { handleMemberSelection(action, card); }});
}

void QuickBookingPanel::handleMemberSelection(const QString &action, const QVariant &card)
{
    const bool isSearchCancelled = action == ListMemberQueryWnd::closedWithoutCard;
    if (isSearchCancelled) {
        vipInput->setText(selectedMember ? selectedMember->cardNo : QString());
        return;
    }
    const bool isGuestCardHolder = action == ListMemberQueryWnd::guestIsHolder;
    fetchAndApplyMember(value(card, "card_no").toString(), isGuestCardHolder);
}

void QuickBookingPanel::fetchAndApplyMember(const QString &cardNo, bool isGuestCardHolder)
{
    const auto lookup = std::make_shared<MemberLookup>();
    pendingMemberLookup = lookup;
    moveFocusFromMemberFields(); // so that the next Enter is for the rooms and not for the card reader
    const auto applyMemberAndBook = [this, isGuestCardHolder, lookup](const VipGuestInfoDto &holder) {
        applyMember(holder, isGuestCardHolder);
        moveFocusFromMemberFields(); // the user may have returned to them during the request
        pendingMemberLookup.reset();
        if (lookup->isBookingConfirmed())
            applyActionToSelectedRooms();
    };
    FMemberFacadeService::fetchCardHolder(cardNo, {contextWhileOpen(), latestMemberLookup(applyMemberAndBook)});
}

void QuickBookingPanel::applyMember(const VipGuestInfoDto &holder, bool isGuestCardHolder)
{
    if (guestType->selectedIndex() != Member) {
        guestType->setSelectedIndex(Member);
        resetFieldsForGuestType();
    }
    selectedMember = holder;
    selectedMember->isSelf = isGuestCardHolder;
    vipInput->setText(selectedMember->cardNo);
    rebuildStayTemplate();
}

void QuickBookingPanel::moveFocusFromMemberFields()
{
    if (guestTypeInVip->isAncestorOf(window()->focusWidget()))
        Q_EMIT memberInputFinished();
}

void QuickBookingPanel::stopWaitingForMember()
{
    if (const auto lookup = pendingMemberLookup.lock()) // null if there was a reply already
        lookup->windowBlock.reset(); // the reply still applies the member, but doesn't continue the booking
}

void QuickBookingPanel::applyActionToSelectedRooms()
{
    // Leaving the member field, for example with Enter, may have opened the search for members.
    const bool isMemberSearchOpen = Popup::isCoveredByModalPopup(this);
    if (isMemberSearchOpen)
        return;
    if (const auto lookup = pendingMemberLookup.lock()) {
        // Blocks the window until the member's data has arrived. The reply then calls this function again.
        lookup->windowBlock = Service::createWindowBlockingToken({this, [this] { stopWaitingForMember(); }});
        return;
    }
    if (!companyInput->isEmptyOrAcceptedCode())
        return companyInput->showInvalidCodeError(companyInput->text());
    auto *visibleRatecodeField = visibleRatecodeInput();
    if (!validateFields({{roomNumbersInput, !selectedRooms.isEmpty(), "choise_house_mark"},
                         {visibleRatecodeField, !visibleRatecodeField->text().isEmpty(), "room_rate_code_null"}}))
        return;
    if (bookingMode == CheckIn)
        confirmDirtyRoomsAndCheckIn();
    else
        openReservation();
}

void QuickBookingPanel::confirmDirtyRoomsAndCheckIn()
{
    QStringList dirtyRooms;
    for (const auto &room : std::as_const(selectedRooms))
        if (isRoomDirtyCallback(room.rmno))
            dirtyRooms << room.rmno;
    confirmDirtyRoomCheckIn(dirtyRooms.join(", "), {contextWhileOpen(), [this] { validateRatesAndCheckIn(); }});
}

void QuickBookingPanel::openReservation()
{
    QHash<QString, Money> editedRates;
    for (const auto *rate : std::as_const(roomTypeRateEditors))
        if (!rate->rmtype().isEmpty() && rate->isRateEdited())
            editedRates.insert(rate->rmtype(), rate->currentRate());
    const auto reservation = QuickStays::createUnsavedReservation(
        selectedGuestTypeCode(), selectedRooms, liveTime->value(), selectedMember.value_or(VipGuestInfoDto()),
        companyInput->selectedCompany(), visibleRatecodeInput()->selectedItem(), editedRates);
    Q_EMIT cancelled(); // closes this panel, because the reservation screen continues with the input
    Views::openClient(Views::screenPreferredByHotel(StaticConst::CLIENT_RESRV), QVariant::fromValue(reservation));
}

// Validates the rates one after the other, beginning with this rate editor. Then continues with the check-in.
void QuickBookingPanel::validateRatesAndCheckIn(int firstRateEditor)
{
    int i = firstRateEditor;
    while (i < roomTypeRateEditors.size() && roomTypeRateEditors[i]->rmtype().isEmpty())
        ++i;
    if (i == roomTypeRateEditors.size())
        return validateHoursAndCheckIn();
    const auto validateNextRate = [this, i] { validateRatesAndCheckIn(i + 1); };
    // Pauses the input during the check, because the next keys are meant for the guest's name on the next screen.
    roomTypeRateEditors[i]->validateRate(
        {contextWhileOpen(), releaseAfter(TypeAhead::pauseInput(parentWidget()), validateNextRate)});
}

void QuickBookingPanel::validateHoursAndCheckIn()
{
    StayPeriod hourlyStayTime{DateUtils::serverTime(), {}}; // from now on
    hourlyStayTime.setHours(liveTime->value());
    for (const auto *rate : std::as_const(roomTypeRateEditors)) {
        const auto error = rate->hourlyBookingError(hourlyStayTime); // always empty for a stay by the night
        if (!error.isEmpty()) {
            rejectField(liveTime, error);
            return;
        }
    }
    pricing.checkRatecodeIsOffered(
        {contextWhileOpen(), releaseAfter(TypeAhead::pauseInput(parentWidget()), [this] { checkInSelectedRooms(); })});
}

void QuickBookingPanel::checkInSelectedRooms()
{
    // Some hotels require a different identity document for each room.
    const auto error = QuickStays::documentInSeveralRoomsError(stayTemplate, selectedRooms.size());
    if (!error.isEmpty()) {
        TheAlert::show(error);
        return;
    }
    QHash<QString, QuickStays::RoomTypeRate> rateByRoomType;
    for (const auto *rate : std::as_const(roomTypeRateEditors))
        rateByRoomType.insert(rate->rmtype(), {rate->rackRate(), rate->currentRate()});
    const auto stays = QuickStays::createWalkInStays(stayTemplate, liveTime->value(), selectedRooms, rateByRoomType);
    // Packages from the member card take precedence over those of the rate code.
    if (!stayTemplate.masterBase.packages.isEmpty())
        return sendCheckIns(stays);
    const auto addPackagesAndSend = [this, stays](const std::optional<CodeRatecode> &rate) {
        auto staysWithPackages = stays;
        if (rate)
            for (auto &stay : staysWithPackages)
                stay.masterBase.packages = rate->packages;
        sendCheckIns(staysWithPackages);
    };
    RatecodeFacadeService::findCodeRatecode(stayTemplate.masterBase.ratecode, {contextWhileOpen(), addPackagesAndSend});
}

void QuickBookingPanel::sendCheckIns(const QList<FMasterDto> &stays)
{
    TypeAhead::setCancelButton(nullptr); // the check-in can't be cancelled any more
    const auto handleReply = [this](const QList<ResrvListDto> &checkedInStays) {
        TypeAhead::setCancelButton(cancel); // needed if the check-in has failed
        Q_EMIT checkInFinished(checkedInStays);
    };
    CheckIns::checkInWalkIns(stays, {this, handleReply});
}
