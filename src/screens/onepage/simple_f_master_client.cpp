#include "screens/onepage/simple_f_master_client.h"

#include "device/scan.h"
#include "hotel/system/constants.h"
#include "hotel/system/shared_state.h"
#include "screens/cashier/payment_form.h"
#include "screens/onepage/guest_tiles.h"
#include "screens/onepage/walk_in_page.h"
#include "ui/forms/layout.h"

#include <QPushButton>

using namespace StaticConst;

SimpleFMasterClient::SimpleFMasterClient()
    : CheckInScreen({CLIENT_SIMPLE_MASTER, false, StaticVar::masterClientData}, Pricing::ForGuestType)
    , page(new WalkInPage(stay, pricing))
{
    auto *detail = new QPushButton;
    setText(detail, "detail");
    connect(detail, &QPushButton::clicked, this, [this] {
        getStepValues();
        openSteps(*stay, stay->isNew() ? MASTER_STEP1 : MASTER_STEP5);
    });
    setPages({{CLIENT_SIMPLE_MASTER, "simple_m_masterInfo", '1', page}}, {policeCheckin, detail, printBtn, closeBtn, saveBtn});
    // After the last field comes Save.
    for (auto *button : {policeCheckin, detail, printBtn, closeBtn})
        button->setFocusPolicy(Qt::ClickFocus);
}

QString SimpleFMasterClient::firstStep() const { return CLIENT_SIMPLE_MASTER; }

const FMasterDto &SimpleFMasterClient::shownGuest() { return page->guests->selectedGuest(); }

void SimpleFMasterClient::confirmGuests(const Reply<> &known) { page->guests->confirm(known); }

QHash<QString, ScannedGuest> SimpleFMasterClient::documents() const { return page->guests->documents(); }

void SimpleFMasterClient::guestsSaved(const FMasterDto &answer) { page->guests->saved(answer); }

void SimpleFMasterClient::confirmRest(const Reply<> &sure)
{
    stay->isNew() ? page->payment->confirm(*stay, sure) : sure();
}

void SimpleFMasterClient::chooseOtherRoom() { page->focusRoom(); }

void SimpleFMasterClient::openSteps(FMasterDto stay, const QString &step)
{
    stay.selectedStepName = step;
    Views::openClient(CLIENT_MASTER, QVariant::fromValue(stay));
}

// The guest is in, whatever becomes of the deposit; where it wasn't taken, it is asked for again.
void SimpleFMasterClient::showSaved(const FMasterDto &answer, bool)
{
    const bool wasNew = stay->isNew();
    page->guests->focusFirst(); // the deposit's fields go
    show(answer);
    if (!wasNew)
        return openSteps(answer, MASTER_STEP6);
    page->payment->takeAtCheckIn(answer, {whileOpen(), [this, answer](bool isTaken) {
                                              openSteps(answer, isTaken ? MASTER_STEP6 : MASTER_STEP4);
                                          }});
}
