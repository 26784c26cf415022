#include "screens/checkin/quick/master_check_in_by_police.h"

#include "app/open_stay.h"
#include "app/rights.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/string_utils.h"
#include "device/commands.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_service.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/guest/name_split.h"
#include "hotel/guest/who_is_meant.h"
#include "hotel/member/member_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "screens/cashier/payments/payment_form.h"
#include "screens/stay/fields/rate_fields.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/same_id_panel.h"
#include "screens/stay/saving/stay_save.h"
#include "screens/stay/saving/typed_over.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/draft.h"
#include "ui/forms/field_table.h"
#include "ui/grids/grid.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QCheckBox>

namespace {

constexpr CodeList SuggestReservedRoom{
    .key = "id",
    .descript = "name",
    .match = {"name", "rmno"},
    .columns = {{{"name", "name", 150}, {"rmno", "room_no", 70}, {"arr", "arr_date", 130}, {"dep", "dep_date", 130}}},
    .hidesCode = true};

// All fields stand in the same three columns, as wide together as the list. Whatever shows or hides, they stay where
// they are.
constexpr double gap = 6, caption = 104, field = 206, listWidth = 3 * (caption + field) + 5 * gap;
constexpr FormLayout::Measures measures{.paddingLeft = 0,
                                        .paddingTop = 0,
                                        .horizontalGap = gap,
                                        .verticalGap = 8,
                                        .headerWidth = caption,
                                        .bodyWidth = field};

QCheckBox *box(const char *text)
{
    auto *box = new QCheckBox;
    setText(box, text);
    return box;
}

// Guests are found by their names in Latin letters, too.
void spell(const FMasterDto &typed, const Reply<FMasterDto> &spelled)
{
    const auto stay = std::make_shared<FMasterDto>(typed);
    QList<MasterGuest *> guests{&stay->masterGuest};
    for (auto &sharer : stay->masterLiveList)
        guests << &sharer.masterGuest;
    const auto open = std::make_shared<qsizetype>(guests.size());
    for (auto *guest : std::as_const(guests))
        NameSplitUtil::findLatin(guest->name, {spelled, [=](const QString &latin) {
                                                   guest->name2 = latin;
                                                   if (--*open == 0)
                                                       spelled(*stay);
                                               }});
}

} // namespace

MasterCheckInByPolice::MasterCheckInByPolice(const QString &orgPage, const QString &rmno)
    : AbstractWnd("police_check_in")
    , orgPage(orgPage)
    , rmno(rmno)
    , pricing([this]() -> FMasterDto & { return *stay; }, Pricing::ForRatecode)
    , filterRmno(new QLineEdit)
    , is_done(box("police_done"))
    , dur(box("police_by_hour"))
    , records(new Grid({{"rmno", "room_no", 90},
                        {"name", "name", 150},
                        {"idNo", "id_card_no", 180},
                        {"rmtype", "room_type", 100},
                        {.title = "mem_gridColumn",
                         .width = 80,
                         .text =
                             [](const QVariant &row) {
                                 return value(row, "cardNo").toString().isEmpty() ? QString() : QStringLiteral("VIP");
                             }},
                        {.title = "remark",
                         .width = 240,
                         .text =
                             [](const QVariant &row) {
                                 return value(row, "isDone") == "T" ? Language::text("police_done")
                                                                    : value(row, "remark");
                             }}}))
    , rateFields(new RateFields(this, stay, pricing, "recept!chgrate"))
    , payment(new PaymentForm(measures, PaymentForm::Line))
    , daysCaption(new ElidedLabel)
    , state(new ElidedLabel)
    , detailStep(new QWidget)
    , liveG(new QWidget)
    , rates(new QWidget)
    , okBtn(new QPushButton)
    , cancel(pushButton("cancelLabel", this, [this] { closeRequested(); }))
{
    makeDetails();
    setPlaceholder(filterRmno, "room_no");
    filterRmno->setFixedWidth(Theme::size(120));
    records->setFixedSize(Theme::size(listWidth), Theme::size(174)); // five whole rows
    setLook(okBtn, "primary");
    setDefaultButton(okBtn);
    setLook(state, "muted");
    Column{Row{noMargin, filterRmno, is_done, {state, 1}}, records, detailStep, Row{noMargin, stretch, okBtn, cancel}}
        .attachTo(content());

    // A room shows everybody who is registered there, so that one goes without the other.
    connect(filterRmno, &QLineEdit::textEdited, this, [this] {
        is_done->setChecked(false);
        list();
    });
    connect(is_done, &QCheckBox::clicked, this, [this] {
        filterRmno->clear();
        list();
    });
    connect(records, &Grid::rowsSelected, this, &MasterCheckInByPolice::choose);
    connect(records, &Grid::picked, this,
            [this] { payment->isEnabled() ? payment->focusAmount() : okBtn->setFocus(); });
    connect(dur, &QCheckBox::clicked, this, [this](bool byHour) {
        chooseHours(byHour);
        lock();
        rateFields->input("ratecode")->setFocus(Qt::TabFocusReason);
    });
    connect(listResrv, &DropField::changed, this, &MasterCheckInByPolice::lineChosen);
    connect(guestFields, &FieldTable::edited, this, &MasterCheckInByPolice::edited);
    const auto typed = [this] { isTyped = true; };
    for (auto *fields : {guestFields, rateFields->rates})
        connect(fields, &FieldTable::edited, this, typed);
    connect(dur, &QCheckBox::clicked, this, typed);
    connect(listResrv, &DropField::changed, this, typed);
    new Draft(detailStep, {.isTyped = [this] { return isTyped || payment->amount() != Money(0); },
                           .giveUp = [this] { show(shown); }});
    connect(&stay, &ShownStay::replaced, this, [this] {
        pricing.load(stay.loaded());
        guestFields->show(*stay);
        rateFields->setPageValues();
    });
    connect(&pricing, &Pricing::daysChanged, this, [this] { edited({}); });
    connect(&pricing, &Pricing::hoursRaised, this, [this](double least) {
        auto &base = stay->masterBase;
        base.dep = std::max(base.dep, base.arr.addSecs(qRound64(least * 3600)));
        edited({});
    });
    connect(rateFields, &RateFields::holderChosen, this, [this](const QVariant &card) {
        guestFields->take(*stay);
        takeHolder(value(card, "card_no").toString());
    });
    connect(okBtn, &QPushButton::clicked, this, [this] { FieldTable::submit(this, {this, [this] { confirm(); }}); });
}

// The selected guest, the rate and the payment.
void MasterCheckInByPolice::makeDetails()
{
    listResrv = new SuggestDataInput(SuggestReservedRoom, [this](const SuggestAnswer &answer) {
        const auto &guest = shown;
        const auto today = DateUtils::serverTime().date();
        const auto ownFirst = [answer, typed = *stay](const QVariantList &reserved) {
            const auto sort = [=](const FMasterDto &person) {
                auto rows = reserved;
                std::stable_partition(rows.begin(), rows.end(), [&](const QVariant &row) {
                    MasterGuest booked;
                    booked.name = value(row, "name").toString();
                    return MasterUtil::isPart(booked, person.masterGuest);
                });
                answer(rows);
            };
            spell(typed, {answer.owner(), sort});
        };
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_resrv_not_checkIn",
            guest ? sqlText(u"rs.rmtype = ? AND rs.arr_date >= ? AND rs.arr_date < ?",
                            {guest->rmtype, today.startOfDay(), today.addDays(1).startOfDay()})
                  : "1=1",
            {answer.owner(), ownFirst});
    });
    auto *rmnoT = new QLineEdit;
    setLocked(rmnoT, "police");
    const auto byHour = [this] { return stay->isDayuse(); };
    const auto byNight = [this] { return !stay->isDayuse(); };
    const auto whyNotFrom = [this](const QVariant &) {
        const auto days = pricing.part().days();
        const auto slip = arrivalSlip(days.arr.date());
        return slip.isEmpty() ? pricing.openingSlip(days) : slip;
    };
    const auto whyNotUntil = [this](const QVariant &) {
        const auto days = pricing.part().days();
        return days.dep < days.arr ? QStringLiteral("outhotel_no_lg_inlivetime") : departureSlip(days);
    };
    const auto whyNoHours = [this](const QVariant &) { return pricing.lengthSlip(pricing.part().days()); };
    guestFields = new FieldTable(
        this, {{"masterGuest.name", "name_colon", new QLineEdit, {.check = required("name_not_null")}},
               {"masterGuest.idNo", "id_card_no", idNumberLine(), {.edited = [this] { checkIdNo(); }}},
               {"masterBase.rmno", "room_no", rmnoT},
               {"masterGuest.street", "address_colon", new QLineEdit},
               {"", "police_reserved_room", listResrv},
               {"", "", dur},
               {"masterBase.arr", "arriving_colon", new DateTimeField, {.check = whyNotFrom, .locks = {"joins"}}},
               {"masterBase.dep",
                "leaving_colon",
                new DateTimeField,
                {.check = whyNotUntil, .locks = {"joins", "line", "hour"}}},
               {"liveDayNum",
                "",
                new CusNumericStepper(0, 999),
                {.locks = {"joins", "line"}, .shows = byNight, .header = daysCaption}},
               {"liveHour", "", new CusNumericStepper(1, 23), {.check = whyNoHours, .shows = byHour, .beside = true}},
               {"masterBase.remark", "remark", new QLineEdit, {.locks = {"joins"}}},
               {"", "police_companions", liveG}});
    const auto aboutGuest = guestFields->form(3), aboutRate = rateFields->rates->form(3);
    aboutGuest->measures = aboutRate->measures = measures;
    aboutRate.attachTo(rates);
    auto policy = rates->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    rates->setSizePolicy(policy);
    policy.setHorizontalStretch(1); // the rest of its line
    liveG->setSizePolicy(policy);
    payment->setMinimumHeight(
        Theme::size(2 * (double(Theme::Control) + measures.verticalGap))); // a bank card needs two lines
    const Column details{noMargin, aboutGuest, rates, payment};
    details->setSpacing(0);
    details.attachTo(detailStep);
}

void MasterCheckInByPolice::opened()
{
    payment->begin(PaymentForm::Deposit);
    whyEmpty = Language::text("police_asking");
    list();
    auto *police = new DeviceChannel(
        IntSocketUtil::POLICE, whileOpen(), [this](const DeviceReply &reply) { answered(reply); },
        [this](const QString &error) { failed(error); });
    police->send(IntSocketUtil::scanPolice());
    records->setFocus();
}

// What is being saved still needs its deposit.
void MasterCheckInByPolice::closeRequested()
{
    if (!busy)
        Draft::leave(detailStep, {this, [this] { close(false); }});
}

void MasterCheckInByPolice::answered(const DeviceReply &reply)
{
    // The police also confirm reports that were sent to them, as they answer where nobody is registered.
    if (reply.isSuccess() && !reply.rest().contains(QLatin1String("TEXT:")) && !registered.isEmpty())
        return;
    whyEmpty = Language::text("list_nothing_found");
    if (!reply.isSuccess())
        failed(reply.rest());
    QStringList skipped;
    registered = RegisteredGuests::asked(MasterUtil::restrutScanDataByDVRN(reply, skipped));
    if (!skipped.isEmpty())
        TheAlert::show(skipped.join(u'\n'));
    match();
}

void MasterCheckInByPolice::failed(const QString &reason)
{
    whyEmpty = reason;
    list();
    TheAlert::show(reason);
}

void MasterCheckInByPolice::match()
{
    // Whoever is in the house by now isn't offered again, also when the hotel doesn't say.
    matched.clear();
    const auto take = [this](const QVariantList &rows) {
        for (const auto &row : rows)
            matched << toRecord<PoliceGuestLog>(row);
        is_done->setChecked(false);
        list();
        records->setFocus();
    };
    const Reply<Fault> unknown{whileOpen(), [this](const Fault &fault) {
                                   whyEmpty = fault.faultString;
                                   list();
                                   MivoUtil::showFaultMessage(fault);
                               }};
    FMasterFacadeService::listMasterGuestByPolice({}, registered, {whileOpen(), latestMatch(take)}, unknown);
}

void MasterCheckInByPolice::list()
{
    const auto typed = filterRmno->text().trimmed();
    const auto guests = typed.isEmpty() ? RegisteredGuests::listed(matched, is_done->isChecked(), rmno)
                                        : RegisteredGuests::ofRoom(matched, typed);
    {
        const QSignalBlocker quiet(records);
        records->setRows(guests);
    }
    select(shown);
    if (!guests.isEmpty() && !records->selectedItem().isValid())
        select(guests.first());
    state->setText(guests.isEmpty() ? whyEmpty : QString());
    choose();
}

void MasterCheckInByPolice::select(const std::optional<PoliceGuestLog> &guest)
{
    const QSignalBlocker quiet(records);
    records->select(guest ? QVariant::fromValue(*guest) : QVariant());
}

// The form stays with whom something was typed for until that is settled, however somebody else was chosen or
// has got the room.
void MasterCheckInByPolice::choose()
{
    const auto row = records->selectedItem();
    const auto chosen = row.isValid() ? std::optional(toRecord<PoliceGuestLog>(row)) : std::nullopt;
    if (Draft::in(detailStep)) {
        if (!chosen || shown == chosen)
            return;
        select(shown);
    }
    Draft::leave(detailStep, {this, [=, this] {
                                  select(chosen);
                                  show(chosen);
                              }});
}

void MasterCheckInByPolice::show(const std::optional<PoliceGuestLog> &guest)
{
    shown = guest;
    listResrv->setText({});
    listResrv->forgetSuggestDatas();
    dur->setChecked(false);
    payment->setAmount(0); // what was typed was for the guest before
    isTyped = isArrivalTyped = false;
    length = {};
    auto walkIn = RegisteredGuests::walkIn(guest.value_or(PoliceGuestLog()));
    const auto ratecode = std::exchange(walkIn.masterBase.ratecode, QString());
    stay.replace(walkIn);
    if (guest && !guest->rmtype.isEmpty() && !RegisteredGuests::joins(*guest))
        pricing.chooseRatecode(ratecode); // with all that comes with it
    if (guest && !guest->cardNo.isEmpty())
        takeHolder(guest->cardNo);
    showCompanions(guest ? RegisteredGuests::companions(*guest, records->rows<PoliceGuestLog>())
                         : RegisteredGuests::Guests());
    lock();
}

// Whom the police have registered is in the room, whosever card it is.
void MasterCheckInByPolice::takeHolder(const QString &cardNo)
{
    FMemberFacadeService::findHolder(cardNo, {this, [this, asked = *stay](const VipGuestInfoDto &member) {
                                                  const auto known = QVariant::fromValue(member);
                                                  const auto holder = MasterUtil::guestOf(GuestSource::Member, known);
                                                  if (asked.serialVersionUID != stay->serialVersionUID ||
                                                      !MasterUtil::isSameGuest(stay->masterGuest, holder))
                                                      return;
                                                  MasterUtil::takeKnown(*stay, asked, GuestSource::Member, known, true);
                                                  guestFields->follow(*stay);
                                              }});
}

void MasterCheckInByPolice::showCompanions(const RegisteredGuests::Guests &guests)
{
    companions = guests;
    qDeleteAll(liveG->findChildren<QWidget *>(QString(), Qt::FindDirectChildrenOnly));
    boxes.clear();
    Row row{noMargin};
    const int room = Theme::size((2 * field + caption) / std::max(3., double(guests.size())) - 5 * gap);
    for (const auto &guest : guests) {
        auto *box = new QCheckBox(fontMetrics().elidedText(guest.name, Qt::ElideRight, room));
        box->setToolTip(guest.name);
        box->setChecked(true);
        connect(box, &QCheckBox::clicked, this, [this] { isTyped = true; });
        boxes << box;
        row->addWidget(box);
    }
    row->addStretch();
    row.attachTo(liveG);
    tabInLayoutOrder(detailStep); // not after all that stands below
    liveG->setVisible(!guests.isEmpty());
}

RegisteredGuests::Guests MasterCheckInByPolice::comingAlong() const
{
    auto chosen = companions;
    for (auto i = boxes.size(); i-- > 0;)
        if (!boxes[i]->isChecked())
            chosen.removeAt(i);
    return chosen;
}

void MasterCheckInByPolice::lock()
{
    const auto &guest = shown;
    const bool joins = guest && RegisteredGuests::joins(*guest), reserved = listResrv->selectedItem().isValid();
    const bool isOver = is_done->isChecked() && !(guest && guest->isDone != u"T");
    detailStep->setEnabled(!busy && !isOver);
    okBtn->setEnabled(!isOver); // keeps the focus for another try
    cancel->setEnabled(!busy);
    rates->setEnabled(!joins);
    rates->setVisible(!reserved); // those of the reservation count
    payment->setEnabled(!joins);
    dur->setEnabled(!joins && !reserved);
    setCaption(daysCaption, stay->isDayuse() ? "hour_colon" : "inlive_days_colon");
    guestFields->lock("joins", joins);
    guestFields->lock("line", reserved);
    guestFields->lock("hour", dur->isChecked());
    okBtn->setText(joins ? LanguageUtil::getMessage(Language::text("police_join"), guest->rmno)
                         : Language::text("police_confirm"));
}

// The days follow each other, and the price follows them.
void MasterCheckInByPolice::edited(const QByteArray &name)
{
    auto &base = stay->masterBase;
    const StayTime before{base.arr, base.dep};
    if (!name.isEmpty())
        guestFields->take(*stay, name);
    isArrivalTyped |= name == "masterBase.arr";
    StayTime days{base.arr, base.dep};
    const auto usual = stay.loaded().masterBase.dep.time();
    if (name.isEmpty() || name == "masterBase.dep")
        length = {};
    if (name == "masterBase.arr") {
        length.setArrival(days, base.arr, DateUtils::serverTime(), usual);
    } else if (name == "liveDayNum") {
        length = {.nights = int(stay->liveDayNum.orZero())};
        days.setNights(length.nights, usual);
    }
    if (stay->isDayuse() && name == "masterBase.arr")
        days.setHours(before.exactHours());
    else if (name == "liveHour")
        days.setHours(stay->liveHour.orZero());
    base.arr = days.arr;
    base.dep = days.dep;
    stay->liveDayNum = days.nights();
    if (stay->isDayuse())
        stay->liveHour = days.hours();
    guestFields->follow(*stay);
    // The day follows also beside an hour that was refused.
    if (!name.isEmpty() && name != "masterBase.dep")
        guestFields->set("masterBase.dep", base.dep);
    pricing.chosen();
}

void MasterCheckInByPolice::chooseHours(bool byHour)
{
    auto &base = stay->masterBase;
    if (byHour)
        nightRatecode = base.ratecode;
    pricing.chooseClass(byHour ? StayClass::DAY_USE : StayClass::ORDINARY);
    if (!byHour)
        return pricing.chooseRatecode(nightRatecode);
    base.dep = base.arr.addSecs(2 * 3600);
    edited({});
}

void MasterCheckInByPolice::lineChosen()
{
    const auto line = listResrv->selectedItem();
    if (line.isValid()) {
        if (dur->isChecked())
            chooseHours(false);
        dur->setChecked(false);
        auto &base = stay->masterBase;
        base.arr = momentAt(value(line, "arr").toDateTime().date(), base.arr.time());
        base.dep = momentAt(value(line, "dep").toDateTime().date(), base.dep.time());
        edited({});
    }
    liveG->setVisible(!line.isValid() && !companions.isEmpty());
    lock();
}

void MasterCheckInByPolice::checkIdNo()
{
    guestFields->take(*stay, "masterGuest.idNo");
    if (!StringUtils::isIDCardNO(stay->masterGuest.idNo))
        return;
    GuestInfoFacadeService::validateIdCardNo(
        stay->masterGuest.idNo, {this, latestId([this, asked = *stay](const QVariantMap &holder) {
                                     if (asked.masterGuest.idNo != stay->masterGuest.idNo)
                                         return;
                                     MasterUtil::takeKnown(*stay, asked, GuestSource::IdNumber, holder, false);
                                     guestFields->follow(*stay);
                                 })});
}

void MasterCheckInByPolice::confirm()
{
    if (busy)
        return;
    const auto guest = shown;
    const bool reserved = listResrv->selectedItem().isValid();
    if (const auto *fault = RegisteredGuests::fault(guest, reserved))
        return void(TheAlert::show(Language::text(fault)));
    const bool joins = RegisteredGuests::joins(*guest);
    // The record may have been chosen long ago.
    const auto quoted = stay->masterBase;
    if (!isArrivalTyped && !joins)
        pricing.arrive();
    if (!UserManager::checkAuthAndAlert("recept!fit!ci"))
        return;
    QList<FieldTable *> forms{guestFields};
    if (!joins && !reserved)
        forms << rateFields->rates;
    const auto checkIn = [=, this] {
        if (joins)
            return join(*guest);
        const auto ask = [=, this, keysWait = TypedAhead::pause(this)] {
            payment->confirm(*stay, {this, [=, this] { reserved ? moveIn(*guest) : walkIn(*guest); }});
        };
        if (reserved)
            return ask();
        const auto sell = [=, this] { confirmNextDay(quoted, stay->masterBase, {this, ask}); };
        // Also what has only come by now.
        const auto submit = [=, this] {
            FieldTable::submit(forms, {this, [=, this] { pricing.confirmRatecode({this, sell}); }});
        };
        pricing.confirm({this, submit});
    };
    const auto findThem = [=, this] {
        guestFields->take(*stay);
        QStringList numbers{stay->masterGuest.idNo};
        if (!joins && !reserved)
            for (const auto &companion : comingAlong())
                numbers << companion.idNo;
        findElsewhere(numbers, {this, checkIn});
    };
    FieldTable::submit(forms, {this, findThem});
}

// Nobody lives in two rooms, unless the hotel allows it.
void MasterCheckInByPolice::findElsewhere(const QStringList &numbers, const Reply<> &goOn)
{
    if (numbers.isEmpty() || option("walkin", "allow_same_idno_f") != u"F")
        return goOn();
    const auto look = [=, this](const QVariantList &stays) {
        for (const auto &there : stays)
            if (const auto room = value(there, "rmno").toString();
                value(there, "sta") == StaySta::IN_HOUSE && room != stay->masterBase.rmno)
                return void(TheAlert::show(TheAlert::about(Language::text("no_one_ucard_to_more_house"),
                                                           {room + u' ' + value(there, "name").toString()})));
        findElsewhere(numbers.mid(1), goOn);
    };
    MasterIdNoLiving::find({}, numbers.first(), {this, look});
}

void MasterCheckInByPolice::join(const PoliceGuestLog &guest)
{
    setBusy(true);
    const Reply<Fault> failed{this, [this](const Fault &fault) {
                                  setBusy(false);
                                  MivoUtil::showFaultMessage(fault);
                              }};
    const auto take = [this, guest, failed](const FMasterDto &typed, const std::optional<FMasterDto> &there) {
        if (!there || there->masterBase.sta != StaySta::IN_HOUSE) {
            setBusy(false);
            return void(TheAlert::show(Language::text("police_stay_gone")));
        }
        auto both = *there;
        const auto joined = RegisteredGuests::join(both, guest, typed).masterBase;
        const auto save = [this, both, there = *there] {
            auto *save = new StaySave(both, there);
            save->isApart = true;
            begin(save);
        };
        if (joined.sta != StaySta::RESERVED)
            return save();
        // Who comes later than the others moves in first.
        FMasterFacadeService::checkIn({}, {}, {joined.id.toString()}, {this, [save](const auto &) { save(); }}, failed);
    };
    // Who is there may have been typed in Latin letters.
    const auto load = [=, this](const FMasterDto &typed) {
        StayDesk::load(guest.hasMasterId.toDouble(), false, {this, [=](const auto &there) { take(typed, there); }},
                       failed);
    };
    spell(*stay, {this, load});
}

// The room's rates and codes are those of the reservation.
void MasterCheckInByPolice::moveIn(const PoliceGuestLog &guest)
{
    setBusy(true);
    auto *save = new StaySave(*stay, {});
    const auto line = listResrv->selectedItem();
    save->send = [typed = *stay, booker = value(line, "name").toString(),
                  room = RegisteredGuests::reserved(line, guest, *stay)](const Reply<FMasterDto> &saved,
                                                                         const Reply<Fault> &failed) {
        const auto name = [=](const FMasterDto &there) {
            const auto save = [=](const FMasterDto &typed) {
                FMasterFacadeService::updateMaster({}, RegisteredGuests::named(there, typed, booker), saved,
                                                   {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                                                        MivoUtil::showFaultMessage(fault);
                                                        saved(there); // the guest is in
                                                    }});
            };
            spell(typed, {UserManager::whileLoggedIn(), save});
        };
        StayDesk::moveIn(typed, room, {UserManager::whileLoggedIn(), name}, failed);
    };
    begin(save);
}

void MasterCheckInByPolice::walkIn(const PoliceGuestLog &guest)
{
    auto typed = *stay;
    if (pricing.kind().partner != RateKind::Member)
        typed.masterBase.setCard("");
    RegisteredGuests::bring(typed, guest, comingAlong());
    const auto checkIn = [this](FMasterDto typed) {
        setBusy(true);
        MasterUtil::prepareData(typed);
        auto *save = new StaySave(typed, {});
        save->send = [typed](const Reply<FMasterDto> &saved, const Reply<Fault> &failed) {
            const auto send = [=] { StayDesk::quickCheckIn(typed, saved, failed); };
            askDays(typed, {}, {UserManager::whileLoggedIn(), send}, failed);
        };
        begin(save);
    };
    const auto ask = [=, this, keysWait = TypedAhead::pause()](const FMasterDto &spelled) {
        confirmWalkIn(spelled, {this, [=] { checkIn(spelled); }});
    };
    spell(typed, {this, ask});
}

void MasterCheckInByPolice::begin(StaySave *save)
{
    save->then.isRegistered = true;
    connect(save, &StaySave::saved, this, [this](const FMasterDto &answer) {
        const auto taken = [this, id = answer.masterBase.id](bool isTaken, const QList<Num> &lines) {
            for (const auto line : lines)
                AccountSubFacadeService::updateMasterPayway(id.toString(), line);
            finish(id, isTaken ? QVariant() : payment->refused());
        };
        payment->takeAtCheckIn(answer, {this, taken});
    });
    connect(save, &StaySave::failed, this, [this](const Fault &fault) {
        setBusy(false);
        if (fault.kind == Fault::Business) // a colleague may have been there
            match();
    });
    connect(save, &StaySave::declined, this, [this] { setBusy(false); });
    save->begin();
}

void MasterCheckInByPolice::finish(Num id, const QVariant &refused)
{
    payment->begin(PaymentForm::Deposit);
    isTyped = false;
    setBusy(false);
    const auto show = [this, id, refused] {
        close();
        openStay(id, OpenStay::Any, refused.isValid() ? StaticConst::MASTER_STEP4 : StaticConst::MASTER_STEP5,
                 [refused](FMasterDto &stay) { stay.value = refused; });
    };
    if (orgPage == u"roomItem")
        return show();
    TheAlert::show(Language::text("police_checked_in"), Language::infoAlert(), TheAlert::YES | TheAlert::NO, nullptr,
                   {this, [this, show](TheAlert::Button pressed) { pressed == TheAlert::YES ? show() : match(); }},
                   {.defaultButtonFlag = TheAlert::YES});
}

void MasterCheckInByPolice::setBusy(bool isBusy)
{
    busy = isBusy;
    lock();
}
