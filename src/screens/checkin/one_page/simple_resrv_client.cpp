#include "screens/checkin/one_page/simple_resrv_client.h"

#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "screens/checkin/one_page/reservation_page.h"
#include "screens/stay/fields/rate_category_fields.h"
#include "ui/panels/toast.h"

#include <QPushButton>

using namespace StaticConst;

SimpleResrvClient::SimpleResrvClient()
    : ReservationScreen(CLIENT_SIMPLE_RESRV)
    , page(new ReservationPage(stay, bookerAndGuestNameFields))
{
    // Opens the reservation in the step-by-step screen, including unsaved edits.
    connect(detail, &QPushButton::clicked, this, [this] { Views::openClient(CLIENT_RESRV, returnHistroyData()); });
    // The program calculates these prices, so they aren't changes by the user.
    connect(page, &ReservationPage::blockPriceChanged, this, &SimpleResrvClient::excludePricesFromUnsavedChanges);
    connect(page->rateCategoryFields, &RateCategoryFields::cardHolderConfirmedAsGuest, this,
            &SimpleResrvClient::applyMemberCardHolder);
    // The only step has the name of the screen, and the shortcut Alt+1.
    setPages({{CLIENT_SIMPLE_RESRV, "simple_r_resrvInfo", '1', page}}, {detail, printBtn, closeBtn, saveBtn});
    // Tab skips these buttons, and moves from the last field to Save.
    for (auto *button : {detail, printBtn, closeBtn})
        button->setFocusPolicy(Qt::ClickFocus);
}

QString SimpleResrvClient::initialStepName() const { return CLIENT_SIMPLE_RESRV; }

void SimpleResrvClient::setPageStatus()
{
    ReservationScreen::setPageStatus();
    detail->show(); // also for a new reservation, unlike in the base class
}

QString SimpleResrvClient::requiredSavePermission() const
{
    // "fit" means an individual guest, but the permission also covers groups.
    return stay->isNew() ? "resrv!fit!add" : ReservationScreen::requiredSavePermission();
}

void SimpleResrvClient::checkPricesBeforeSave(const Callback<> &allowed) { page->runSaveChecks(allowed); }

void SimpleResrvClient::handleSaved(const FMasterDto &answer, SaveTrigger)
{
    showRecord(answer); // for when the user returns to this screen
    Views::openClient(CLIENT_RESRV, QVariant::fromValue(answer));
    showToast(Language::text("comm_save_success") + ' ' + answer.masterBase.rsvNo);
}
