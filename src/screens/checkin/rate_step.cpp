#include "screens/checkin/rate_step.h"

#include "base/language.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/pricing.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/rate/stay_rates.h"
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

MasterStepContainer3::MasterStepContainer3(ShownStay &stay, Pricing &pricing)
    : StayStep(stay)
    , pricing(pricing)
    , partnerCaption(new ElidedLabel)
    , showInfoBody(new ElidedLabel)
    , realRateT(new ElidedLabel)
    , priceRemark(new ElidedLabel)
    , agencyOrderNo(new ElidedLabel)
    , vyRsvNo(new ElidedLabel)
    , companyInput(new CompanyInput([&pricing]() -> const RateKind & { return pricing.kind(); }))
    , vipnoInput(new QLineEdit)
    , todayprice(new ResrvSuggestNumbericTextInput({{"rsvDate|date", "date", 110}, {"realRate|rate1", "price", 90}}))
    , nightsBox(new QWidget)
    , editRsvRateBtn(new QPushButton)
{
    makeFields();
    setText(editRsvRateBtn, "modify_label");
    setLook(priceRemark, "muted");
    vipnoInput->setInputMethodHints(Qt::ImhLatinOnly);
    Row{noMargin, editRsvRateBtn, {priceRemark, 1}}.attachTo(nightsBox);

    WideForm form{"room_rate_type",
                  rateCodeCategoryInput,
                  header(partnerCaption),
                  companyInput,
                  vipnoInput,
                  promotionInput,
                  br,
                  "vip_name_colon",
                  showInfoBody,
                  br,
                  "room_rate_code_colon",
                  rateCodeInput,
                  coderateHour,
                  "house_price_colon",
                  todayprice,
                  br,
                  "preferential_reason",
                  descReasonInput,
                  "tonight_rate",
                  realRateT,
                  br,
                  "daily_roomrate",
                  nightsBox,
                  br,
                  "market_colon",
                  market,
                  "source_colon",
                  src,
                  br,
                  "ditch_colon",
                  channel,
                  "res_type_colon",
                  rsvTypeTi,
                  br,
                  "packrate_colon",
                  packages,
                  "salesman_colon",
                  salesManInput,
                  br,
                  "simple_m_active",
                  marketActivityInput,
                  "card_sale_paycode",
                  codeTransactionInput,
                  br,
                  "agency_order_no",
                  agencyOrderNo,
                  "web_order_no",
                  vyRsvNo,
                  br,
                  "commission_code_colon",
                  cmscodeInput};
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);

    for (auto &code : codes)
        connect(code.field, &DropField::changed, this, [this, &code] {
            this->stay->masterBase.*code.stored = code.shown = code.field->text();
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
    connect(vipnoInput, &QLineEdit::editingFinished, this, &MasterStepContainer3::findMember);
    // Another price asks for its reason while it is typed, so that this is the next field.
    connect(todayprice, &ResrvSuggestNumbericTextInput::valueChanged, this, [this] {
        this->stay->masterBase.realRate = shownPrice = todayprice->value();
        if (!this->pricing.needsReason())
            this->stay->masterBase.dscReason = "";
        showRecord();
    });
    connect(todayprice, &DropField::committed, this, [this] { this->pricing.confirm({}); });
    connect(todayprice, &DropField::dropDownOpened, this, &MasterStepContainer3::showNights);
    connect(editRsvRateBtn, &QPushButton::clicked, this, &MasterStepContainer3::editNights);
    // What was refused in one language isn't told in another.
    followLanguage(this, [this] {
        for (auto *field : findChildren<DropField *>())
            acceptField(field);
    });

    connect(&pricing, &Pricing::changed, this, &MasterStepContainer3::showEdited);
    connect(&pricing, &Pricing::ratecodesOffered, this, [this](const QStringList &offered) {
        RateCodeSelectView::choose(offered.join(u','), {this, [this](const QString &code) {
                                                            if (!code.isEmpty())
                                                                this->pricing.chooseRatecode(code);
                                                        }});
    });
    connect(&pricing, &Pricing::refused, this, [](const QString &text) { TheAlert::show(Language::text(text)); });
    connect(&pricing, &Pricing::failed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

void MasterStepContainer3::makeFields()
{
    const auto code = [this](QString MasterBase::*stored, SuggestDataInput *field) {
        codes.push_back({field, stored});
        return field;
    };
    const auto ratecodes = [this](const SuggestAnswer &answer) { pricing.listRatecodes(answer); };
    rateCodeCategoryInput = code(&MasterBase::ratecodeCategory, new SuggestDataInput(SuggestCodeBase, [this] {
        const auto &base = stay->masterBase;
        return MivoUtil::getRateCodeCategroy(base.grpAccnt.orZero() == 0, pricing.kind().flag == '7');
    }));
    rateCodeInput = code(&MasterBase::ratecode, new SuggestDataInput(SuggestRateCode, ratecodes));
    coderateHour = code(&MasterBase::ratecode, new SuggestDataInput(SuggestHourRateCode, ratecodes));
    marketActivityInput =
        code(&MasterBase::mktactCode, new SuggestDataInput(SuggestCodeBase, [this](const SuggestAnswer &answer) {
            const auto &base = stay->masterBase;
            MarketActivityFacadeService::listMarketActivityCodeInput(
                {}, base.arr, base.dep, "WLK", base.rmtype, base.rmno, base.ratecode, {}, QString::number(base.rmnum),
                base.memberNo, base.companyId.toString(), base.agentId.toString(), base.sourceId.toString(),
                stay->masterGuest.idNo, answer);
        }));
    codeTransactionInput =
        code(&MasterBase::payCode,
             new SuggestDataInput(SuggestCodeDescript, [] { return LocalDBUtil::getCodeTransactionPay(); }));
    promotionInput = code(&MasterBase::promotion, new CodeBaseInput("promotion"));
    descReasonInput = code(&MasterBase::dscReason, new SuggestDataInput(SuggestDescReason, serverList("descReason")));
    packages =
        code(&MasterBase::packages, new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f")));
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

void MasterStepContainer3::setPageValues()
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
    if (openFlag())
        askDetails();
}

void MasterStepContainer3::opened()
{
    stay->selectedStepName = stepName;
    showRecord();
    askDetails();
    pricing.askAgain();
    auto *first = pricing.isByHour() ? coderateHour : rateCodeCategoryInput;
    first->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer3::askDetails()
{
    pricing.findCardHolder();
    showNights();
}

// What the record has now; a field that is typed in keeps its text until it is left.
void MasterStepContainer3::showRecord()
{
    const auto &base = stay->masterBase;
    const auto &rate = pricing.kind();
    const bool otherRates = std::exchange(listedFor, pricing.ratecodeKey()) != listedFor;
    for (auto &[field, code, shown] : codes) {
        const auto text = field == (pricing.isByHour() ? rateCodeInput : coderateHour) ? QString() : base.*code;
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
    if (std::exchange(shownPrice, base.realRate) != base.realRate)
        todayprice->setValue(base.realRate.toDouble());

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

void MasterStepContainer3::showEdited()
{
    showRecord();
    getPageValues();
    stay.edited();
}

void MasterStepContainer3::lock()
{
    const StayLocks locks(*stay);
    const bool mayChange = UserManager::checkAuth("recept!chgrate") == u"1";
    for (auto *field : std::initializer_list<SuggestDataInput *>{rateCodeCategoryInput, companyInput, market, src})
        field->setEditable(!locks.rate);
    // Those the booking centre leaves to the hotel.
    for (auto *field : {coderateHour, promotionInput, cmscodeInput, packages})
        field->setEditable(!locks.all);
    vipnoInput->setReadOnly(locks.all);
    rateCodeInput->setEditable(!locks.rate && !pricing.isRatecodeFixed());
    marketActivityInput->setEditable(locks.all || !locks.rate);
    channel->setEditable(!locks.channel);
    // The rates of a long stay are agreed night by night.
    todayprice->setEditable(!locks.rate && mayChange && pricing.kind().flag != '7');
    descReasonInput->setEditable(mayChange);
    nightsBox->setVisible(!stay->isNew() && !stay->isDayuse() && nightsOf(*stay) > 0);
    editRsvRateBtn->setEnabled(LocalDBUtil::getSysOptionByCatalogItem("reserve", "use_daily_rsv_rate") == u"T");
}

// The record has the codes already.
void MasterStepContainer3::getPageValues()
{
    auto &base = stay->masterBase;
    // Only a card that was found counts.
    if (!vipnoInput->isHidden() && vipnoInput->isModified() && vipnoInput->text().isEmpty())
        base.memberNo = shownCard = "";
    stay->companyDes = companyInput->isHidden() ? QString() : companyInput->translate();
    stay->ratecodeDes = (pricing.isByHour() ? coderateHour : rateCodeInput)->translate();
    // The fields know only what goes with the chosen category.
    stay->ratecodeCateDes = MivoUtil::codeBaseCodeToDescript(StaticConst::RATECODE_CATEGROY, base.ratecodeCategory);
    stay->marketDes = MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, base.market);
    stay->srcDes = MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, base.src);
    stay->channelDes = MivoUtil::codeBaseCodeToDescript(StaticConst::CHANNEL, base.channel);
}

bool MasterStepContainer3::validate()
{
    const auto &rate = pricing.kind();
    const bool byHour = pricing.isByHour();
    const bool wasLong = RateKind::ofCategory(stay.loaded().masterBase.ratecodeCategory).flag == '7';
    const bool sameLength = stay->isNew() || stay->masterBase.grpAccnt.orZero() > 0 || wasLong == (rate.flag == '7');
    // Nobody can mend what the booking centre keeps, or what this user may not change.
    const auto given = [this](const SuggestDataInput *field) {
        return field->isHidden() || !field->text().isEmpty() || (!stay->isNew() && !field->editable());
    };
    const bool isOffered = rateCodeCategoryInput->isKnown() || !rateCodeCategoryInput->editable();
    const double price = todayprice->value();
    return checkFields({
        {rateCodeCategoryInput, given(rateCodeCategoryInput), "room_rate_type_null"},
        {rateCodeCategoryInput, byHour || (isOffered && sameLength), "choose_right_rate_type"},
        {vipnoInput, rate.partner != RateKind::Member || !vipnoInput->text().isEmpty(), "vip_no_not_null"},
        {vipnoInput, rate.partner != RateKind::Member || vipnoInput->text() == stay->masterBase.memberNo,
         "list_mem_card_prompt"},
        {companyInput, rate.partner != RateKind::Company || companyInput->value() > 0 || !companyInput->editable(),
         "treaty_un_not_null"},
        {promotionInput, given(promotionInput), "salespro_code_not_null"},
        {rateCodeInput, given(rateCodeInput), "room_rate_code_null"},
        {coderateHour, given(coderateHour), "room_rate_code_null"},
        {todayprice, rate.price == RateKind::Free || price > 0 || (price == price && !pricing.isPriceMissing()),
         "houseprice_input_illeg"},
        {market, given(market), "market_code_not_null"},
        {src, given(src), "sourse_code_not_null"},
        {channel, given(channel), "ditch_not_null"},
        {descReasonInput, given(descReasonInput), "houseprice_modify_choice_reason"},
    });
}

bool MasterStepContainer3::closing()
{
    getPageValues();
    if (!validate())
        return false;
    Q_EMIT completed();
    return true;
}

void MasterStepContainer3::confirm(const Reply<> &allowed) { pricing.confirm(allowed); }

void MasterStepContainer3::findMember()
{
    const auto typed = vipnoInput->text().trimmed();
    if (typed.isEmpty() || typed == stay->masterBase.memberNo)
        return;
    ListMemberQueryWnd::open(typed, {this, [this](const QString &action, const QVariant &found) {
                                         const auto sta = value(found, "sta").toString();
                                         if (action == u"close")
                                             return vipnoInput->setText(stay->masterBase.memberNo);
                                         if (sta == u"I" || sta == u"Y")
                                             return pricing.chooseCard(value(found, "card_no").toString(),
                                                                       action == u"self");
                                         vipnoInput->clear();
                                         vipnoInput->setFocus();
                                         TheAlert::show(Language::text("card_unavailable"));
                                     }});
}

// What each night costs, below the price of today.
void MasterStepContainer3::showNights()
{
    pricing.listNights({this, nightly([this](const QVariantList &nights) {
                            todayprice->setSuggestDatas(nights);
                            if (!stay->isNew())
                                showTonight(nights);
                        })});
}

// Nights may cost more or less than today's price, and a market activity may change that of tonight.
void MasterStepContainer3::showTonight(const QVariantList &rows)
{
    QSet<QString> prices;
    for (const auto &night : rows)
        if (const auto type = value(night, "type").toString();
            type.isEmpty() || type == MarketActivityConstant::DIS_RMFEE)
            prices.insert(Money(value(night, "realRate").toDouble()).toString());
    priceRemark->setText(prices.size() > 1 ? Language::text("nightly_rates_differ") : QString());
    MivoUtil::ActivityRate tonight;
    if (!stay->isNew() && !stay->masterBase.mktactCode.isEmpty())
        tonight = MivoUtil::getRealRateByMarketActivity(rows);
    realRateT->setText(tonight.realRate.toString());
    realRateT->setVisible(tonight.hasMarketActivity);
}

void MasterStepContainer3::editNights()
{
    const auto &saved = stay.loaded();
    const bool isLong = RateKind::ofCategory(saved.masterBase.ratecodeCategory).flag == '7';
    const bool mayChange = !StayLocks(*stay).rate && UserManager::checkAuth("recept!chgrate") == u"1";
    const Reply<> changed{this, [this] { EventLocator::dispatchEvent(EventTypes::MASTER_REFRESH, stepName); }};
    const auto open = [=](const QList<RsvRate> &rows) {
        auto *panel = isLong ? new EditRsvRateForLBF(saved, rows, mayChange)
                             : new ResrvEditRsvRateCalloutPanel(saved, rows, mayChange);
        panel->open(nullptr, true, changed);
    };
    FMasterFacadeService::listRsvRate({}, saved.masterBase.rsvSrcId, saved.masterBase.rmtype, saved.masterBase.ratecode,
                                      {whileOpen(), nightly(open)});
}
