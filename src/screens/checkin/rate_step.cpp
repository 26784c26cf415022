#include "screens/checkin/rate_step.h"

#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/room/room_service.h"
#include "hotel/sales/market_activity_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/system/common_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/sql.h"
#include "local/code_lists.h"
#include "local/code_texts.h"
#include "local/options.h"
#include "local/transaction_codes.h"
#include "screens/stay/company_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

MasterStepContainer3::MasterStepContainer3(ShownStay &stay)
    : StayStep(stay)
    , partnerCaption(new ElidedLabel)
    , showInfoBody(new ElidedLabel)
    , realRateT(new ElidedLabel)
    , priceRemark(new ElidedLabel)
    , agencyOrderNo(new ElidedLabel)
    , vyRsvNo(new ElidedLabel)
    , companyInput(new CompanyInput([this]() -> const RateKind & { return kind(); }))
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

    connect(rateCodeCategoryInput, &DropField::changed, this, &MasterStepContainer3::categoryChanged);
    for (auto *field : {rateCodeInput, coderateHour}) {
        connect(field, &DropField::changed, this, &MasterStepContainer3::rateChosen);
        connect(field, &SuggestDataInput::selectedItemChanged, this, &MasterStepContainer3::takeRateDefaults);
    }
    connect(companyInput, &DropField::changed, this, &MasterStepContainer3::companyChosen);
    connect(vipnoInput, &QLineEdit::editingFinished, this, &MasterStepContainer3::findMember);
    // Another price asks for its reason while it is typed, so that this is the next field.
    connect(todayprice, &ResrvSuggestNumbericTextInput::valueChanged, this, &MasterStepContainer3::showReason);
    connect(todayprice, &DropField::committed, this, [this] { confirm({}); });
    connect(todayprice, &DropField::dropDownOpened, this, &MasterStepContainer3::showNights);
    connect(editRsvRateBtn, &QPushButton::clicked, this, &MasterStepContainer3::editNights);
    // What was refused in one language isn't told in another.
    followLanguage(this, [this] {
        for (auto *field : findChildren<DropField *>())
            acceptField(field);
    });
    connect(&stay, &ShownStay::classChosen, this, &MasterStepContainer3::chooseClass);
    connect(&stay, &ShownStay::rateAsked, this, &MasterStepContainer3::askPrice);
}

void MasterStepContainer3::makeFields()
{
    rateCodeCategoryInput = new SuggestDataInput(SuggestCodeBase, [this] {
        const auto &base = stay->masterBase;
        return MivoUtil::getRateCodeCategroy(base.grpAccnt.orZero() == 0,
                                             RateKind::ofCategory(base.ratecodeCategory).flag == '7');
    });
    rateCodeInput = new SuggestDataInput(SuggestRateCode, [this](const SuggestAnswer &answer) {
        const auto category = rateCodeCategoryInput->text();
        if (kind().price == RateKind::Free)
            return FCommonFacadeService::listBySyslistMeta({}, "list_ratecode_f",
                                                           sqlText(u"a.category = ?", {category}), answer);
        FRoomFacadeService::listByRateQueryDto(
            {}, {}, rateSearch(*stay, partner()),
            {this, [category, answer](const QVariantList &rows) { answer(MivoUtil::filterRateCode(category, rows)); }});
    });
    coderateHour = new SuggestDataInput(SuggestHourRateCode, [this](const SuggestAnswer &answer) {
        FRoomFacadeService::listHourRateCodeByRateQueryDto({}, hourRateSearch(*stay), answer);
    });
    marketActivityInput = new SuggestDataInput(SuggestCodeBase, [this](const SuggestAnswer &answer) {
        const auto &base = stay->masterBase;
        MarketActivityFacadeService::listMarketActivityCodeInput(
            {}, base.arr, base.dep, "WLK", base.rmtype, base.rmno, rateField()->text(), {}, QString::number(base.rmnum),
            base.memberNo, base.companyId.toString(), base.agentId.toString(), base.sourceId.toString(),
            stay->masterGuest.idNo, answer);
    });
    codeTransactionInput =
        new SuggestDataInput(SuggestCodeDescript, [] { return LocalDBUtil::getCodeTransactionPay(); });
    promotionInput = new CodeBaseInput("promotion");
    descReasonInput = new SuggestDataInput(SuggestDescReason, serverList("descReason"));
    packages = new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f"));
    market = new SuggestDataInput(SuggestCodeBase,
                                  [this] { return MivoUtil::filterMarketCode(rateCodeCategoryInput->text()); });
    src = new CodeBaseInput("src_code");
    channel = new CodeBaseInput("channel");
    rsvTypeTi = new SuggestDataInput(SuggestRsvType, serverList("list_rsvtype_f", "1=1"));
    salesManInput = new SuggestDataInput(SuggestSalesMan, serverList("list_salesman_f", "b.sta = 'I'"));
    cmscodeInput =
        new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", " is_halt = 'F' AND is_nego = 'F' "));
}

const RateKind &MasterStepContainer3::kind() const { return RateKind::ofCategory(rateCodeCategoryInput->text()); }

RatePartner MasterStepContainer3::partner() const
{
    return {QString(QLatin1Char(kind().flag)), preVIPCardNo, companyInput->value(), companyInput->isGroupCompany()};
}

SuggestDataInput *MasterStepContainer3::rateField() const { return stay->isDayuse() ? coderateHour : rateCodeInput; }

void MasterStepContainer3::setPageValues()
{
    const auto &base = stay->masterBase;
    fixedByCard = defaultsDue = false;
    cardPackages.clear();
    for (auto *answers : {&price, &card, &nightly})
        answers->forget();
    rateCodeCategoryInput->forgetSuggestDatas();
    rateCodeCategoryInput->setText(base.ratecodeCategory);
    const auto company = companyOf(*stay, kind());
    companyInput->setText(company > 0 ? Num(company).toString() : QString());
    companyInput->textInput->setTranslate(stay->companyDes);
    vipnoInput->setText(base.memberNo);
    preVIPCardNo = base.memberNo;
    showInfoBody->clear();
    promotionInput->setText(base.promotion);
    rateCodeInput->forgetSuggestDatas();
    rateField()->setText(base.ratecode);
    // A price that was typed and parked may not have been allowed yet.
    const auto &before = stay.loaded().masterBase;
    acceptedPrice = stay->isNew() || base.negoRate != before.negoRate ? base.negoRate : before.realRate;
    pricedCode = base.ratecode;
    priceDue = priceMissing = false;
    afterPrice = {};
    todayprice->setValue(base.realRate.toDouble());
    const std::pair<SuggestDataInput *, QString> fields[] = {{descReasonInput, base.dscReason},
                                                             {packages, base.packages},
                                                             {market, base.market},
                                                             {src, base.src},
                                                             {channel, base.channel},
                                                             {rsvTypeTi, base.rsvType},
                                                             {salesManInput, base.salesman},
                                                             {cmscodeInput, base.cmscode},
                                                             {marketActivityInput, base.mktactCode},
                                                             {codeTransactionInput, base.payCode}};
    for (const auto &[field, code] : fields)
        field->setText(code);
    const std::pair<ElidedLabel *, QString> orders[] = {{agencyOrderNo, stay->masterSub.otaRsvNo},
                                                        {vyRsvNo, stay->masterSub.vyRsvNo}};
    for (const auto &[label, number] : orders) {
        label->setText(number);
        label->setVisible(!number.isEmpty());
    }
    showTonight({});
    showKind();
    const bool hasPrice = base.negoRate != Money(0) || base.realRate != Money(0);
    if (stay->isNew() && (!stay->isTray || !hasPrice))
        askPrice(base.rsvClass, pricedRmtype(*stay));
    if (openFlag())
        askDetails();
}

void MasterStepContainer3::opened()
{
    stay->selectedStepName = stepName;
    // The guest step may have another card by now.
    if (stay->masterBase.memberNo != preVIPCardNo) {
        preVIPCardNo = stay->masterBase.memberNo;
        vipnoInput->setText(preVIPCardNo);
    }
    showKind();
    askDetails();
    if (priceMissing)
        askPrice(stay->masterBase.rsvClass, pricedRmtype(*stay));
    auto *first = kind().price == RateKind::PerHour ? coderateHour : rateCodeCategoryInput;
    first->setFocus(Qt::TabFocusReason);
}

void MasterStepContainer3::askDetails()
{
    askCard();
    showNights();
}

void MasterStepContainer3::showKind()
{
    const auto &rate = kind();
    const bool byHour = stay->isDayuse();
    rateCodeCategoryInput->setVisible(!byHour);
    rateCodeInput->setVisible(!byHour);
    coderateHour->setVisible(byHour);
    companyInput->setVisible(rate.partner == RateKind::Company);
    vipnoInput->setVisible(rate.partner == RateKind::Member);
    showInfoBody->setVisible(rate.partner == RateKind::Member && !showInfoBody->text().isEmpty());
    promotionInput->setVisible(rate.partner == RateKind::Promotion);
    partnerCaption->setVisible(rate.partner != RateKind::Nobody);
    if (rate.partner != RateKind::Nobody)
        setCaption(partnerCaption, rate.caption);
    todayprice->setVisible(rate.price != RateKind::Free);
    showReason();
    lock();
}

void MasterStepContainer3::showReason()
{
    descReasonInput->setVisible(!todayprice->isHidden() && Money(todayprice->value()) != stay->masterBase.negoRate);
}

void MasterStepContainer3::lock()
{
    const StayLocks locks(*stay);
    const bool mayChange = UserManager::checkAuth("recept!chgrate") == u"1";
    for (auto *field : std::initializer_list<SuggestDataInput *>{rateCodeCategoryInput, companyInput, coderateHour,
                                                                 promotionInput, market, src, cmscodeInput, packages})
        field->setEditable(!locks.rate);
    rateCodeInput->setEditable(!locks.rate && !fixedByCard);
    marketActivityInput->setEditable(locks.all || !locks.rate);
    channel->setEditable(!locks.channel);
    vipnoInput->setReadOnly(locks.rate);
    // The rates of a long stay are agreed night by night.
    todayprice->setEditable(!locks.rate && mayChange && kind().flag != '7');
    descReasonInput->setEditable(mayChange);
    nightsBox->setVisible(!stay->isNew() && !stay->isDayuse() && nightsOf(*stay) > 0);
    editRsvRateBtn->setEnabled(LocalDBUtil::getSysOptionByCatalogItem("reserve", "use_daily_rsv_rate") == u"T");
}

void MasterStepContainer3::getPageValues()
{
    auto &base = stay->masterBase;
    const auto &rate = kind();
    if (!stay->isDayuse())
        base.ratecodeCategory = rateCodeCategoryInput->text();
    stay->ratecodeCateDes = rateCodeCategoryInput->translate();
    // Only a card that was found counts, and it is in the record already.
    if (rate.partner == RateKind::Member && vipnoInput->isModified() && vipnoInput->text().isEmpty())
        base.memberNo = preVIPCardNo = "";
    if (rate.price != RateKind::Free)
        base.realRate = todayprice->value();
    // What has no field any more goes with the category or price that it belonged to; who only looks changes nothing.
    const auto &before = stay.loaded().masterBase;
    const bool sameCategory = base.ratecodeCategory == before.ratecodeCategory;
    if (rate.partner != RateKind::Company) {
        base.companyId = sameCategory ? before.companyId : 0;
        base.agentId = sameCategory ? before.agentId : 0;
        base.sourceId = sameCategory ? before.sourceId : 0;
    }
    if (!sameCategory) {
        if (rate.partner != RateKind::Member)
            base.memberType = "";
        if (rate.partner != RateKind::Promotion)
            base.promotion = "";
        if (rate.price == RateKind::Free)
            base.negoRate = base.rackRate = base.realRate = 0;
    }
    // A stay may name an agent beside its company.
    if (const char profile = rate.partner == RateKind::Company ? companyInput->profile() : 0;
        profile && companyInput->value() != companyOf(*stay, rate))
        setCompany(*stay, profile, companyInput->value());
    stay->companyDes = rate.partner == RateKind::Company ? companyInput->translate() : QString();
    stay->ratecodeDes = rateField()->translate();
    const std::pair<QString &, SuggestDataInput *> fields[] = {{base.ratecode, rateField()},
                                                               {base.packages, packages},
                                                               {base.market, market},
                                                               {base.src, src},
                                                               {base.channel, channel},
                                                               {base.rsvType, rsvTypeTi},
                                                               {base.salesman, salesManInput},
                                                               {base.cmscode, cmscodeInput},
                                                               {base.mktactCode, marketActivityInput},
                                                               {base.payCode, codeTransactionInput}};
    for (const auto &[stored, field] : fields)
        if (stored != field->text())
            stored = field->text();
    if (rate.partner == RateKind::Promotion)
        base.promotion = promotionInput->text();
    base.dscReason = !descReasonInput->isHidden()       ? descReasonInput->text()
                     : base.realRate == before.realRate ? before.dscReason
                                                        : QString("");
    // The fields know only what goes with the chosen category.
    stay->marketDes = MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, base.market);
    stay->srcDes = MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, base.src);
    stay->channelDes = MivoUtil::codeBaseCodeToDescript(StaticConst::CHANNEL, base.channel);
}

bool MasterStepContainer3::validate()
{
    const auto &rate = kind();
    const bool byHour = stay->isDayuse();
    const bool wasLong = RateKind::ofCategory(stay.loaded().masterBase.ratecodeCategory).flag == '7';
    const bool sameLength = stay->isNew() || stay->masterBase.grpAccnt.orZero() > 0 || wasLong == (rate.flag == '7');
    // Nobody can mend what the booking centre keeps, or what this user may not change.
    const auto given = [this](const SuggestDataInput *field) {
        return !field->text().isEmpty() || (!stay->isNew() && !field->editable());
    };
    const bool isOffered = rateCodeCategoryInput->isKnown() || !rateCodeCategoryInput->editable();
    const double price = todayprice->value();
    // A price that was typed just now may need its reason.
    showReason();
    return checkFields({
        {rateCodeCategoryInput, byHour || given(rateCodeCategoryInput), "room_rate_type_null"},
        {rateCodeCategoryInput, byHour || (isOffered && sameLength), "choose_right_rate_type"},
        {vipnoInput, rate.partner != RateKind::Member || !vipnoInput->text().isEmpty(), "vip_no_not_null"},
        {vipnoInput, rate.partner != RateKind::Member || vipnoInput->text() == preVIPCardNo, "list_mem_card_prompt"},
        {companyInput, rate.partner != RateKind::Company || companyInput->value() > 0 || !companyInput->editable(),
         "treaty_un_not_null"},
        {promotionInput, rate.partner != RateKind::Promotion || given(promotionInput), "salespro_code_not_null"},
        {rateCodeInput, byHour || given(rateCodeInput), "room_rate_code_null"},
        {coderateHour, !byHour || given(coderateHour), "room_rate_code_null"},
        {todayprice, rate.price == RateKind::Free || price > 0 || (price == price && !priceMissing),
         "houseprice_input_illeg"},
        {market, given(market), "market_code_not_null"},
        {src, given(src), "sourse_code_not_null"},
        {channel, given(channel), "ditch_not_null"},
        {descReasonInput, descReasonInput->isHidden() || given(descReasonInput), "houseprice_modify_choice_reason"},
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
