#include "screens/checkin/one_page/simple_resrv_client.h"

#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "screens/checkin/one_page/reservation_page.h"
#include "screens/stay/fields/partner_fields.h"
#include "ui/panels/passing_note.h"

#include <QPushButton>

using namespace StaticConst;

SimpleResrvClient::SimpleResrvClient()
    : ReservationScreen(CLIENT_SIMPLE_RESRV)
    , page(new ReservationPage(stay, names))
{
    // What was typed goes along.
    connect(detail, &QPushButton::clicked, this, [this] { Views::openClient(CLIENT_RESRV, returnHistroyData()); });
    connect(page, &ReservationPage::priced, this, &SimpleResrvClient::learnPrices);
    connect(page->partners, &PartnerFields::holderChosen, this, &SimpleResrvClient::takeHolder);
    setPages({{CLIENT_SIMPLE_RESRV, "simple_r_resrvInfo", '1', page}}, {detail, printBtn, closeBtn, saveBtn});
    // After the last field comes Save.
    for (auto *button : {detail, printBtn, closeBtn})
        button->setFocusPolicy(Qt::ClickFocus);
}

QString SimpleResrvClient::firstStep() const { return CLIENT_SIMPLE_RESRV; }

void SimpleResrvClient::setPageStatus()
{
    ReservationScreen::setPageStatus();
    detail->show();
}

QString SimpleResrvClient::saveRight() const
{
    return stay.shared()->isNew() ? "resrv!fit!add" : ReservationScreen::saveRight();
}

void SimpleResrvClient::confirmPrices(const Reply<> &allowed) { page->confirm(allowed); }

void SimpleResrvClient::showSaved(const FMasterDto &answer, bool)
{
    show(answer);
    Views::openClient(CLIENT_RESRV, QVariant::fromValue(answer));
    sayInPassing(Language::text("comm_save_success") + ' ' + answer.masterBase.rsvNo);
}
