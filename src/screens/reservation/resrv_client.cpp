#include "screens/reservation/resrv_client.h"

#include "app/actions.h"
#include "app/rights.h"
#include "app/window/tray.h"
#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/reservation/confirmation.h"
#include "hotel/reservation/new_reservation.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/system/common_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "hotel/system/shared_state.h"
#include "hotel/system/sql.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/bills/print_bills.h"
#include "screens/folio/deposit_step.h"
#include "screens/folio/folio_step.h"
#include "screens/reservation/blocks_step.h"
#include "screens/reservation/guest_step.h"
#include "screens/reservation/rooms_step.h"
#include "screens/reservation/sales_step.h"
#include "screens/reservation/summaries.h"
#include "screens/stay/company_input.h"
#include "screens/stay/rate_fields.h"
#include "screens/stay/stay_save.h"
#include "screens/stay/summaries.h"
#include "ui/forms/shortcut.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/fault_message.h"

#include <QKeyEvent>
#include <QPushButton>

using namespace StaticConst;

namespace {

constexpr QLatin1String RESRV_STEP1{"s1"}, RESRV_STEP2{"s2"}, RESRV_STEP3{"s3"}, RESRV_STEP4{"s4"}, RESRV_STEP5{"s5"},
    RESRV_STEP7{"s7"};

} // namespace

ResrvClient::ResrvClient()
    : StayScreen({CLIENT_RESRV, true, StaticVar::resrvDto})
    , pricing([this]() -> FMasterDto & { return *stay; })
{
    // Before the steps show the record.
    connect(&stay, &ShownStay::replaced, this, [this] { pricing.load(stay.loaded(), 0); });
    auto *fields = new RateFields(stay, pricing, "resrv!ratechange");
    fields->setParent(this);
    blocksStep = new ResrvStep1(stay, pricing, fields);
    salesStep = new ResrvStep3(stay, fields);
    detail = new QPushButton;
    setText(detail, "detail");
    connect(detail, &QPushButton::clicked, this, [this] {
        Views::openClient(Views::prefers(CLIENT_SIMPLE_RESRV) ? CLIENT_SIMPLE_RESRV : CLIENT_RESRV_DETAIL,
                          QVariant::fromValue(*stay));
    });
    printBtn = new QPushButton;
    setText(printBtn, "print_label");
    connect(printBtn, &QPushButton::clicked, this, &ResrvClient::print);
    showKey(printBtn, Qt::ALT | Qt::Key_P);
    shortcut(this, Qt::ALT | Qt::Key_P, [this] { print(); });
    auto *rooms = new ResrvList(stay);
    auto *folio = new CheckinInfo(stay);
    auto *guestStep = new ResrvStep2(stay);
    shortcut(this, Qt::ALT | Qt::Key_F2, [this, rooms] {
        if (stay->isNew())
            return;
        StepManager::setSelected(RESRV_STEP5);
        rooms->openLog();
    });
    setPages({{RESRV_STEP1, "resrv_step_rooms", '1', blocksStep, blocksSummary(stay)},
              {RESRV_STEP2, "resrv_step_guest", '2', guestStep, bookerSummary(stay)},
              {RESRV_STEP3, "market_sale_3", '3', salesStep, salesSummary(stay)},
              {RESRV_STEP4, "advance_info_4", '4', new AdvanceReceipt(stay), new StepReciveMoney(stay)},
              {RESRV_STEP5, "resrv_step_lines", '5', rooms, new StayLines(stay, noticeLines())},
              {RESRV_STEP7, "account_info_6", '6', folio}},
             {detail, printBtn, closeBtn, saveBtn});
    connect(salesStep, &ResrvStep3::completed, this, [this] {
        if (stay->isNew())
            save(true);
    });
    connect(fields, &RateFields::nightsEdited, this, &ResrvClient::refresh);
    // The price that a new reservation begins with is nobody's change.
    connect(&pricing, &Pricing::changed, this, [this] {
        auto typed = *stay;
        takePrices(typed, stay.loaded());
        if (stay->isNew() && stay.isChanged() && !StayDesk::isChanged(typed, stay.loaded()))
            stay.learn([now = *stay](FMasterDto &reservation) { takePrices(reservation, now); });
    });
    // Who books for a company is it until another name is typed.
    connect(fields->partners.companyInput, &DropField::changed, this, [this, fields, before = QString()]() mutable {
        const auto text = [&](const char *name) {
            return value(fields->partners.companyInput->selectedItem(), name).toString();
        };
        auto &booker = stay->masterBase.rsvMan;
        if (booker.isEmpty() || booker == before)
            booker = text("name");
        before = text("name");
        if (const auto contact = text("linkman1"); !contact.isEmpty() && stay->masterGuest.name.isEmpty())
            stay->masterGuest.name2 = contact;
        stay.edited();
    });
    connect(fields, &RateFields::holderChosen, this, [this, guestStep](const QVariant &card) {
        MemberQueryDto query;
        query.cardNo = value(card, "card_no").toString();
        const auto take = [this, guestStep, serial = stay->serialVersionUID](const QList<VipGuestInfoDto> &holders) {
            if (holders.isEmpty() || stay->serialVersionUID != serial)
                return;
            reserveFor(*stay, holders.first());
            stay.edited();
            guestStep->splitName();
        };
        const LookUp background(this);
        FMemberFacadeService::listByMemberQueryDto({}, {}, query, {whileOpen(), take});
    });
    connect(rooms, &ResrvList::arranged, this, &ResrvClient::refresh);
    connect(rooms, &ResrvList::feeAsked, this, [this, folio] {
        StepManager::setSelected(RESRV_STEP7);
        folio->actions->run("folio_post");
    });
}

void ResrvClient::opened()
{
    EventLocator::listen(EventTypes::RESRV_REFRESH_RESRV, whileOpen(), [this](const QString &step) {
        steps->setSelected(step);
        refresh();
    });
    StayScreen::opened();
}

void ResrvClient::setPageStatus()
{
    StayScreen::setPageStatus();
    detail->setVisible(!stay->isNew());
    printBtn->setVisible(!stay->isNew() && !stay->isHistory());
}

void ResrvClient::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        closeBtn->click();
    else
        StayScreen::keyPressEvent(event);
}

FMasterDto ResrvClient::newRecord() { return newReservation(); }

QString ResrvClient::firstStep() const { return stay.shared()->isNew() ? RESRV_STEP1 : RESRV_STEP5; }

void ResrvClient::print()
{
    if (stay->isNew())
        return;
    if (UserManager::checkAuth("bill!fo") == u"1")
        BillPrintWndPM::printBill({"RESRV", stay->masterBase.id.toString(), confirmation(*stay)});
    else
        TheAlert::show(Language::text("now_user_no_limit"), Language::infoAlert());
}

void ResrvClient::save() { save(false); }

void ResrvClient::save(bool goingOn)
{
    if (!UserManager::checkAuthAndAlert("resrv!fit!edit"))
        return;
    getStepValues();
    if (!stay->isNew() && !stay.isChanged()) {
        TheAlert::show(Language::text("no_find_any_modify"));
        return;
    }
    if (!steps->validateAll())
        return;
    // Whoever asks again while the prices are being looked at saves once.
    blocksStep->confirm({whileOpen(), confirmed([this, goingOn, keysWait = TypedAhead::pause(this)] {
                             getStepValues();
                             salesStep->confirm({whileOpen(), confirmed([this, goingOn] { send(goingOn); })});
                         })});
}

void ResrvClient::send(bool goingOn)
{
    if (goingOn)
        tell(Language::text("system_auto_save"));
    setSaving(true);
    // The answer may come when the screen shows something else.
    auto *login = UserManager::whileLoggedIn();
    const auto parked = trayId(*stay);
    const QPointer<ResrvClient> self(this);
    const auto isShown = [self, serial = stay->serialVersionUID] {
        return self && self->openFlag() && self->stay->serialVersionUID == serial;
    };
    StayDesk::save(*stay, stay.loaded(),
                   {login,
                    [=](const FMasterDto &answer) {
                        TrayManager::getInstance().removeTray(parked);
                        if (isShown())
                            self->saved(answer, goingOn);
                    }},
                   {login, [=](const Fault &fault) {
                        tellNotSaved(fault, {self, [=] {
                                                 if (isShown())
                                                     self->send(goingOn);
                                             }});
                        if (!isShown())
                            return;
                        self->tell({});
                        self->setSaving(false);
                    }});
}

void ResrvClient::saved(const FMasterDto &answer, bool goingOn)
{
    setSaving(false);
    auto record = answer;
    // Rooms are what comes next.
    record.selectedStepName = goingOn                                    ? RESRV_STEP4
                              : steps->selectedStepName() == RESRV_STEP7 ? RESRV_STEP7
                                                                         : RESRV_STEP5;
    show(record);
    tell(Language::text("comm_save_success") + ' ' + answer.masterBase.rsvNo);
    if (!goingOn)
        tellFreeNights(answer);
}

void ResrvClient::tellFreeNights(const FMasterDto &answer)
{
    struct Told
    {
        int open = 0;
        QString text;
    };
    const auto told = std::make_shared<Told>();
    const Unheard quiet;
    for (const auto &block : answer.rsvSrcList) {
        const auto &rate = RateKind::ofCategory(block.ratecodeCategory);
        if (rate.flag == '2' || rate.price == RateKind::Free)
            continue;
        ++told->open;
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_rsvrate_f", sqlText(u"a.rsv_src_id = ?", {block.id.toDouble()}),
            {UserManager::whileLoggedIn(), [told, rmtype = block.rmtype](const QVariantList &nights) {
                 if (const auto night = freeNight(nights, DateUtils::bizDate); night.isValid())
                     told->text += Language::text("rmtype_gridColumn") + rmtype + ' ' +
                                   DateUtils::format(night, DateUtils::MM_DD) + Language::text("day_house_price_is_0") +
                                   '\n';
                 if (--told->open == 0 && !told->text.isEmpty())
                     TheAlert::show(told->text.trimmed(), Language::infoAlert());
             }});
    }
}
