/*
 * Fills and reads the part of a stay's page about who pays, what the nights cost and how the
 * booking was sold. An edit is first written to the stay's record, or to the shown block of a
 * reservation; then the pricing is told, and then the fields are shown again from the record.
 * Changes that the pricing makes by itself take the same way back through its signals. The "shown"
 * members remember what a field was last given, so that showing the record again doesn't disturb
 * what is being typed.
 */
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
#include "local/codes/code_texts.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "screens/member/list_member_query_wnd.h"
#include "screens/stay/company_input.h"
#include "screens/stay/daily_rates.h"
#include "screens/stay/rate_code_select_view.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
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

// Any valid stored value wins, even a zero; only an invalid one falls back to the second field.
QVariant firstOf(const QVariant &night, const char *field, const char *ofRatecode)
{
    const auto stored = value(night, field);
    return stored.isValid() ? stored : value(night, ofRatecode);
}

// The rows are of two kinds. A room rate shows its price and its agreed price, both with "rate1"
// as the fallback; a market activity shows its translated type and its own "value", and has no
// agreed price.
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

// The company field keeps a reference to the pricing and asks it for the payer anew each time, so
// the pricing has to live at least as long as the field.
RateFields::RateFields(ShownStay &stay, Pricing &pricing, const char *right)
    : companyInput(new CompanyInput([&pricing]() -> const RateKind & { return pricing.payer(); }))
    , vipnoInput(new QLineEdit)
    , todayprice(new ResrvSuggestNumbericTextInput(nightColumns))
    , stay(stay)
    , pricing(pricing)
    , right(right)
    , partnerCaption(new ElidedLabel)
    , showInfoBody(new ElidedLabel)
    , realRateT(new ElidedLabel)
    , agreementPrice(new ElidedLabel)
    , priceRemark(new ElidedLabel)
    , agencyOrderNo(new ElidedLabel)
    , vyRsvNo(new ElidedLabel)
    , promotionInput(new CodeBaseInput("promotion"))
    , editRsvRateBtn(new QPushButton)
{
    // Both have to run before the connections below. They create the tables that tables() returns,
    // and makeRates() also decides whether there are guest buttons at all.
    makeRates();
    makeSales();
    vipnoInput->setInputMethodHints(Qt::ImhLatinOnly);

    const auto chosen = [this](FieldTable *table) {
        connect(table, &FieldTable::edited, this, [this, table](const QByteArray &name) {
            // With block 2 shown, a rate code goes to rsvSrcList[2], but a market goes to
            // masterBase, because the sales fields belong to the whole stay. Without a block,
            // shownBlock() is negative and everything goes to masterBase. The value has to be
            // stored before chosen(), which is given no argument.
            if (const int block = this->pricing.shownBlock(); table != sales && block >= 0)
                table->take(this->stay->rsvSrcList[block], name);
            else
                table->take(this->stay->masterBase, name);
            this->pricing.chosen();
            showEdited();
            if (name == "ratecodeCategory")
                goToPartner();
        });
    };
    for (auto *table : tables())
        chosen(table);
    if (guestGroup)
        connect(guestGroup, &ButtonBar::changed, this, [this](int type) {
            this->pricing.chooseGuestType(GuestType::Order(type));
            showEdited();
            goToPartner();
        });
    connect(companyInput, &DropField::changed, this, [this] {
        // Noted first, so that showRecord() finds no difference once the record has the same
        // company, and leaves the field alone.
        shownCompany = companyInput->value();
        this->pricing.chooseCompany(companyInput->selectedItem());
    });
    connect(promotionInput, &DropField::changed, this, [this] {
        this->stay->masterBase.promotion = promotionInput->text();
        this->pricing.chosen();
        showEdited();
    });
    connect(vipnoInput, &QLineEdit::editingFinished, this, [this] {
        // Such a reader types the number after the field was left.
        const bool isReader = this->pricing.shownBlock() >= 0 &&
                              LocalDBUtil::getSysOptionByCatalogItem("member", "provider") == u"IDCARD";
        // findMember() reads the field only when it runs, so after the delay of 1000 ms it sees
        // what the reader has typed meanwhile.
        isReader ? QTimer::singleShot(1000, this, &RateFields::findMember) : findMember();
    });
    // Another price asks for its reason while it is typed, so that this is the next field.
    connect(todayprice, &ResrvSuggestNumbericTextInput::valueChanged, this, [this] {
        // Setting shownPrice together with the record keeps showRecord() from writing the number
        // back into the field during typing. A reason is dropped as soon as the price needs none,
        // so that an old one isn't kept with it.
        this->pricing.part().realRate = shownPrice = todayprice->value();
        if (!this->pricing.needsReason())
            this->pricing.part().dscReason = "";
        showRecord();
    });
    // Typing only changes the record; the price is confirmed when the field commits it.
    connect(todayprice, &DropField::committed, this, [this] { this->pricing.confirm({}); });
    connect(todayprice, &DropField::dropDownOpened, this, &RateFields::showNights);
    connect(editRsvRateBtn, &QPushButton::clicked, this, &RateFields::editNights);
    // What was refused in one language isn't told in another.
    followLanguage(todayprice, [this] {
        for (auto *table : tables())
            table->acceptFields();
    });

    connect(&pricing, &Pricing::changed, this, &RateFields::showEdited);
    connect(&pricing, &Pricing::ratecodesOffered, this, [this](const QStringList &offered) {
        // An empty code means that the user cancelled, and then the rate code stays as it is.
        RateCodeSelectView::choose(offered.join(u','), {this, [this](const QString &code) {
                                                            if (!code.isEmpty())
                                                                this->pricing.chooseRatecode(code);
                                                        }});
    });
    // A refusal arrives as the key of a text and is translated here, while a failure brings its
    // own Fault.
    connect(&pricing, &Pricing::refused, this, [](const QString &text) { TheAlert::show(Language::text(text)); });
    connect(&pricing, &Pricing::failed, this, [](const Fault &fault) { MivoUtil::showFaultMessage(fault); });
}

QList<FieldTable *> RateFields::tables() const
{
    // payer and perNights are created together, only for a stay with a guest type, so payer alone
    // tells whether both exist.
    return payer ? QList{payer, rates, perNights, sales} : QList{rates, sales};
}

// Who pays comes next, before the rates that they may have.
void RateFields::goToPartner()
{
    // Indexed by the partner, so the order must match that enum, and a new partner needs an entry
    // here. A null entry or a hidden field leaves the focus alone.
    QWidget *const partners[] = {nullptr, companyInput, vipnoInput, promotionInput};
    if (auto *next = partners[pricing.payer().partner]; next && !next->isHidden())
        afterFocusChange(next, [next] { next->setFocus(Qt::TabFocusReason); });
}

// Each block of a reservation has its own.
void RateFields::makeRates()
{
    auto *nights = new QWidget;
    setText(editRsvRateBtn, "modify_label");
    setLook(priceRemark, "muted");
    Row{noMargin, editRsvRateBtn, {priceRemark, 1}}.attachTo(nights);
    // The categories depend on the stay: it is individual if it has no group account (an unset one
    // counts as 0) and isn't a group itself. The list is worked out from the record when it is
    // asked for, not when the field is built.
    auto *category = new SuggestDataInput(SuggestCodeBase, [this] {
        const auto &base = stay->masterBase;
        const bool individual = base.grpAccnt.orZero() == 0 && base.rsvClass != StayClass::GROUP;
        return MivoUtil::getRateCodeCategroy(individual, pricing.kind().flag == '7');
    });
    const auto ratecodes = [this](const SuggestAnswer &answer) { pricing.listRatecodes(answer); };
    const auto byHour = [this] { return pricing.isByHour(); };
    const auto byNight = [this] { return !pricing.isByHour(); };
    const auto paidBy = [this](RateKind::Partner partner) {
        return [this, partner] { return pricing.payer().partner == partner; };
    };
    // A saved stay can't change between long and other rates. If it was loaded with flag '7', a
    // category without that flag is refused, and the other way round. New stays and those with a
    // group account may change freely, but the code must be a known one in any case.
    const auto fits = [=, this] {
        const bool wasLong = RateKind::ofCategory(stay.loaded().masterBase.ratecodeCategory).flag == '7';
        return category->isKnown() &&
               (stay->isNew() || stay->masterBase.grpAccnt.orZero() > 0 || wasLong == (pricing.kind().flag == '7'));
    };
    // The record gets a number only from a card that was found, so a number that was typed but not
    // found differs from it and fails the check.
    const auto isFound = [this] { return vipnoInput->text() == stay->masterBase.memberNo; };
    const auto hasCompany = [this] { return companyInput->value() > 0; };
    // A price of 280 passes at once. NaN, which isn't equal to itself, fails. Zero passes only if
    // the record has a price set and the pricing doesn't regard it as missing, so a free night can
    // be told from a forgotten price.
    const auto hasPrice = [this] {
        const double price = todayprice->value();
        return price > 0 || (price == price && pricing.part().realRate.isSet() && !pricing.isPriceMissing());
    };
    // A stay on one page has the card with its guest.
    const auto hasCard = [this] {
        return pricing.payer().partner == RateKind::Member && (!pricing.guestType() || pricing.shownBlock() >= 0);
    };
    const auto hasHolder = [=, this] { return hasCard() && !pricing.cardHolder().isEmpty(); };
    const auto hasKind = [this] { return !pricing.isByHour() && !pricing.guestType(); };
    const auto isPriced = [this] { return pricing.kind().price != RateKind::Free; };
    const auto needsReason = [this] { return pricing.needsReason(); };
    const auto hasNights = [this] { return !stay->isNew() && !stay->isDayuse() && pricing.part().days().nights() > 0; };
    // Both this field and the next are bound to "ratecode". Their rules byNight and byHour are
    // opposites, so only one of them shows at a time.
    auto *ratecode = new SuggestDataInput(SuggestRateCode, ratecodes);
    auto *hourRatecode = new SuggestDataInput(SuggestHourRateCode, ratecodes);
    auto *reason = new SuggestDataInput(SuggestDescReason, serverList("descReason"));
    auto *packages = new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f"));
    // Joins two checks into one. The second is asked only if the first finds nothing wrong, so an
    // empty category is reported as missing and not as a wrong choice.
    const auto first = [](const auto &one, const auto &other) {
        return [=](const QVariant &value) {
            const auto reason = one(value);
            return reason.isEmpty() ? other(value) : reason;
        };
    };
    const auto checkCategory = first(required("room_rate_type_null"), required("choose_right_rate_type", fits));
    const auto checkCard = first(required("vip_no_not_null"), required("list_mem_card_prompt", isFound));
    const auto byCompany = paidBy(RateKind::Company), byPromotion = paidBy(RateKind::Promotion);
    const FieldRules forCompany{.check = required("treaty_un_not_null", hasCompany),
                                .locks = {"rate"},
                                .shows = byCompany,
                                .header = partnerCaption};
    const FieldRules forPromotion{
        .check = required("salespro_code_not_null"), .locks = {"all"}, .shows = byPromotion, .beside = true};
    const FieldRules forNight{.check = required("room_rate_code_null"), .locks = {"rate", "card"}, .shows = byNight};
    const FieldRules forHours{
        .check = required("room_rate_code_null"), .locks = {"all"}, .shows = byHour, .beside = true};
    const FieldRules forReason{
        .check = required("houseprice_modify_choice_reason"), .right = right, .shows = needsReason};
    // The company, card and promotion fields have no name here: the connections in the constructor
    // pass on what is entered, and showRecord() fills them in.
    const QList<FormField> who{
        {"ratecodeCategory", "room_rate_type", category, {.check = checkCategory, .locks = {"rate"}, .shows = hasKind}},
        {"", "", companyInput, forCompany},
        {"", "", vipnoInput, {.check = checkCard, .locks = {"all"}, .shows = hasCard, .beside = true}},
        {"", "", promotionInput, forPromotion},
        {"", "vip_name_colon", showInfoBody, {.wide = true, .shows = hasHolder}}};
    QList<FormField> prices{{"ratecode", "room_rate_code_colon", ratecode, forNight},
                            {"ratecode", "", hourRatecode, forHours},
                            {"",
                             "house_price_colon",
                             todayprice,
                             {.check = required("houseprice_input_illeg", hasPrice), .shows = isPriced}},
                            {"dscReason", "preferential_reason", reason, forReason}};
    const FormField tonight{"", "tonight_rate", realRateT},
        perNight{"", "daily_roomrate", nights, {.shows = hasNights}},
        package{"packages", "packrate_colon", packages, {.locks = {"all"}}};
    // With a guest type, buttons choose who pays, and the payer and the nights get tables of their
    // own. Otherwise everything stands in one table, with the payer before the prices.
    if (pricing.guestType()) {
        guestGroup = new ButtonBar(GuestType::captions());
        setTextProperty(guestGroup, "accessibleName", "guest_type_colon");
        payer = new FieldTable(this, who);
        perNights = new FieldTable(this, {tonight, perNight});
        // The last field must still be the reason at this point, so this has to come before more
        // fields are appended. showRecord() switches the caption between the reason and the agreed
        // price, which stands beside it.
        prices.last().rules.header = reasonCaption = new ElidedLabel;
        prices << FormField{"", "", agreementPrice, {.beside = true}} << package;
    } else {
        prices = who + prices;
        prices << tonight << package << perNight;
    }
    rates = new FieldTable(this, prices);
}

void RateFields::makeSales()
{
    const auto activities = [this](const SuggestAnswer &answer) {
        const auto &base = stay->masterBase;
        const auto part = pricing.part();
        const int block = pricing.shownBlock();
        // A block counts its own rooms plus those arranged from it: 3 and 2 arranged ask for an
        // activity for 5. Without a block the number of the stay is used as it is.
        const int rooms =
            block < 0 ? base.rmnum : stay->rsvSrcList[block].rmnum + arrangedRooms(*stay, stay->rsvSrcList[block]);
        // Only a block is asked for with a time of booking: the one in the record, or the present
        // time if that isn't valid yet. Otherwise the time stays invalid.
        const auto reserved = block < 0                       ? QDateTime()
                              : base.createDatetime.isValid() ? base.createDatetime
                                                              : QDateTime::currentDateTime();
        MarketActivityFacadeService::listMarketActivityCodeInput(
            {}, part.arr, part.dep, "WLK", part.rmtype, base.rmno, part.ratecode, reserved, QString::number(rooms),
            base.memberNo, base.companyId.toString(), base.agentId.toString(), base.sourceId.toString(),
            stay->masterGuest.idNo, answer);
    };
    auto *activity = new SuggestDataInput(SuggestSalesActivity, activities);
    activity->textInput->setMaxLength(10);
    auto *market = new SuggestDataInput(
        SuggestCodeBase, [this] { return MivoUtil::filterMarketCode(stay->masterBase.ratecodeCategory); });
    auto *salesman = new SuggestDataInput(SuggestSalesMan, serverList("list_salesman_f", "b.sta = 'I'"));
    auto *commission =
        new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", " is_halt = 'F' AND is_nego = 'F' "));
    auto *payCode = new SuggestDataInput(SuggestCodeDescript, [] { return LocalDBUtil::getCodeTransactionPay(); });
    const auto inSteps = [this] { return !pricing.guestType(); };
    sales = new FieldTable(
        this, {{"market", "market_colon", market, {.check = required("market_code_not_null"), .locks = {"rate"}}},
               {"src",
                "source_colon",
                new CodeBaseInput("src_code"),
                {.check = required("sourse_code_not_null"), .locks = {"rate"}}},
               {"channel",
                "ditch_colon",
                new CodeBaseInput("channel"),
                {.check = required("ditch_not_null"), .locks = {"channel"}}},
               {"rsvType",
                "res_type_colon",
                new SuggestDataInput(SuggestRsvType, serverList("list_rsvtype_f", "1=1")),
                {.locks = {"reserved"}}},
               {"salesman", "salesman_colon", salesman, {.locks = {"closed"}}},
               {"mktactCode", "simple_m_active", activity, {.locks = {"activity"}}},
               {"payCode", "card_sale_paycode", payCode, {.locks = {"closed"}, .shows = inSteps}},
               {"cmscode", "commission_code_colon", commission, {.locks = {"all"}, .shows = inSteps}},
               {"", "agency_order_no", agencyOrderNo},
               {"", "web_order_no", vyRsvNo}});
}

void RateFields::setPageValues()
{
    const std::pair<ElidedLabel *, QString> orders[] = {{agencyOrderNo, stay->masterSub.otaRsvNo},
                                                        {vyRsvNo, stay->masterSub.vyRsvNo}};
    for (const auto &[label, number] : orders) {
        label->setText(number);
        label->setVisible(!number.isEmpty());
    }
    // The categories offered depend on the stay, so a list made for the one shown before must not
    // be used again.
    input("ratecodeCategory")->forgetSuggestDatas();
    vipnoInput->setText(stay->masterBase.memberNo);
    // Removes the remark about differing nights that belonged to the stay before; the rows of this
    // one come with showNights().
    showTonight({});
    showRecord();
    // The look-ups for the card holder and the nights are left to opened() while the price can't
    // be seen.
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

SuggestDataInput *RateFields::input(QByteArrayView name) const
{
    // The first table with such a control wins, in the order of tables(). The cast isn't checked
    // and the callers use the result directly, so ask only for names that exist and belong to a
    // SuggestDataInput.
    QWidget *found = nullptr;
    for (const auto *table : tables())
        if (!found)
            found = table->control(name);
    return static_cast<SuggestDataInput *>(found);
}

// What the record has now; a field that is typed in keeps its text until it is left.
void RateFields::showRecord()
{
    const auto &base = stay->masterBase;
    const auto &rate = pricing.payer();
    const auto part = pricing.part();
    // The same choice between block and stay as when an edit is stored; if the two differed, an
    // edit would seem to be lost.
    if (const int block = pricing.shownBlock(); block < 0)
        rates->follow(base);
    else
        rates->follow(stay->rsvSrcList[block]);
    if (const auto *guest = pricing.guestType()) {
        payer->follow(base);
        perNights->refresh();
        guestGroup->setSelectedIndex(guest->order);
        setCaption(reasonCaption, pricing.needsReason() ? "preferential_reason" : "agreement_price");
        agreementPrice->setText(part.negoRate.toString());
    }
    sales->follow(base);
    // The rate codes and markets listed so far were fetched for the old key. When it changes, both
    // lists are dropped and the codes of the record are written in again.
    if (std::exchange(listedFor, pricing.ratecodeKey()) != listedFor)
        for (const auto &[name, code] : {std::pair("ratecode", part.ratecode), std::pair("market", base.market)}) {
            input(name)->forgetSuggestDatas();
            input(name)->setText(code);
        }
    const auto company = rate.partner == RateKind::Company ? companyOf(*stay, rate) : 0;
    // Here and below, std::exchange stores the new value and hands back the old one, so a field is
    // written only when the record has moved on. If company 12 is shown and the record still has
    // 12, nothing happens; if it now has 0, the field is emptied.
    if (std::exchange(shownCompany, company) != company) {
        companyInput->forgetSuggestDatas();
        companyInput->setText(company > 0 ? Num(company).toString() : QString());
        companyInput->textInput->setTranslate(stay->companyDes);
    }
    if (std::exchange(shownCard, base.memberNo) != base.memberNo)
        vipnoInput->setText(base.memberNo);
    if (std::exchange(shownPromotion, base.promotion) != base.promotion)
        promotionInput->setText(base.promotion);
    // An agreed price of 199.50 has 50 cents left over, so a block shows it with two decimals,
    // whatever the hotel's option says. For 200.00 the option decides. The form is set before the
    // value, so that the value is shown with it.
    if (std::exchange(shownPrice, part.realRate) != part.realRate) {
        // The hotel limits what is typed; what is agreed already stays as it is.
        if (pricing.shownBlock() >= 0)
            todayprice->setForm(
                {.floatFigure = part.realRate.cents() % 100
                                    ? 2
                                    : LocalDBUtil::getSysOptionByCatalogItem("walkin", "allow_price_float").toInt()});
        todayprice->setValue(part.realRate.toDouble());
    }
    showInfoBody->setText(pricing.cardHolder());
    if (rate.partner != RateKind::Nobody)
        setCaption(partnerCaption, pricing.guestType() ? pricing.guestType()->payer : rate.caption);
    lock();
}

void RateFields::showEdited()
{
    // The order counts: getPageValues() reads descriptions back out of the fields, so they must
    // show the record first, and the stay is told last, when both agree.
    showRecord();
    getPageValues();
    stay.edited();
}

void RateFields::lock()
{
    const StayLocks locks(*stay);
    const bool fixed = locks.rate || pricing.isArranged(), isReserved = pricing.shownBlock() >= 0;
    for (auto *table : tables()) {
        // These names are the ones that the fields list under their locks in makeRates() and
        // makeSales(); a new name is needed in both places.
        table->lock("rate", fixed);
        table->lock("card", pricing.isRatecodeFixed());
        // What the booking centre leaves to the hotel.
        table->lock("all", locks.all);
        table->lock("channel", locks.channel);
        // A block's activity is closed as soon as its rate is fixed. Without a block it stays open
        // if everything else is locked, even with a fixed rate.
        table->lock("activity", fixed && (isReserved || !locks.all));
        table->lock("reserved", isReserved && fixed);
        table->lock("closed", isReserved && locks.all);
    }
    if (guestGroup) {
        guestGroup->setEnabled(!fixed);
        // Companies have no rates for long stays nor for those by the hour.
        for (const auto type : {GuestType::Company, GuestType::Agent})
            guestGroup->button(type)->setVisible(!pricing.hasOwnRates());
    }
    // The rates of a long stay are agreed night by night, and can be read there.
    todayprice->setEditable(!fixed && UserManager::checkAuth(right) == u"1" && pricing.kind().flag != '7');
    // This depends only on the hotel's option. Users without the right can still open the nights,
    // as editNights() decides whether they may change them.
    editRsvRateBtn->setEnabled(LocalDBUtil::getSysOptionByCatalogItem("reserve", "use_daily_rsv_rate") == u"T");
}

void RateFields::getPageValues()
{
    // Emptying the field takes the card off the stay, which findMember() doesn't do, as it ignores
    // an empty text. setText() resets isModified(), so a field that was merely filled with an
    // empty number doesn't count.
    auto &base = stay->masterBase;
    // Only a card that was found counts.
    if (!vipnoInput->isHidden() && vipnoInput->isModified() && vipnoInput->text().isEmpty())
        base.memberNo = shownCard = "";
    // A hidden company field may still hold the name of an earlier payer, so its description is
    // cleared instead of read.
    stay->companyDes = companyInput->isHidden() ? QString() : companyInput->translate();
    stay->ratecodeDes = input("ratecode")->translate();
    // The fields know only what goes with the chosen category.
    stay->ratecodeCateDes =
        MivoUtil::codeBaseCodeToDescript(StaticConst::RATECODE_CATEGROY, pricing.part().ratecodeCategory);
    stay->marketDes = MivoUtil::codeBaseCodeToDescript(StaticConst::MARKET, base.market);
    stay->srcDes = MivoUtil::codeBaseCodeToDescript(StaticConst::SRC, base.src);
    stay->channelDes = MivoUtil::codeBaseCodeToDescript(StaticConst::CHANNEL, base.channel);
}

void RateFields::findMember()
{
    // The signal can also come when nothing has changed, so an empty number or the one already in
    // the record starts no search.
    const auto typed = vipnoInput->text().trimmed();
    if (typed.isEmpty() || typed == stay->masterBase.memberNo)
        return;
    ListMemberQueryWnd::open(typed, {this, [this](const QString &action, const QVariant &found) {
                                         const auto sta = value(found, "sta").toString();
                                         // Closing the search without a choice brings back the
                                         // number of the record, so that an unknown one isn't left
                                         // standing.
                                         if (action == u"close")
                                             return vipnoInput->setText(stay->masterBase.memberNo);
                                         // Only cards with status "I" or "Y" are accepted. With
                                         // "self" the holder is announced before the card is
                                         // passed on; with any other status the field is emptied
                                         // and gets the focus back.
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
                            // The list starts at the night of the business day: on the third night
                            // of a stay that is index 2. If that day isn't among the rows, it
                            // starts at the first.
                            const auto today = std::find_if(nights.begin(), nights.end(), isToday);
                            todayprice->setSuggestDatas(nights, today == nights.end() ? 0 : today - nights.begin());
                            if (!stay->isNew())
                                showTonight(nights);
                        })});
}

// Nights may cost more or less than today's price, and a market activity may change that of tonight.
void RateFields::showTonight(const QVariantList &rows)
{
    // Amounts are compared as money texts, so equal prices count once. Nights at 300, 300 and 350
    // give two entries and therefore the remark; rows of a market activity that aren't room rates
    // are left out.
    QSet<QString> prices;
    for (const auto &night : rows)
        if (isRoomRate(night))
            prices.insert(Money(value(night, "realRate").toDouble()).toString());
    priceRemark->setText(prices.size() > 1 ? Language::text("nightly_rates_differ") : QString());
    // Keeps its defaults unless the stay is saved and has an activity code.
    MivoUtil::ActivityRate tonight;
    if (!stay->isNew() && !stay->masterBase.mktactCode.isEmpty())
        tonight = MivoUtil::getRealRateByMarketActivity(rows);
    realRateT->setText(tonight.realRate.toString());
    realRateT->setVisible(tonight.hasMarketActivity);
}

void RateFields::editNights()
{
    // With a locked rate or without the right, the nights still open, but mayChange is false.
    const bool mayChange = !StayLocks(*stay).rate && UserManager::checkAuth(right) == u"1";
    // The nights are those of the stay as it was loaded, not with what was changed on the page
    // since.
    DailyRates::open(asStay(stay.loaded(), pricing.shownBlock()), mayChange, {this, [this] { Q_EMIT nightsEdited(); }});
}
