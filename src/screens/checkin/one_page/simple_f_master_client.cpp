#include "screens/checkin/one_page/simple_f_master_client.h"

#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "local/options.h"
#include "screens/cashier/payments/payment_form.h"
#include "screens/checkin/one_page/room_guests_editor.h"
#include "screens/checkin/one_page/stay_page.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"

#include <QPushButton>

using namespace StaticConst;

SimpleFMasterClient::SimpleFMasterClient()
    : CheckInAndStayScreen(
          // Other parts of the program read the open stay from `masterClientData`.
          {.key = CLIENT_SIMPLE_MASTER, .isResrv = false, .globalOpenStayRecord = StaticVar::masterClientData},
          Pricing::SelectGuestType) // the user selects a type of guest, which determines the rate category
    , page(new StayPage(stay, pricing))
{
    guestEditor = page->guests;
    connect(&stay, &ShownStay::recordReplaced, this, &SimpleFMasterClient::removeDefaultGuestName);
    auto *stepByStepButton = new QPushButton; // continues in the step-by-step screen
    setText(stepByStepButton, "detail");
    connect(stepByStepButton, &QPushButton::clicked, this, [this] {
        const auto stepToOpen = stay->isNew() ? roomStepName : actionsStepName;
        Views::openClient(CLIENT_MASTER, dataForOtherScreen(stepToOpen));
    });
    // The only step has the name of the screen, and the shortcut Alt+1.
    setPages({{CLIENT_SIMPLE_MASTER, "simple_m_masterInfo", '1', page}},
             {policeCheckin, stepByStepButton, printBtn, closeBtn, saveBtn});
    // Tab skips these buttons, and moves from the last field to Save.
    for (auto *button : {policeCheckin, stepByStepButton, printBtn, closeBtn})
        button->setFocusPolicy(Qt::ClickFocus);
}

// The user would have to delete the default name before they enter the guest's name.
void SimpleFMasterClient::removeDefaultGuestName()
{
    if (stay->isNew() && stay->masterGuest.name == optionValue("walkin", DEFAULT_NAME))
        stay.applyServerChange([](FMasterDto &record) { record.masterGuest.name = ""; });
}

QString SimpleFMasterClient::initialStepName() const { return CLIENT_SIMPLE_MASTER; }

void SimpleFMasterClient::validateAndConfirmDeposit(const Callback<> &proceed)
{
    if (!stay->isNew())
        return proceed();
    stay->valueMap[UnansweredCheckIns::enteredDepositKey] = page->payment->amount().toDouble();
    page->payment->validateAndConfirm(*stay, proceed);
}

void SimpleFMasterClient::focusRoomSelection() { page->focusRoomField(); }

void SimpleFMasterClient::handleSaved(const FMasterDto &answer, SaveTrigger)
{
    const bool wasNew = stay->isNew();
    page->guests->focusMainGuestName(); // the focus may be in the deposit fields, which showRecord() hides
    showRecord(answer);
    if (!wasNew)
        return openStepByStepScreen(folioStepName); // the step with the guest's account
    // Keys that the user presses now have to wait for the deposit. They only wait for requests that are sent after this
    // function, so the call is queued. The Callback still counts as part of the user's action, a click or a key press.
    // Otherwise, the next step may not get the focus.
    const Callback<> takeDepositLater{
        this, releaseAfter(TypeAhead::pauseInput(this), [this, answer] { takeDeposit(answer); })};
    QMetaObject::invokeMethod(this, takeDepositLater, Qt::QueuedConnection);
}

void SimpleFMasterClient::takeDeposit(const FMasterDto &checkedInStay)
{
    const auto openNextStep = [this](bool isTaken, [[maybe_unused]] const QList<Num> &folioLines) {
        if (isTaken)
            openStepByStepScreen(folioStepName);
        else
            openStepByStepScreen(depositStepName, page->payment->failedPaymentFieldValues());
    };
    page->payment->submitCheckInDeposit(checkedInStay, {contextWhileOpen(), openNextStep});
}

void SimpleFMasterClient::openStepByStepScreen(const QString &step, const QVariant &failedPayment)
{
    auto record = dataForOtherScreen(step);
    setValue(record, "value", failedPayment); // input from another screen: the deposit step shows it
    Views::openClient(CLIENT_MASTER, record);
}
