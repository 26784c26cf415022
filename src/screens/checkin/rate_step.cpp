#include "screens/checkin/rate_step.h"

#include "base/date_utils.h"
#include "hotel/common_service.h"
#include "hotel/company_search.h"
#include "hotel/constants.h"
#include "hotel/market_codes.h"
#include "hotel/rate_categories.h"
#include "hotel/rate_kind.h"
#include "hotel/rights_service.h"
#include "hotel/room_service.h"
#include "hotel/session.h"
#include "hotel/sql.h"
#include "hotel/stay_locks.h"
#include "hotel/stay_service.h"
#include "local/code_lists.h"
#include "local/options.h"
#include "local/transaction_codes.h"
#include "remote/background.h"
#include "ui/amount_inputs.h"
#include "ui/fault_message.h"
#include "ui/form.h"
#include "ui/label.h"
#include "ui/layout.h"
#include "ui/suggest_lists.h"
#include "ui/the_alert.h"

namespace {

QString option(const char *catalog, const QString &item)
{
    return LocalDBUtil::getSysOptionByCatalogItem(catalog, item);
}

SuggestDataInput *codes(const QString &catalogue)
{
    return new SuggestDataInput(SuggestCodeBase,
                                [catalogue] { return LocalDBUtil::getCodeBaseByParentCode(catalogue); });
}

// Companies that the hotel knows, by id, number or name.
QString companyCondition(const RateKind &kind, const QString &typed)
{
    auto condition = kind.profile ? sqlText(u"a.sys_cat = ?", {QString(QLatin1Char(kind.profile))}) : QString("1=1");
    if (!typed.isEmpty() && typed != u"0")
        condition += sqlText(u" AND (b.id = ? OR b.name LIKE ? OR a.manual_no LIKE ?)",
                             {typed, '%' + typed + '%', '%' + typed + '%'});
    if (option("reserve", "company_type_filter_date") == u"T")
        condition += " AND (a.valid_begin IS NULL OR a.valid_begin <= now()) AND (a.valid_end IS NULL OR a.valid_end "
                     ">= now())";
    return condition + " AND (" + MivoUtil::companyIsGroupSearchFilterSql() + ')';
}

constexpr CodeList SuggestPayer{.key = "id",
                                .descript = "name",
                                .match = {"name"},
                                .columns = {{{"id", "record_no", 90}, {"name", "name", 240}}},
                                .names = true,
                                .found = true,
                                .hidesCode = true};

} // namespace

MasterStepContainer3::MasterStepContainer3(ShownStay &stay)
    : StayStep(stay, StaticConst::MASTER_STEP3, "market_sale_3")
    , partnerCaption(new ElidedLabel)
    , vipnoInput(new QLineEdit)
    , todayprice(new ResrvSuggestNumbericTextInput({{"rsvDate|date", "date", 110}, {"realRate|rate1", "price", 90}}))
{
    rateCodeCategoryInput = new SuggestDataInput(SuggestCodeBase, [this] {
        const auto &base = this->stay->masterBase;
        return MivoUtil::getRateCodeCategroy(base.grpAccnt.orZero() == 0,
                                             RateKind::ofCategory(base.ratecodeCategory).flag == '7');
    });
    rateCodeInput = new SuggestDataInput(SuggestRateCode, [this](const SuggestAnswer &answer) {
        FRoomFacadeService::listByRateQueryDto({}, {}, rateSearch(*this->stay, partner()),
                                               {this, [this, answer](const QVariantList &rows) {
                                                    answer(
                                                        MivoUtil::filterRateCode(rateCodeCategoryInput->text(), rows));
                                                }});
    });
    coderateHour = new SuggestDataInput(SuggestHourRateCode, [this](const SuggestAnswer &answer) {
        FRoomFacadeService::listHourRateCodeByRateQueryDto({}, hourRateSearch(*this->stay), answer);
    });
    companyInput = new SuggestDataInputNumber(SuggestPayer, [this](const QString &typed, const SuggestAnswer &answer) {
        FCommonFacadeService::listBySyslistMeta({}, "list_company_f", companyCondition(kind(), typed), answer);
    });
    promotionInput = codes("promotion");
    descReasonInput = new SuggestDataInput(SuggestCodeBase, serverList("descReason"));
    packages = new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f"));
    market = new SuggestDataInput(SuggestCodeBase,
                                  [this] { return MivoUtil::filterMarketCode(rateCodeCategoryInput->text()); });
    src = codes("src_code");
    channel = codes("channel");
    rsvTypeTi = new SuggestDataInput(SuggestRsvType, serverList("list_rsvtype_f", "1=1"));
    salesManInput = new SuggestDataInput(SuggestSalesMan, serverList("list_salesman_f", "b.sta = 'I'"));
    cmscodeInput =
        new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", " is_halt = 'F' AND is_nego = 'F' "));

    WideForm form{"room_rate_type",
                  rateCodeCategoryInput,
                  header(partnerCaption),
                  companyInput,
                  vipnoInput,
                  promotionInput,
                  br,
                  "room_rate_code_colon",
                  rateCodeInput,
                  coderateHour,
                  "house_price_colon",
                  todayprice,
                  br,
                  "preferential_reason",
                  descReasonInput,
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
                  "commission_code_colon",
                  cmscodeInput};
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);

    connect(rateCodeCategoryInput, &DropField::changed, this, &MasterStepContainer3::categoryChanged);
    for (auto *field : {rateCodeInput, coderateHour})
        connect(field, &DropField::changed, this, &MasterStepContainer3::rateChosen);
    connect(companyInput, &DropField::changed, this, &MasterStepContainer3::companyChosen);
    connect(todayprice, &DropField::committed, this, [this] { confirm({}); });
    connect(todayprice, &DropField::dropDownOpened, this, &MasterStepContainer3::showNights);
    connect(&stay, &ShownStay::classChosen, this, &MasterStepContainer3::chooseClass);
    connect(&stay, &ShownStay::rateAsked, this, &MasterStepContainer3::askPrice);
}

const RateKind &MasterStepContainer3::kind() const
{
    return RateKind::of(value(rateCodeCategoryInput->selectedItem(), "flag").toString());
}

RatePartner MasterStepContainer3::partner() const
{
    return {QString(QLatin1Char(kind().flag)), vipnoInput->text(), companyInput->value(), false};
}

void MasterStepContainer3::setPageValues()
{
    const auto &base = stay->masterBase;
    rateCodeCategoryInput->setText(base.ratecodeCategory);
    const auto company = companyOf(*stay, kind());
    companyInput->setText(company > 0 ? Num(company).toString() : QString());
    companyInput->textInput->setTranslate(stay->companyDes);
    vipnoInput->setText(base.memberNo);
    promotionInput->setText(base.promotion);
    (stay->isDayuse() ? coderateHour : rateCodeInput)->setText(base.ratecode);
    acceptedPrice = base.realRate;
    todayprice->setValue(base.realRate.toDouble());
    const std::pair<SuggestDataInput *, QString> fields[] = {{descReasonInput, base.dscReason},
                                                             {packages, base.packages},
                                                             {market, base.market},
                                                             {src, base.src},
                                                             {channel, base.channel},
                                                             {rsvTypeTi, base.rsvType},
                                                             {salesManInput, base.salesman},
                                                             {cmscodeInput, base.cmscode}};
    for (const auto &[field, code] : fields)
        field->setText(code);
    showKind();
    if (stay->isNew() && !stay->isTray)
        askPrice(base.rsvClass, pricedRmtype(*stay));
}

void MasterStepContainer3::opened()
{
    stay->selectedStepName = stepName;
    showKind();
    auto *first = kind().price == RateKind::PerHour ? coderateHour : rateCodeCategoryInput;
    first->setFocus(Qt::TabFocusReason);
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
    promotionInput->setVisible(rate.partner == RateKind::Promotion);
    partnerCaption->setVisible(rate.partner != RateKind::Nobody);
    if (rate.partner != RateKind::Nobody)
        setCaption(partnerCaption, rate.caption);
    todayprice->setVisible(rate.price != RateKind::Free);
    showReason();
    lock();
}

void MasterStepContainer3::lock()
{
    const StayLocks locks(*stay);
    const bool mayChange = UserManager::checkAuth("recept!chgrate") == u"1";
    for (auto *field : {rateCodeCategoryInput, static_cast<SuggestDataInput *>(companyInput), rateCodeInput,
                        coderateHour, promotionInput, market, src, cmscodeInput, packages})
        field->setEditable(!locks.rate);
    channel->setEditable(!locks.channel);
    vipnoInput->setReadOnly(locks.rate);
    // The rates of a long stay are agreed night by night.
    todayprice->setEditable(!locks.rate && mayChange && kind().flag != '7');
    descReasonInput->setEditable(!locks.all && mayChange);
}

void MasterStepContainer3::getPageValues()
{
    auto &base = stay->masterBase;
    const auto &rate = kind();
    if (!stay->isDayuse())
        base.ratecodeCategory = rateCodeCategoryInput->text();
    stay->ratecodeCateDes = rateCodeCategoryInput->translate();
    if (rate.partner == RateKind::Member && vipnoInput->isModified())
        base.memberNo = vipnoInput->text();
    if (rate.partner != RateKind::Company)
        setCompany(*stay, 0, 0);
    else if (const auto profile = value(companyInput->selectedItem(), "sys_cat").toString(); !profile.isEmpty())
        setCompany(*stay, profile[0].toLatin1(), companyInput->value());
    stay->companyDes = rate.partner == RateKind::Company ? companyInput->translate() : QString();
    base.promotion = rate.partner == RateKind::Promotion ? promotionInput->text() : QString("");
    const auto *code = stay->isDayuse() ? coderateHour : rateCodeInput;
    base.ratecode = code->text();
    stay->ratecodeDes = code->translate();
    if (rate.price == RateKind::Free)
        base.negoRate = base.rackRate = base.realRate = 0;
    else
        base.realRate = todayprice->value();
    base.dscReason = descReasonInput->isHidden() ? QString("") : descReasonInput->text();
    base.packages = packages->text();
    base.market = market->text();
    base.src = src->text();
    base.channel = channel->text();
    base.rsvType = rsvTypeTi->text();
    base.salesman = salesManInput->text();
    base.cmscode = cmscodeInput->text();
    stay->marketDes = market->translate();
    stay->srcDes = src->translate();
    stay->channelDes = channel->translate();
}

void MasterStepContainer3::chooseClass(const QString &rsvClass)
{
    const auto &base = stay->masterBase;
    rateCodeCategoryInput->setText(base.ratecodeCategory);
    const auto standard = rsvClass == u"D"   ? option("ratecode", "DU-RACK")
                          : rsvClass == u"L" ? option("walkin", "default_ratecode_l")
                                             : option("walkin", "default_code_rate");
    auto *code = rsvClass == u"D" ? coderateHour : rateCodeInput;
    if (!standard.isEmpty())
        code->setText(standard);
    categoryChanged();
}

// Only a choice of the user brings the defaults of the new kind; a stay that is loaded keeps its own.
void MasterStepContainer3::categoryChanged()
{
    const auto &rate = kind();
    const auto letter = QString(QLatin1Char(rate.option));
    rateCodeInput->setSuggestDatas({});
    market->setSuggestDatas(MivoUtil::filterMarketCode(rateCodeCategoryInput->text()));
    companyInput->setSuggestDatas({});
    companyInput->setText({});
    if (const auto usual = option("reserve", "default_market_" + letter); !usual.isEmpty())
        market->setText(usual);
    if (const auto usual = option("reserve", "default_channel_" + letter); !usual.isEmpty())
        channel->setText(usual);
    if (rate.price == RateKind::Free)
        showPrice(0, {});
    getPageValues();
    showKind();
    // Who pays comes next, before the rates that they may have.
    QWidget *const partners[] = {nullptr, companyInput, vipnoInput, promotionInput};
    if (auto *next = partners[rate.partner])
        QMetaObject::invokeMethod(next, [next] { next->setFocus(Qt::TabFocusReason); }, Qt::QueuedConnection);
}

void MasterStepContainer3::rateChosen()
{
    const auto row = (stay->isDayuse() ? coderateHour : rateCodeInput)->selectedItem();
    const std::pair<SuggestDataInput *, const char *> defaults[] = {
        {packages, "packages"}, {market, "market"}, {src, "src"}, {cmscodeInput, "cms_code"}};
    for (const auto &[field, name] : defaults)
        if (const auto code = value(row, name).toString(); !code.isEmpty())
            field->setText(code);
    getPageValues();
    askPrice(stay->masterBase.rsvClass, pricedRmtype(*stay));
}

void MasterStepContainer3::askPrice(const QString &rsvClass, const QString &rmtype)
{
    const bool byHour = rsvClass == u"D";
    const auto code = (byHour ? coderateHour : rateCodeInput)->text();
    if (code.isEmpty() || rmtype.isEmpty())
        return;
    if (kind().price == RateKind::Free)
        return showPrice(0, {});
    // The next fields are being typed already.
    const Background background({this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }});
    const auto found = [this](const auto &rate, Money amount) {
        rate ? showPrice(amount, QVariant::fromValue(*rate))
             : void(TheAlert::show(Language::text("house_price_no_define")));
    };
    if (byHour)
        FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(
            {}, rmtype, code, {this, price([found](const std::optional<RoomDayuseDefine> &rate) {
                                   found(rate, rate ? rate->baseRate : Money());
                               })});
    else
        FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate(
            {}, code, DateUtils::serverTime(), rmtype,
            {this, price([found](const std::optional<CodeRatecodeDetail> &rate) {
                 found(rate, rate ? rate->rate1 : Money());
             })});
}

void MasterStepContainer3::showPrice(Money amount, const QVariant &rate)
{
    auto &base = stay->masterBase;
    base.rackRate = base.negoRate = base.realRate = acceptedPrice = amount;
    todayprice->setValue(amount.toDouble());
    showReason();
    stay.edited();
    if (rate.isValid())
        Q_EMIT stay.rateFound(rate);
}

void MasterStepContainer3::companyChosen()
{
    const auto company = companyInput->selectedItem();
    const std::pair<SuggestDataInput *, QString> defaults[] = {{src, value(company, "src").toString()},
                                                               {salesManInput, value(company, "saleman").toString()},
                                                               {market, value(company, "market").toString()},
                                                               {cmscodeInput, value(company, "code3").toString()}};
    for (const auto &[field, code] : defaults)
        if (!code.isEmpty())
            field->setText(code);
    rateCodeInput->setSuggestDatas({});
    rateCodeInput->setText(value(company, "code1").toString().section(u',', 0, 0));
    rateChosen();
}

void MasterStepContainer3::confirm(const Reply<> &allowed)
{
    const Money typed = todayprice->value();
    if (todayprice->isHidden() || typed == acceptedPrice)
        return allowed();
    const auto code = (stay->isDayuse() ? coderateHour : rateCodeInput)->text();
    UserRatePrivilegeFacadeService::discounted({}, pricedRmtype(*stay), code, {}, typed,
                                               {this, price([this, typed, allowed](bool may) {
                                                    if (may) {
                                                        acceptedPrice = typed;
                                                        showReason();
                                                        allowed();
                                                        return;
                                                    }
                                                    todayprice->setValue(acceptedPrice.toDouble());
                                                    showReason();
                                                    TheAlert::show(Language::text("price_not_allow_beyond"));
                                                })});
}

void MasterStepContainer3::showReason()
{
    descReasonInput->setVisible(!todayprice->isHidden() && Money(todayprice->value()) != stay->masterBase.negoRate);
}

void MasterStepContainer3::showNights()
{
    const auto &base = stay->masterBase;
    const auto show = [this](const auto &nights) { todayprice->setSuggestDatas(SuggestDatas(nights).rows); };
    if (nightsOf(*stay) == 0)
        show(QVariantList());
    else if (stay->isNew())
        FRoomFacadeService::findCodeRatecodeDetailByCodeAndDateAndRmtypes(rateCodeInput->text(), base.arr, base.dep,
                                                                          pricedRmtype(*stay), {}, {this, show});
    else
        FMasterFacadeService::listRsvRate({}, base.rsvSrcId, base.rmtype, rateCodeInput->text(), {this, show});
}

bool MasterStepContainer3::validate()
{
    const auto &rate = kind();
    const bool byHour = stay->isDayuse();
    const bool wasLong = RateKind::ofCategory(stay.loaded().masterBase.ratecodeCategory).flag == '7';
    const bool sameLength = stay->isNew() || stay->masterBase.grpAccnt.orZero() > 0 || wasLong == (rate.flag == '7');
    const auto given = [](const SuggestDataInput *field) { return !field->text().isEmpty(); };
    const double price = todayprice->value();
    return checkFields({
        {rateCodeCategoryInput, byHour || given(rateCodeCategoryInput), "room_rate_type_null"},
        {rateCodeCategoryInput, byHour || (rateCodeCategoryInput->isKnown() && sameLength), "choose_right_rate_type"},
        {vipnoInput, rate.partner != RateKind::Member || !vipnoInput->text().isEmpty(), "vip_no_not_null"},
        {companyInput, rate.partner != RateKind::Company || companyInput->value() > 0, "treaty_un_not_null"},
        {promotionInput, rate.partner != RateKind::Promotion || given(promotionInput), "salespro_code_not_null"},
        {rateCodeInput, byHour || given(rateCodeInput), "room_rate_code_null"},
        {coderateHour, !byHour || given(coderateHour), "room_rate_code_null"},
        {todayprice, rate.price == RateKind::Free || price == price, "houseprice_input_illeg"},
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
