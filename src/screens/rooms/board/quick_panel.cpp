#include "screens/rooms/board/quick_panel.h"

#include "app/window/module_area.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/guest/who_is_meant.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/rate_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "hotel/stay/new_stay_defaults.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/profiles/company_input.h"
#include "screens/rooms/board/room_rate_editor.h"
#include "screens/stay/guests/member_card_reader.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/check_ins.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/draft.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/refusal.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QLabel>

QuickPanel::QuickPanel(const std::function<bool(const QString &rmno)> &isDirty)
    : isDirty(isDirty)
    , terms([this]() -> FMasterDto & { return sale; })
    , vipInput(new CardNumberInput)
    , rsvClassSuggest(new ButtonBar({"allday_hour_house_arr[0]", "allday_hour_house_arr[1]"}))
    , guestType(new ButtonBar({"mem_gridColumn", "company", "simple_m_agent"}))
    , lengthCaption(new QLabel)
    , liveTime(new CusNumericStepper(1, 999))
    , guestTypeInVip(new QWidget)
    , readCard(new MemberCardReader)
    , priceRow(new QWidget)
    , companyInput(new CompanyInput([this]() -> const RateKind & {
        return RateKind::of(guestType->selectedIndex() == Source ? StaticConst::CODE_ZJJ : StaticConst::CODE_XYJ);
    }))
{
    const auto ratecodes = [this](const SuggestAnswer &answer) {
        terms.listRatecodes(answer, Background::current()->failure);
    };
    rateCodeInput = new SuggestDataInput(SuggestRateCode, ratecodes);
    coderateHour = new SuggestDataInput(SuggestHourRateCode, ratecodes);

    setLocked(rooms, "picked");
    setPlaceholder(vipInput, "vip_no");
    Row{noMargin, {vipInput, 1}, readCard}.attachTo(guestTypeInVip);
    Row prices{noMargin};
    for (int i = 0; i < QuickStays::maxRmtypes; ++i) {
        auto *rate = new RoomRateEditor;
        connect(rate, &RoomRateEditor::hoursRaised, this, [this](double least) {
            if (byHour())
                liveTime->setMinimum(std::max(liveTime->minimum(), int(std::ceil(least))));
        });
        prices->addWidget(rate);
        rates << rate;
    }
    prices->addStretch();
    prices.attachTo(priceRow);
    Column{Row{noMargin, caption, {rooms, 1}, rsvClassSuggest, lengthCaption, liveTime, ok, cancel},
           Row{noMargin,
               guestType,
               {guestTypeInVip, 1},
               {companyInput, 1},
               "room_rate_code_colon",
               {rateCodeInput, 1},
               {coderateHour, 1}},
           priceRow}
        .attachTo(this);

    connect(rsvClassSuggest, &ButtonBar::changed, this, [this] {
        restart();
        beginLength();
    });
    connect(liveTime, &QSpinBox::valueChanged, this, &QuickPanel::takeLength);
    connect(guestType, &ButtonBar::changed, this, [this] {
        const bool wasByHour = byHour();
        showGuestType();
        restart();
        if (byHour() != wasByHour) // four hours aren't four nights
            beginLength();
    });
    // Whoever says who pays types the name or number next.
    connect(guestType, &ButtonBar::pressed, this, [this](int type) {
        auto *next = type == Vip ? static_cast<QWidget *>(vipInput) : companyInput;
        afterFocusChange(next, [next] { next->setFocus(Qt::TabFocusReason); });
    });
    connect(companyInput, &DropField::changed, this, &QuickPanel::restart);
    connect(vipInput, &CardNumberInput::left, this, &QuickPanel::findMember);
    connect(readCard, &MemberCardReader::cardRead, this,
            [this](const MemberWithCardDto &read) { takeMember(read.cardInfoDto.cardBase.cardNo, true); });
    for (auto *field : {rateCodeInput, coderateHour}) {
        field->holdsKeys = true; // another rate would be sold
        connect(field, &DropField::changed, this, [this, field] { terms.chooseRatecode(field->text()); });
    }
    connect(&terms, &Pricing::changed, this, &QuickPanel::showSale);
    connect(&terms, &Pricing::ratecodesOffered, this,
            [this](const QStringList &codes) { terms.chooseRatecode(codes.first()); });
    connect(&terms, &Pricing::notOffered, this, [this](const QString &code) { ratecodeField()->refuse(code); });
    connect(&terms, &Pricing::failed, this, mentionFault(this));
    // Rooms alone are picked again at once.
    const auto isTyped = [this] {
        return isVisible() && (!vipInput->text().isEmpty() || !companyInput->text().isEmpty() ||
                               std::ranges::any_of(rates, &RoomRateEditor::isTyped));
    };
    new Draft(this, {.isTyped = isTyped, .giveUp = [this] { Q_EMIT cancelled(); }});
}

void QuickPanel::opened()
{
    priceRow->setFixedHeight(rates.first()->sizeHint().height()); // the board doesn't move under the mouse
    readCard->open(whileOpen());
    EventLocator::listen(EventTypes::MAINVIPSEL, whileOpen(),
                         [this](const QString &action, const QVariant &card) { memberPicked(action, card); });
}

bool QuickPanel::byHour() const { return rsvClassSuggest->selectedIndex() == 1; }

QString QuickPanel::guestKind() const
{
    if (member)
        return StaticConst::GUEST_VIP;
    if (!companyInput->company().isValid())
        return {};
    return guestType->selectedIndex() == Source ? StaticConst::GUEST_SOURCE : StaticConst::GUEST_COMPANY;
}

void QuickPanel::begin(Use newUse)
{
    use = newUse;
    ::setText(caption, use == Reserve ? "res_house_mark_colon" : "in_live_colon");
    picked.clear();
    showRooms({});
    guestType->setSelectedIndex(Vip);
    rsvClassSuggest->setSelectedIndex(0);
    const bool mayChange = UserManager::checkAuth(use == Reserve ? "resrv!ratechange" : "recept!chgrate") == u"1";
    for (auto *rate : std::as_const(rates)) {
        rate->clearValues();
        rate->setReadOnly(!mayChange);
    }
    showGuestType();
    restart();
    beginLength();
    show();
}

// Another kind of guest: what belonged to the one before leaves with them.
void QuickPanel::showGuestType()
{
    const bool isVip = guestType->selectedIndex() == Vip;
    latestMember.forget();
    finding.reset();
    member.reset();
    vipInput->clear();
    companyInput->setText({});
    companyInput->forgetSuggestDatas();
    guestTypeInVip->setVisible(isVip);
    companyInput->setHidden(isVip);
    rsvClassSuggest->setVisible(isVip && use == CheckIn);
    if (!isVip)
        rsvClassSuggest->setSelectedIndex(0);
}

// The terms of a sale begin with the guest and with whether they stay overnight.
void QuickPanel::restart()
{
    sale = QuickStays::begin(guestKind(), byHour());
    terms.load(sale);
    const bool leavesToday = use == CheckIn && MivoUtil::leavesToday(DateUtils::serverTime());
    liveTime->setMinimum(byHour() ? 1 : leavesToday ? 0 : std::max(1, int(sale.liveDayNum.orZero())));
    takeLength();
    auto &base = sale.masterBase;
    if (member) {
        if (member->isSelf)
            MasterUtil::takeKnown(sale, sale, GuestSource::Member, QVariant::fromValue(*member), false);
        base.setCard(member->cardNo, member->innerCardNo.toDouble());
        base.salesman = member->salesman;
        if (!byHour())
            terms.chooseCard(member->cardNo, member->isSelf);
    } else if (const auto company = companyInput->company(); company.isValid()) {
        const auto usual = base.ratecode;
        terms.chooseCompany(company);
        if (base.ratecode.isEmpty())
            terms.chooseRatecode(usual);
    }
    showSale();
}

void QuickPanel::beginLength() { liveTime->setValue(liveTime->minimum()); }

// The rate codes that are offered depend on it.
void QuickPanel::takeLength()
{
    auto &base = sale.masterBase;
    if (byHour())
        base.dep = base.arr.addSecs(liveTime->value() * 3600);
    else
        base.dep = momentAt(base.arr.date().addDays(liveTime->value()), base.dep.time());
}

void QuickPanel::showSale()
{
    setCaption(lengthCaption, byHour() ? "hour_colon" : "inlive_days_colon");
    rateCodeInput->setHidden(byHour());
    coderateHour->setVisible(byHour());
    auto *field = ratecodeField();
    const bool otherRates = std::exchange(listedFor, terms.ratecodeKey()) != listedFor;
    if (otherRates)
        field->forgetSuggestDatas();
    if (otherRates || field->text() != sale.masterBase.ratecode)
        field->setText(sale.masterBase.ratecode);
    field->setEditable(!terms.isRatecodeFixed());
    priceRooms();
}

QStringList QuickPanel::pick(const QList<RealTimeRoomSta> &chosen)
{
    picked.clear();
    QStringList numbers;
    QSet<QString> types;
    for (const auto &room : chosen) {
        if (use == CheckIn && (room.occSta == u"O" || room.roomSta == u"O"))
            continue;
        if (!types.contains(room.rmtype) && types.size() == QuickStays::maxRmtypes) {
            TheAlert::show(Language::text("board_too_many_types"));
            break;
        }
        types.insert(room.rmtype);
        picked.append({room.rmno, room.rmtype});
        numbers << room.rmno;
    }
    showRooms(numbers);
    priceRooms();
    return numbers;
}

// A type keeps its place and its typed rate while others come and go.
void QuickPanel::priceRooms()
{
    QMap<QString, int> counts;
    for (const auto &room : std::as_const(picked))
        ++counts[room.rmtype];
    for (auto *rate : std::as_const(rates))
        if (!counts.contains(rate->rmtype()))
            rate->clearValues();
    for (auto type = counts.cbegin(); type != counts.cend(); ++type) {
        const auto place = [&](const QString &rmtype) {
            return std::find_if(rates.begin(), rates.end(),
                                [&](const RoomRateEditor *rate) { return rate->rmtype() == rmtype; });
        };
        const auto own = place(type.key());
        (own == rates.end() ? *place({}) : *own)->queryRate(sale, type.key(), type.value());
    }
}

void QuickPanel::findMember(bool isTyped)
{
    const auto typed = vipInput->text().trimmed();
    const auto known = member ? member->cardNo : QString();
    if (typed == known && !isTyped)
        return;
    if (typed.isEmpty()) {
        member.reset();
        return restart();
    }
    ListMemberQueryWnd::open(
        typed, {this, [this](const QString &action, const QVariant &card) { memberPicked(action, card); }});
}

void QuickPanel::memberPicked(const QString &action, const QVariant &card)
{
    if (action == u"close")
        vipInput->setText(member ? member->cardNo : QString());
    else
        takeMember(value(card, "card_no").toString(), action == u"self");
}

void QuickPanel::takeMember(const QString &cardNo, bool isSelf)
{
    const auto open = std::make_shared<int>();
    finding = open;
    confirmsThen = false;
    const auto leave = [this] {
        if (guestTypeInVip->isAncestorOf(window()->focusWidget()))
            Q_EMIT guestKnown();
    };
    leave(); // the next Enter is meant for the rooms, and not for the reader of cards
    const auto take = [this, isSelf, open, leave](const VipGuestInfoDto &holder) {
        if (guestType->selectedIndex() != Vip) {
            guestType->setSelectedIndex(Vip);
            showGuestType();
        }
        member = holder;
        member->isSelf = isSelf;
        vipInput->setText(member->cardNo);
        restart();
        leave();
        finding.reset();
        if (std::exchange(confirmsThen, false))
            confirm();
    };
    FMemberFacadeService::findHolder(cardNo, {whileOpen(), latestMember(take)});
}

void QuickPanel::confirm()
{
    if (Popup::covers(this)) // what was typed last has opened the list of members
        return;
    confirmsThen = !finding.expired();
    if (confirmsThen)
        return;
    if (!companyInput->isKnown())
        return companyInput->refuse(companyInput->text());
    auto *ratecode = ratecodeField();
    if (!checkFields({{rooms, !picked.isEmpty(), "choise_house_mark"},
                      {ratecode, !ratecode->text().isEmpty(), "room_rate_code_null"}}))
        return;
    if (use == CheckIn) {
        QStringList dirty;
        for (const auto &room : std::as_const(picked))
            if (isDirty(room.rmno))
                dirty << room.rmno;
        return confirmDirtyRooms(dirty.join(", "), {this, [this] { confirmRates(0); }});
    }
    QHash<QString, Money> typed;
    for (const auto *rate : std::as_const(rates))
        if (!rate->rmtype().isEmpty() && rate->isTyped())
            typed.insert(rate->rmtype(), rate->value());
    const auto reservation =
        QuickStays::reservation(guestKind(), picked, liveTime->value(), member.value_or(VipGuestInfoDto()),
                                companyInput->company(), ratecode->selectedItem(), typed);
    Q_EMIT cancelled(); // what was typed goes on in the reservation
    Views::openClient(Views::preferred(StaticConst::CLIENT_RESRV), QVariant::fromValue(reservation));
}

void QuickPanel::confirmRates(int from)
{
    for (int i = from; i < rates.size(); ++i)
        if (!rates[i]->rmtype().isEmpty())
            return rates[i]->confirm({this, [this, i, keysWait = TypedAhead::pause(parentWidget())] {
                                          confirmRates(i + 1); // the next keys are the guest's name
                                      }});
    StayTime hours{DateUtils::serverTime(), {}};
    hours.setHours(liveTime->value());
    for (const auto *rate : std::as_const(rates))
        if (const auto slip = rate->hoursSlip(hours); !slip.isEmpty())
            return void(refuseField(liveTime, slip));
    terms.confirmRatecode({this, [this, keysWait = TypedAhead::pause(parentWidget())] { send(); }});
}

void QuickPanel::send()
{
    if (const auto fault = QuickStays::idFault(sale, picked.size()); !fault.isEmpty())
        return void(TheAlert::show(fault));
    QHash<QString, QuickStays::Rate> prices;
    for (const auto *rate : std::as_const(rates))
        prices.insert(rate->rmtype(), {rate->rackRate(), rate->value()});
    const auto stays = QuickStays::checkIns(sale, liveTime->value(), picked, prices);
    const auto checkIn = [this](const QList<FMasterDto> &stays) {
        CheckIns::walkIns(stays, {this, [this](const QList<ResrvListDto> &made) { Q_EMIT checkedIn(made); }});
    };
    // Those of a member's card go first.
    if (!sale.masterBase.packages.isEmpty())
        return checkIn(stays);
    RatecodeFacadeService::findCodeRatecode(sale.masterBase.ratecode, {},
                                            {this, [stays, checkIn](const std::optional<CodeRatecode> &rate) {
                                                 auto all = stays;
                                                 for (auto &stay : all)
                                                     if (rate)
                                                         stay.masterBase.packages = rate->packages;
                                                 checkIn(all);
                                             }});
}
