#include "screens/checkin/one_page/stay_page.h"

#include "app/open_stay.h"
#include "base/constants.h"
#include "hotel/rate/pricing.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/options.h"
#include "screens/cashier/payments/payment_form.h"
#include "screens/checkin/one_page/room_guests_editor.h"
#include "screens/stay/fields/rate_fields.h"
#include "screens/stay/fields/room_fields.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

constexpr int defaultMaxNights = 90;

constexpr FormLayout::Measures stayFormMeasures{
    .paddingLeft = 0, .paddingTop = 0, .paddingRight = 0, .horizontalGap = 6, .verticalGap = 4, .headerWidth = 114};

// The totals of the folio, the guest's account.
const struct
{
    const char *caption;
    Money (*total)(const MasterBase &base);
} folioBarTotals[] = {{"simple_m_charge", [](const MasterBase &base) { return base.charge; }},
                      {"simple_m_pay", [](const MasterBase &base) { return base.pay; }},
                      {"simple_m_credit", [](const MasterBase &base) { return base.credit; }}, // the credit limit
                      {"simple_m_balance", [](const MasterBase &base) { return base.charge - base.pay; }}};

} // namespace

StayPage::StayPage(ShownStay &stay, Pricing &pricing)
    : StayScreenStep(stay)
    , guests(new RoomGuestsEditor(stay))
    , payment(new PaymentForm(stayFormMeasures, PaymentForm::WithVoucher))
    , pricing(pricing)
    , roomFields(new RoomFields(this, stay, pricing))
    , rateFields(new RateFields(this, stay, pricing, "recept!chgrate")) // the permission to change prices
    , payInfoBorder(createFolioTotalsBar())
{
    roomFields->opensCalendarOnNightsFocus = false; // the calendar would cover the room field
    auto *remark = new QLineEdit;
    auto remarkSizePolicy = remark->sizePolicy();
    remarkSizePolicy.setHorizontalStretch(1);
    remark->setSizePolicy(remarkSizePolicy);
    remarkFields = new FieldTable(this, {{"masterBase.remark", "remark", remark}});
    createLayout();
    connect(rateFields->guestGroup, &SingleChoiceButtonBar::selectionFinished, this, [this](int type) {
        if (type == GuestTypeDefinition::Member)
            guests->memberCardField()->setFocus(Qt::TabFocusReason);
    });
    // The prices of single nights are saved at once, so the stay has to be loaded again.
    connect(rateFields, &RateFields::nightPricesSaved, this, [this] { this->stay.fetchAndMerge(); });
}

void StayPage::createLayout()
{
    // These tables form one grid. After KeepLastLineOpen, the next table continues the last line: the room and the rate
    // share a line, and so do the reason for a change and tonight's price.
    auto roomForm = roomFields->dateFields->form(ThreeFieldsPerLine);
    roomFields->roomFieldTable->addFieldsToLayout(roomForm.get(), ThreeFieldsPerLine, KeepLastLineOpen);
    rateFields->rateFieldTable->addFieldsToLayout(roomForm.get(), ThreeFieldsPerLine);
    roomFields->upgradeAndChangeReasonFields->addFieldsToLayout(roomForm.get(), ThreeFieldsPerLine, KeepLastLineOpen);
    rateFields->tonightPriceFields->addFieldsToLayout(roomForm.get(), ThreeFieldsPerLine);
    auto salesForm = rateFields->salesFields->form(ThreeFieldsPerLine);
    remarkFields->addFieldsToLayout(salesForm.get());
    const auto payerForm = rateFields->payerFields->form();
    roomForm->measures = salesForm->measures = stayFormMeasures;
    payerForm->measures = {.paddingTop = 0, .paddingRight = 0, .verticalGap = 0};
    auto *stayClassButtons = roomFields->rbgRsvClass, *guestTypeButtons = rateFields->guestGroup;
    Column pageLayout{noMargin,  Row{noMargin, stayClassButtons, guestTypeButtons, {payerForm, 1}},
                      guests,    roomForm,
                      payment,   payInfoBorder,
                      salesForm, stretch};
    pageLayout->setSpacing(Theme::size(2)); // leaves enough space for four guests
    pageLayout.attachTo(this);
}

QWidget *StayPage::createFolioTotalsBar()
{
    auto *totalsBar = new QFrame;
    setStyleClass(totalsBar, "card");
    Row row{};
    for (const auto &[caption, total] : folioBarTotals) {
        auto *label = new QLabel;
        setStyleClass(label, "muted");
        setText(label, caption);
        folioAmountLabels.append(new ElidedLabel);
        row->addWidget(label);
        row->addWidget(folioAmountLabels.last(), 1);
    }
    rsvNoLink = new QPushButton;
    setStyleClass(rsvNoLink, "link");
    connect(rsvNoLink, &QPushButton::clicked, this, &StayPage::openReservationOfStay);
    row->addWidget(rsvNoLink);
    row.attachTo(totalsBar);
    return totalsBar;
}

void StayPage::updateFolioTotalsBar()
{
    const auto &base = stay->masterBase;
    for (int i = 0; i < folioAmountLabels.size(); ++i)
        folioAmountLabels[i]->setText(folioBarTotals[i].total(base).toString());
    QStringList numbers{base.rsvNo, base.crsNo}; // the reservation numbers of the hotel and of the booking centre
    numbers.removeAll(QString());
    rsvNoLink->setText(Language::text("res") + u' ' + numbers.join(" / "));
    rsvNoLink->setVisible(!numbers.isEmpty());
}

void StayPage::openReservationOfStay()
{
    const auto &base = stay->masterBase;
    if (base.rsvId.orZero() > 0)
        openStay(base.rsvId, stay->isHistory() ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic);
    else
        TheAlert::show(Language::text("no_have_res")); // "This stay has no reservation."
}

void StayPage::opened()
{
    openRecordOnThisStepNextTime();
    // These objects aren't widgets, so they have to be told. RoomGuestsEditor::opened() is called automatically.
    roomFields->opened();
    rateFields->opened();
    guests->focusMainGuestName();
}

void StayPage::setPageValues()
{
    const int maxNights = optionValue("walkin", StaticConst::MAX_LIVEDAY_ITEM).toInt();
    const bool isOptionSet = maxNights > 0;
    roomFields->maxShortStayNights = isOptionSet ? maxNights : defaultMaxNights;
    guests->showGuests();
    guests->setEditable(!StayFieldLocks(*stay).areAllFieldsLocked);
    roomFields->setPageValues();
    rateFields->setPageValues();
    remarkFields->show(*stay);
    updateFolioTotalsBar();
    payment->setVisible(stay->isNew());
    payInfoBorder->setVisible(!stay->isNew());
    const bool isSameStay = stay->localId() == depositStayKey;
    if (stay->isNew() && !isSameStay) { // otherwise, the deposit that the user has entered is kept
        depositStayKey = stay->localId();
        payment->resetForNewPayment(PaymentForm::Deposit);
        payment->setHoldOrDepositMode(PaymentForm::Deposit); // also selects the button for deposits
    }
}

void StayPage::getPageValues()
{
    guests->writeEditsToGuests();
    roomFields->getPageValues();
    rateFields->getPageValues();
    remarkFields->writeEditsTo(*stay);
}

void StayPage::focusRoomField() { roomFields->rmnoInput->setFocus(Qt::TabFocusReason); }

QString StayPage::enteredDepositNotTakenWarning() const
{
    const auto amount = payment->amount();
    return stay->isNew() && amount > Money(0) ? Language::text("deposit_not_taken", amount) : QString();
}

bool StayPage::validate()
{
    const bool isMemberWithoutCard =
        pricing.guestType()->type == GuestTypeDefinition::Member && stay->masterBase.memberNo.isEmpty();
    auto *memberCardField = guests->memberCardField();
    return validateForms({rateFields->payerFields}) && guests->validate() &&
           validateFields({{memberCardField, !isMemberWithoutCard, "member_no_empty"}}) &&
           roomFields->validateDates() &&
           validateForms(roomFields->fieldTables() << rateFields->rateFieldTable << rateFields->salesFields);
}
