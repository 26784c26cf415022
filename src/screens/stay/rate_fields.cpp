#include "screens/stay/rate_fields.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/pricing.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/reservation/blocks.h"
#include "hotel/sales/market_activity_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "local/code_texts.h"
#include "local/options.h"
#include "local/transaction_codes.h"
#include "screens/member/list_member_query_wnd.h"
#include "screens/stay/company_input.h"
#include "screens/stay/daily_rates.h"
#include "screens/stay/rate_code_select_view.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QTimer>

namespace {

// What a night costs, or what a market activity changes in that.
bool isRoomRate(const QVariant &night)
{
    const auto type = value(night, "type").toString();
    return type.isEmpty() || type == MarketActivityConstant::DIS_RMFEE;
}

QVariant firstOf(const QVariant &night, const char *field, const char *ofRatecode)
{
    const auto stored = value(night, field);
    return stored.isValid() ? stored : value(night, ofRatecode);
}

const QList<GridColumn> nightColumns{
    {"rsvDate|date", "date", 100},
    {.field = "type",
     .title = "daily_roomrate",
     .width = 110,
     .text =
         [](const QVariant &night) {
             return isRoomRate(night) ? Language::text("daily_roomrate")
                                      : MarketActivityConstant::translateDis(value(night, "type").toString());
         }},
    {.field = "realRate",
     .title = "price",
     .width = 80,
     .text =
         [](const QVariant &night) {
             return isRoomRate(night) ? firstOf(night, "realRate", "rate1") : value(night, "value");
         }},
    {.field = "negoRate", .title = "treaty_house_price", .width = 80, .text = [](const QVariant &night) {
         return isRoomRate(night) ? firstOf(night, "negoRate", "rate1") : QVariant();
     }}};

} // namespace

RateFields::RateFields(ShownStay &stay, Pricing &pricing, const char *right)
    : partnerCaption(new ElidedLabel)
    , showInfoBody(new ElidedLabel)
    , realRateT(new ElidedLabel)
    , priceRemark(new ElidedLabel)
    , agencyOrderNo(new ElidedLabel)
    , vyRsvNo(new ElidedLabel)
    , companyInput(new CompanyInput([&pricing]() -> const RateKind & { return pricing.kind(); }))
    , vipnoInput(new QLineEdit)
    , todayprice(new ResrvSuggestNumbericTextInput(nightColumns))
    , nightsBox(new QWidget)
    , stay(stay)
    , pricing(pricing)
    , right(right)
    , editRsvRateBtn(new QPushButton)
{
    makeFields();
    setText(editRsvRateBtn, "modify_label");
    setLook(priceRemark, "muted");
    vipnoInput->setInputMethodHints(Qt::ImhLatinOnly);
    Row{noMargin, editRsvRateBtn, {priceRemark, 1}}.attachTo(nightsBox);

    for (auto &code : codes)
        connect(code.field, &DropField::changed, this, [this, &code] {
            code.stored() = code.shown = code.field->text();
            this->pricing.chosen();
            showEdited();
        });
    // Who pays comes next, before the rates that they may have.
    connect(rateCodeCategoryInput, &DropField::changed, this, [this] {
        QWidget *const partners[] = {nullptr, companyInput, vipnoInput, promotionInput};
        if (auto *next = partners[this->pricing.kind().partner])
            afterFocusChange(next, [next] { next->setFocus(Qt::TabFocusReason); });
    });
    connect(companyInput, &DropField::changed, this, [this] {
        shownCompany = companyInput->value();
        this->pricing.chooseCompany(companyInput->selectedItem());
    });
    connect(vipnoInput, &QLineEdit::editingFinished, this, [this] {
        // Such a reader types the number after the field was left.
        const bool isReader = this->pricing.shownBlock() >= 0 &&
                              LocalDBUtil::getSysOptionByCatalogItem("member", "provider") == u"IDCARD";
        isReader ? QTimer::singleShot(1000, this, &RateFields::findMember) : findMember();
    });
    // Another price asks for its reason while it is typed, so that this is the next field.
    connect(todayprice, &ResrvSuggestNumbericTextInput::valueChanged, this, [this] {
        this->pricing.part().realRate = shownPrice = todayprice->value();
        if (!this->pricing.needsReason())
            this->pricing.part().dscReason = "";
        showRecord();
    });
    connect(todayprice, &DropField::committed, this, [this] { this->pricing.confirm({}); });
    connect(todayprice, &DropField::dropDownOpened, this, &RateFields::showNights);
    connect(editRsvRateBtn, &QPushButton::clicked, this, &RateFields::editNights);
    // What was refused in one language isn't told in another.
    followLanguage(todayprice, [this] {
        for (auto &code : codes)
            acceptField(code.field);
        for (DropField *field : std::initializer_list<DropField *>{companyInput, todayprice})
            acceptField(field);
    });

    connect(&pricing, &Pricing::changed, this, &RateFields::showEdited);
    connect(&pricing, &Pricing::ratecodesOffered, this, [this](const QStringList &offered) {
        RateCodeSelectView::choose(offered.join(u','), {this, [this](const QString &code) {
                                                            if (!code.isEmpty())
                                                                this->pricing.chooseRatecode(code);
                                                        }});
    });
    connect(&pricing, &Pricing::refused, this, [](const QString &text) { TheAlert::show(Language::text(text)); });
    connect(&pricing, &Pricing::failed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void RateFields::makeFields()
{
    const auto code = [this](QString MasterBase::*stored, SuggestDataInput *field) {
        codes.push_back({field, [this, stored]() -> QString & { return stay->masterBase.*stored; }});
        return field;
    };
    // Each block of a reservation has its own.
    const auto priced = [this](QString &(*of)(const Pricing::Part &), SuggestDataInput *field) {
        codes.push_back({field, [this, of]() -> QString & { return of(pricing.part()); }});
        return field;
    };
    const auto ratecodeOf = [](const Pricing::Part &part) -> QString & { return part.ratecode; };
    const auto ratecodes = [this](const SuggestAnswer &answer) { pricing.listRatecodes(answer); };
    rateCodeCategoryInput = priced([](const Pricing::Part &part) -> QString & { return part.ratecodeCategory; },
                                   new SuggestDataInput(SuggestCodeBase, [this] {
                                       const auto &base = stay->masterBase;
                                       const bool individual =
                                           base.grpAccnt.orZero() == 0 && base.rsvClass != StayClass::GROUP;
                                       return MivoUtil::getRateCodeCategroy(individual, pricing.kind().flag == '7');
                                   }));
    rateCodeInput = priced(ratecodeOf, new SuggestDataInput(SuggestRateCode, ratecodes));
    coderateHour = priced(ratecodeOf, new SuggestDataInput(SuggestHourRateCode, ratecodes));
    marketActivityInput =
        code(&MasterBase::mktactCode, new SuggestDataInput(SuggestSalesActivity, [this](const SuggestAnswer &answer) {
            const auto &base = stay->masterBase;
            const auto part = pricing.part();
            const int block = pricing.shownBlock();
            const int rooms =
                block < 0 ? base.rmnum : stay->rsvSrcList[block].rmnum + arrangedRooms(*stay, stay->rsvSrcList[block]);
            const auto reserved = block < 0                       ? QDateTime()
                                  : base.createDatetime.isValid() ? base.createDatetime
                                                                  : QDateTime::currentDateTime();
            MarketActivityFacadeService::listMarketActivityCodeInput(
                {}, part.arr, part.dep, "WLK", part.rmtype, base.rmno, part.ratecode, reserved, QString::number(rooms),
                base.memberNo, base.companyId.toString(), base.agentId.toString(), base.sourceId.toString(),
                stay->masterGuest.idNo, answer);
        }));
    marketActivityInput->textInput->setMaxLength(10);
    codeTransactionInput =
        code(&MasterBase::payCode,
             new SuggestDataInput(SuggestCodeDescript, [] { return LocalDBUtil::getCodeTransactionPay(); }));
    promotionInput = code(&MasterBase::promotion, new CodeBaseInput("promotion"));
    descReasonInput = priced([](const Pricing::Part &part) -> QString & { return part.dscReason; },
                             new SuggestDataInput(SuggestDescReason, serverList("descReason")));
    packages = priced([](const Pricing::Part &part) -> QString & { return part.packages; },
                      new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f")));
    market = code(&MasterBase::market, new SuggestDataInput(SuggestCodeBase, [this] {
        return MivoUtil::filterMarketCode(stay->masterBase.ratecodeCategory);
    }));
    src = code(&MasterBase::src, new CodeBaseInput("src_code"));
    channel = code(&MasterBase::channel, new CodeBaseInput("channel"));
    rsvTypeTi = code(&MasterBase::rsvType, new SuggestDataInput(SuggestRsvType, serverList("list_rsvtype_f", "1=1")));
    salesManInput = code(&MasterBase::salesman,
                         new SuggestDataInput(SuggestSalesMan, serverList("list_salesman_f", "b.sta = 'I'")));
    cmscodeInput =
        code(&MasterBase::cmscode,
             new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", " is_halt = 'F' AND is_nego = 'F' ")));
}

void RateFields::setPageValues()
{
    rateCodeCategoryInput->forgetSuggestDatas();
    const std::pair<ElidedLabel *, QString> orders[] = {{agencyOrderNo, stay->masterSub.otaRsvNo},
                                                        {vyRsvNo, stay->masterSub.vyRsvNo}};
    for (const auto &[label, number] : orders) {
        label->setText(number);
        label->setVisible(!number.isEmpty());
    }
    vipnoInput->setText(stay->masterBase.memberNo);
    showTonight({});
    showRecord();
    if (todayprice->isVisible())
        opened();
}

void RateFields::opened()
{
    showRecord();
    pricing.findCardHolder();
    showNights();
    pricing.askAgain();
}

// What the record has now; a field that is typed in keeps its text until it is left.
void RateFields::showRecord()
{
    const auto &base = stay->masterBase;
    const auto &rate = pricing.kind();
    const bool otherRates = std::exchange(listedFor, pricing.ratecodeKey()) != listedFor;
    const auto part = pricing.part();
    for (auto &[field, code, shown] : codes) {
        const auto text = field == (pricing.isByHour() ? rateCodeInput : coderateHour) ? QString() : code();
        const bool isListed = field == rateCodeInput || field == coderateHour || field == market;
        if (otherRates && isListed)
            field->forgetSuggestDatas();
        if (shown != text || (otherRates && isListed))
            field->setText(shown = text);
    }
    const auto company = rate.partner == RateKind::Company ? companyOf(*stay, rate) : 0;
    if (std::exchange(shownCompany, company) != company) {
        companyInput->forgetSuggestDatas();
        companyInput->setText(company > 0 ? Num(company).toString() : QString());
        companyInput->textInput->setTranslate(stay->companyDes);
    }
    if (std::exchange(shownCard, base.memberNo) != base.memberNo)
        vipnoInput->setText(base.memberNo);
    if (std::exchange(shownPrice, part.realRate) != part.realRate) {
        // The hotel limits what is typed; what is agreed already stays as it is.
        if (pricing.shownBlock() >= 0)
            todayprice->setForm(
                {.floatFigure = part.realRate.cents() % 100
                                    ? 2
                                    : LocalDBUtil::getSysOptionByCatalogItem("walkin", "allow_price_float").toInt()});
        todayprice->setValue(part.realRate.toDouble());
    }

    const bool byHour = pricing.isByHour();
    rateCodeCategoryInput->setVisible(!byHour);
    rateCodeInput->setVisible(!byHour);
    coderateHour->setVisible(byHour);
    companyInput->setVisible(rate.partner == RateKind::Company);
    vipnoInput->setVisible(rate.partner == RateKind::Member);
    showInfoBody->setText(pricing.cardHolder());
    showInfoBody->setVisible(rate.partner == RateKind::Member && !pricing.cardHolder().isEmpty());
    promotionInput->setVisible(rate.partner == RateKind::Promotion);
    partnerCaption->setVisible(rate.partner != RateKind::Nobody);
    if (rate.partner != RateKind::Nobody)
        setCaption(partnerCaption, rate.caption);
    todayprice->setVisible(rate.price != RateKind::Free);
    descReasonInput->setVisible(pricing.needsReason());
    lock();
}

void RateFields::showEdited()
{
    showRecord();
    getPageValues();
    stay.edited();
}

void RateFields::lock()
{
    const StayLocks locks(*stay);
    const bool mayChange = UserManager::checkAuth(right) == u"1";
    const bool fixed = locks.rate || pricing.isArranged();
    for (auto *field : std::initializer_list<SuggestDataInput *>{rateCodeCategoryInput, companyInput, market, src})
        field->setEditable(!fixed);
    // Those the booking centre leaves to the hotel.
    for (auto *field : {coderateHour, promotionInput, cmscodeInput, packages})
        field->setEditable(!locks.all);
    vipnoInput->setReadOnly(locks.all);
    rateCodeInput->setEditable(!fixed && !pricing.isRatecodeFixed());
    marketActivityInput->setEditable(locks.all || !fixed);
    if (pricing.shownBlock() >= 0) {
        for (auto *field : {marketActivityInput, rsvTypeTi})
            field->setEditable(!fixed);
        for (auto *field : {salesManInput, codeTransactionInput})
            field->setEditable(!locks.all);
    }
    channel->setEditable(!locks.channel);
    // The rates of a long stay are agreed night by night.
    todayprice->setEditable(!fixed && mayChange && pricing.kind().flag != '7');
    descReasonInput->setEditable(mayChange);
    nightsBox->setVisible(!stay->isNew() && !stay->isDayuse() && pricing.part().days().nights() > 0);
    editRsvRateBtn->setEnabled(LocalDBUtil::getSysOptionByCatalogItem("reserve", "use_daily_rsv_rate") == u"T");
}

void RateFields::getPageValues()
{
    auto &base = stay->masterBase;
    // Only a card that was found counts.
    if (!vipnoInput->isHidden() && vipnoInput->isModified() && vipnoInput->text().isEmpty())
        base.memberNo = shownCard = "";
    stay->companyDes = companyInput->isHidden() ? QString() : companyInput->translate();
    stay->ratecodeDes = (pricing.isByHour() ? coderateHour : rateCodeInput)->translate();
    // The fields know only what goes with the chosen category.
    stay->ratecodeCateDes =
        MivoUtil::codeBaseCodeToDescript(StaticConst::RATECODE_CATEGROY, pricing.part().ratecodeCategory);
    stay->marketDes = MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, base.market);
    stay->srcDes = MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, base.src);
    stay->channelDes = MivoUtil::codeBaseCodeToDescript(StaticConst::CHANNEL, base.channel);
}

// Nobody can mend what the booking centre keeps, or what this user may not change.
static bool given(const ShownStay &stay, const SuggestDataInput *field)
{
    return field->isHidden() || !field->text().isEmpty() || (!stay.loaded().isNew() && !field->editable());
}

QList<FieldCheck> RateFields::rateChecks() const
{
    const auto &rate = pricing.kind();
    const bool byHour = pricing.isByHour();
    const bool wasLong = RateKind::ofCategory(stay.loaded().masterBase.ratecodeCategory).flag == '7';
    const bool sameLength = stay->isNew() || stay->masterBase.grpAccnt.orZero() > 0 || wasLong == (rate.flag == '7');
    const bool isOffered = rateCodeCategoryInput->isKnown() || !rateCodeCategoryInput->editable();
    const double price = todayprice->value();
    return {
        {rateCodeCategoryInput, given(stay, rateCodeCategoryInput), "room_rate_type_null"},
        {rateCodeCategoryInput, byHour || (isOffered && sameLength), "choose_right_rate_type"},
        {vipnoInput, rate.partner != RateKind::Member || !vipnoInput->text().isEmpty(), "vip_no_not_null"},
        {vipnoInput, rate.partner != RateKind::Member || vipnoInput->text() == stay->masterBase.memberNo,
         "list_mem_card_prompt"},
        {companyInput, rate.partner != RateKind::Company || companyInput->value() > 0 || !companyInput->editable(),
         "treaty_un_not_null"},
        {promotionInput, given(stay, promotionInput), "salespro_code_not_null"},
        {rateCodeInput, given(stay, rateCodeInput), "room_rate_code_null"},
        {coderateHour, given(stay, coderateHour), "room_rate_code_null"},
        {todayprice,
         rate.price == RateKind::Free || price > 0 ||
             (price == price && pricing.part().realRate.isSet() && !pricing.isPriceMissing()),
         "houseprice_input_illeg"},
        {descReasonInput, given(stay, descReasonInput), "houseprice_modify_choice_reason"},
    };
}

QList<FieldCheck> RateFields::salesChecks() const
{
    return {{market, given(stay, market), "market_code_not_null"},
            {src, given(stay, src), "sourse_code_not_null"},
            {channel, given(stay, channel), "ditch_not_null"}};
}

void RateFields::findMember()
{
    const auto typed = vipnoInput->text().trimmed();
    if (typed.isEmpty() || typed == stay->masterBase.memberNo)
        return;
    ListMemberQueryWnd::open(typed, {this, [this](const QString &action, const QVariant &found) {
                                         const auto sta = value(found, "sta").toString();
                                         if (action == u"close")
                                             return vipnoInput->setText(stay->masterBase.memberNo);
                                         if (sta == u"I" || sta == u"Y") {
                                             if (action == u"self")
                                                 Q_EMIT holderChosen(found);
                                             return pricing.chooseCard(value(found, "card_no").toString(),
                                                                       action == u"self");
                                         }
                                         vipnoInput->clear();
                                         vipnoInput->setFocus();
                                         TheAlert::show(Language::text("card_unavailable"));
                                     }});
}

// What each night costs, below the price of today.
void RateFields::showNights()
{
    pricing.listNights({this, nightly([this](const QVariantList &nights) {
                            const auto isToday = [](const QVariant &night) {
                                return firstOf(night, "rsvDate", "date").toDateTime().date() ==
                                       DateUtils::bizDate.value().date();
                            };
                            const auto today = std::find_if(nights.begin(), nights.end(), isToday);
                            todayprice->setSuggestDatas(nights, today == nights.end() ? 0 : today - nights.begin());
                            if (!stay->isNew())
                                showTonight(nights);
                        })});
}

// Nights may cost more or less than today's price, and a market activity may change that of tonight.
void RateFields::showTonight(const QVariantList &rows)
{
    QSet<QString> prices;
    for (const auto &night : rows)
        if (isRoomRate(night))
            prices.insert(Money(value(night, "realRate").toDouble()).toString());
    priceRemark->setText(prices.size() > 1 ? Language::text("nightly_rates_differ") : QString());
    MivoUtil::ActivityRate tonight;
    if (!stay->isNew() && !stay->masterBase.mktactCode.isEmpty())
        tonight = MivoUtil::getRealRateByMarketActivity(rows);
    realRateT->setText(tonight.realRate.toString());
    realRateT->setVisible(tonight.hasMarketActivity);
}

void RateFields::editNights()
{
    const bool mayChange = !StayLocks(*stay).rate && UserManager::checkAuth(right) == u"1";
    DailyRates::open(asStay(stay.loaded(), pricing.shownBlock()), mayChange,
                     {this, [this] { Q_EMIT nightsEdited(); }});
}
