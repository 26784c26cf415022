#include "screens/checkin/one_page/simple_f_master_client.h"

#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "local/options.h"
#include "screens/cashier/payments/payment_form.h"
#include "screens/checkin/one_page/room_guests_editor.h"
#include "screens/checkin/one_page/stay_page.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"

#include <QPushButton>

using namespace StaticConst;

SimpleFMasterClient::SimpleFMasterClient()
    : CheckInAndStayScreen(
          {.key = CLIENT_SIMPLE_MASTER, .isResrv = false, .globalOpenStayRecord = StaticVar::masterClientData},
          Pricing::SelectGuestType)
    , page(new StayPage(stay, pricing))
{
    guestEditor = page->guests;
    // Removes the default name, because the user would have to delete it first.
    connect(&stay, &ShownStay::recordReplaced, this, [this] {
        if (stay->isNew() && stay->masterGuest.name == optionValue("walkin", DEFAULT_NAME))
            stay.applyServerChange([](FMasterDto &record) { record.masterGuest.name = ""; });
    });
    auto *detail = new QPushButton;
    setText(detail, "detail");
    connect(detail, &QPushButton::clicked, this, [this] {
        Views::openClient(CLIENT_MASTER, dataForOtherScreen(stay->isNew() ? MASTER_STEP1 : MASTER_STEP5));
    });
    setPages({{CLIENT_SIMPLE_MASTER, "simple_m_masterInfo", '1', page}},
             {policeCheckin, detail, printBtn, closeBtn, saveBtn});
    // Tab skips these buttons, and moves from the last field to Save.
    for (auto *button : {policeCheckin, detail, printBtn, closeBtn})
        button->setFocusPolicy(Qt::ClickFocus);
}

QString SimpleFMasterClient::initialStepName() const { return CLIENT_SIMPLE_MASTER; }

void SimpleFMasterClient::validateAndConfirmDeposit(const Callback<> &proceed)
{
    if (stay->isNew())
        page->payment->validateAndConfirm(*stay, proceed);
    else
        proceed();
}

void SimpleFMasterClient::focusRoomSelection() { page->focusRoomField(); }

// Takes the deposit after the check-in. If this fails, the guest is still checked in, and the deposit step opens for
// another attempt.
void SimpleFMasterClient::handleSaved(const FMasterDto &answer, bool)
{
    const auto openNextStep = [this](const QString &step, const QVariant &failedPayment = {}) {
        auto record = dataForOtherScreen(step);
        setValue(record, "value", failedPayment);
        Views::openClient(CLIENT_MASTER, record);
    };
    const bool wasNew = stay->isNew();
    page->guests->focusMainGuestName(); // the deposit fields are about to disappear
    showRecord(answer);
    if (!wasNew)
        return openNextStep(MASTER_STEP6);
    const auto submitDeposit = releaseAfter(TypeAhead::pauseInput(this), [this, answer, openNextStep] {
        page->payment->submitCheckInDeposit(
            answer, {contextWhileOpen(), [this, openNextStep](bool isTaken, const QList<Num> &) {
                         if (isTaken)
                             openNextStep(MASTER_STEP6);
                         else
                             openNextStep(MASTER_STEP4, page->payment->failedPaymentFieldValues());
                     }});
    });
    // Requests that are sent while a save is being completed run in the background, and don't hold back keys. So the
    // deposit is sent afterwards.
    QMetaObject::invokeMethod(this, submitDeposit, Qt::QueuedConnection);
}
