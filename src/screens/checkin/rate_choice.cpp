#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/company/company.h"
#include "hotel/company/company_service.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/rights_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "hotel/stay/stay_text.h"
#include "hotel/system/common_service.h"
#include "hotel/system/constants.h"
#include "hotel/system/event_types.h"
#include "hotel/system/sql.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/checkin/rate_step.h"
#include "screens/stay/company_input.h"
#include "screens/stay/daily_rates.h"
#include "ui/forms/layout.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/label.h"

namespace {

QString option(const char *catalog, const QString &item)
{
    return LocalDBUtil::getSysOptionByCatalogItem(catalog, item);
}

} // namespace

// The room step has put the usual category of the class into the record.
void MasterStepContainer3::chooseClass(const QString &rsvClass)
{
    auto &category = stay->masterBase.ratecodeCategory;
    if (rsvClass == u"D" && RateKind::ofCategory(category).price != RateKind::PerHour) {
        category = option("walkin", "rate_code_category_9");
        if (category.isEmpty())
            TheAlert::show(Language::text("hour_category_missing"));
    }
    rateCodeCategoryInput->forgetSuggestDatas();
    rateCodeCategoryInput->setText(category);
    const auto standard = rsvClass == u"D"   ? option("ratecode", "DU-RACK")
                          : rsvClass == u"L" ? option("walkin", "default_ratecode_l")
                                             : option("walkin", "default_code_rate");
    beginKind();
    if (!standard.isEmpty())
        takeRatecode(standard);
}

void MasterStepContainer3::categoryChanged()
{
    beginKind();
    // The guest has shown a card already.
    if (kind().partner == RateKind::Member && !preVIPCardNo.isEmpty())
        return takeCard(preVIPCardNo, true);
    // Who pays comes next, before the rates that they may have.
    QWidget *const partners[] = {nullptr, companyInput, vipnoInput, promotionInput};
    if (auto *next = partners[kind().partner])
        afterFocusChange(next, [next] { next->setFocus(Qt::TabFocusReason); });
}

// Only a choice of the user brings the defaults of the new kind; a stay that is loaded keeps its own.
void MasterStepContainer3::beginKind()
{
    const auto &rate = kind();
    const auto letter = QString(QLatin1Char(rate.option));
    fixedByCard = defaultsDue = false;
    cardPackages.clear();
    for (auto *code : {rateCodeInput, coderateHour}) {
        code->forgetSuggestDatas();
        code->setText({});
    }
    market->setSuggestDatas(MivoUtil::filterMarketCode(rateCodeCategoryInput->text()));
    // What a company brought leaves with it.
    const auto company = companyInput->selectedItem();
    for (const auto &[field, name] : {std::pair(salesManInput, "saleman"), std::pair(cmscodeInput, "code3")})
        if (company.isValid() && field->text() == value(company, name).toString())
            field->setText({});
    companyInput->forgetSuggestDatas();
    companyInput->setText({});
    if (const auto usual = option("reserve", "default_market_" + letter); !usual.isEmpty())
        market->setText(usual);
    if (const auto usual = option("reserve", "default_channel_" + letter); !usual.isEmpty())
        channel->setText(usual);
    if (rate.price == RateKind::Free)
        showPrice(0, {});
    getPageValues();
    showKind();
    stay.edited();
}

void MasterStepContainer3::rateChosen()
{
    marketActivityInput->setText({});
    defaultsDue = true;
    takeRateDefaults();
    getPageValues();
    askPrice(stay->masterBase.rsvClass, pricedRmtype(*stay));
}

// A code that the program sets gets its row when the list has come.
void MasterStepContainer3::takeRateDefaults()
{
    const auto row = rateField()->selectedItem();
    if (!defaultsDue || !row.isValid())
        return;
    defaultsDue = false;
    const auto text = [&](const char *name) { return value(row, name).toString(); };
    // What was agreed with the company goes first.
    const auto agreed = [&](const char *ofCompany, const char *ofRate) {
        const auto code =
            companyInput->isHidden() ? QString() : value(companyInput->selectedItem(), ofCompany).toString();
        return code.isEmpty() ? text(ofRate) : code;
    };
    packages->setText(cardPackages.isEmpty() ? text("packages") : cardPackages);
    const std::pair<SuggestDataInput *, QString> defaults[] = {
        {market, agreed("market", "market")}, {src, text("src")}, {cmscodeInput, agreed("code3", "cms_code")}};
    for (const auto &[field, code] : defaults)
        if (!code.isEmpty())
            field->setText(code);
    getPageValues();
    stay.edited();
}

void MasterStepContainer3::takeRatecode(const QString &code)
{
    rateField()->setText(code);
    rateChosen();
}

void MasterStepContainer3::companyChosen()
{
    const auto company = companyInput->selectedItem();
    const auto text = [&](const char *name) { return value(company, name).toString(); };
    rateCodeInput->forgetSuggestDatas();
    const std::pair<SuggestDataInput *, const char *> defaults[] = {{src, "src"}, {salesManInput, "saleman"}};
    for (const auto &[field, name] : defaults)
        if (const auto code = text(name); !code.isEmpty())
            field->setText(code);
    if (companyInput->isGroupCompany()) {
        const Background background({this, [](const Fault &) {}});
        CompanyProfileFacadeService::copyGroupToHotel({}, Num(value(company, "companyId").toDouble()).toString());
    }
    if (!company.isValid())
        cmscodeInput->setText({});
    // Another kind of company has no rates of this category.
    if (company.isValid() && companyInput->profile() != kind().profile)
        return getPageValues();
    takeRatecode(text("code1").section(u',', 0, 0));
    for (const auto &[field, name] : {std::pair(market, "market"), std::pair(cmscodeInput, "code3")})
        if (const auto code = text(name); !code.isEmpty())
            field->setText(code);
}

void MasterStepContainer3::askPrice(const QString &rsvClass, const QString &rmtype)
{
    const bool byHour = rsvClass == u"D";
    const auto code = (byHour ? coderateHour : rateCodeInput)->text();
    pricedCode = code;
    price.forget();
    priceDue = false;
    if (code.isEmpty() || rmtype.isEmpty())
        return void(afterPrice = {});
    if (kind().price == RateKind::Free) {
        showPrice(0, {});
        return std::exchange(afterPrice, {})();
    }
    priceDue = true;
    const auto answered =
        price([this, shown = Money(todayprice->value())](const QVariant &rate, Money amount, const Fault *fault) {
            priceDue = false;
            const auto next = std::exchange(afterPrice, {});
            if (fault) {
                // The price of what was chosen before would be taken for this one's.
                showPrice(0, {});
                priceMissing = true;
                return MivoUtil::showFaultMessage(*fault);
            }
            if (!rate.isValid())
                return void(TheAlert::show(Language::text("house_price_no_define")));
            showPrice(amount, rate, Money(todayprice->value()) != shown);
            next();
        });
    // The next fields are being typed already.
    const Background background({this, [answered](const Fault &fault) { answered(QVariant(), Money(), &fault); }});
    const auto found = [answered](const auto &rate, Money amount) {
        answered(rate ? QVariant::fromValue(*rate) : QVariant(), amount, nullptr);
    };
    if (byHour)
        FRoomFacadeService::findRoomDayuseDefineByRmtypeAndRateCode(
            {}, rmtype, code, {this, [found](const std::optional<RoomDayuseDefine> &rate) {
                                   found(rate, rate ? rate->baseRate : Money());
                               }});
    else
        FRoomFacadeService::findRateCodeDetailByCodeRmtypeDate(
            {}, code, DateUtils::serverTime(), rmtype, {this, [found](const std::optional<CodeRatecodeDetail> &rate) {
                                                            found(rate, rate ? rate->rate1 : Money());
                                                        }});
}

void MasterStepContainer3::showPrice(Money amount, const QVariant &rate, bool isTyped)
{
    auto &base = stay->masterBase;
    base.rackRate = base.negoRate = acceptedPrice = amount;
    priceMissing = false;
    if (!isTyped) {
        base.realRate = amount;
        todayprice->setValue(amount.toDouble());
    }
    showReason();
    // The nights below are still those of the rate before.
    todayprice->setSuggestDatas({});
    if (todayprice->isDropDownOpen())
        showNights();
    stay.edited();
    if (rate.isValid())
        Q_EMIT stay.rateFound(rate);
}

void MasterStepContainer3::confirm(const Reply<> &allowed)
{
    if (todayprice->isHidden())
        return allowed();
    // A code that was typed last may not have its price yet.
    if (allowed && !priceDue && rateField()->text() != pricedCode)
        askPrice(stay->masterBase.rsvClass, pricedRmtype(*stay));
    if (priceDue) {
        if (allowed)
            afterPrice = {this, [this, allowed] { confirm(allowed); }};
        return;
    }
    const Money typed = todayprice->value();
    if (typed == acceptedPrice)
        return allowed();
    // Who has only left the price types its reason meanwhile.
    std::optional<Background> typing;
    if (!allowed)
        typing.emplace(Reply<Fault>{this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); }});
    UserRatePrivilegeFacadeService::discounted(
        {}, pricedRmtype(*stay), rateField()->text(), {}, typed,
        {this, price([this, typed, allowed](bool may) {
             if (may) {
                 acceptedPrice = typed;
                 showReason();
                 allowed();
                 return;
             }
             todayprice->setValue(acceptedPrice.toDouble());
             showReason();
             TheAlert::show(Language::text("price_not_allow_beyond"), Language::infoAlert(), TheAlert::OK, nullptr,
                            {whileOpen(), [this](TheAlert::Button) { todayprice->setFocus(Qt::TabFocusReason); }});
         })});
}

// What each night costs, below the price of today.
void MasterStepContainer3::showNights()
{
    const auto &base = stay->masterBase;
    const auto show = [this](const auto &rows) { todayprice->setSuggestDatas(SuggestDatas(rows).rows); };
    const Background background({this, [](const Fault &) {}});
    if (stay->isDayuse() || nightsOf(*stay) == 0)
        show(QVariantList());
    else if (stay->isNew())
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_ratecode_detail_f",
            sqlText(u"a.code = ? AND a.rmtype = ? AND a.date >= ? AND a.date < ?",
                    {rateCodeInput->text(), pricedRmtype(*stay), DateUtils::formatDate(base.arr),
                     DateUtils::formatDate(base.dep)}),
            {this, nightly(show)});
    else
        FMasterFacadeService::listRsvRate({}, base.rsvSrcId, base.rmtype, rateCodeInput->text(),
                                          {this, nightly([this, show](const QList<RsvRate> &rows) {
                                               show(rows);
                                               showTonight(rows);
                                           })});
}

// Nights may cost more or less than today's price, and a market activity may change that of tonight.
void MasterStepContainer3::showTonight(const QList<RsvRate> &rows)
{
    const auto nights = DailyRates::nightsOf(rows);
    const bool differ = std::adjacent_find(nights.begin(), nights.end(), [](const auto &one, const auto &next) {
                            return one.realRate.toDouble() != next.realRate.toDouble();
                        }) != nights.end();
    priceRemark->setText(differ ? Language::text("nightly_rates_differ") : QString());
    MivoUtil::ActivityRate tonight;
    if (!stay->isNew() && !stay->masterBase.mktactCode.isEmpty())
        tonight = MivoUtil::getRealRateByMarketActivity(SuggestDatas(rows).rows);
    realRateT->setText(tonight.realRate.toString());
    realRateT->setVisible(tonight.hasMarketActivity);
}

void MasterStepContainer3::editNights()
{
    const auto &saved = stay.loaded();
    const bool isLong = RateKind::ofCategory(saved.masterBase.ratecodeCategory).flag == '7';
    const bool mayChange = !StayLocks(*stay).rate && UserManager::checkAuth("recept!chgrate") == u"1";
    const Reply<> changed{
        this, [] { EventLocator::dispatchEvent(EventTypes::MASTER_REFRESH, QString(StaticConst::MASTER_STEP3)); }};
    const auto open = [=](const QList<RsvRate> &rows) {
        auto *panel = isLong ? new EditRsvRateForLBF(saved, rows, mayChange)
                             : new ResrvEditRsvRateCalloutPanel(saved, rows, mayChange);
        panel->open(nullptr, true, changed);
    };
    FMasterFacadeService::listRsvRate({}, saved.masterBase.rsvSrcId, saved.masterBase.rmtype, saved.masterBase.ratecode,
                                      {whileOpen(), nightly(open)});
}
