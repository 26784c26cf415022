#include "screens/cards/coupons/coupon_client.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/member/card_changes.h"
#include "hotel/member/member_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "screens/cards/card_screen.h"
#include "screens/cards/coupons/coupon_texts.h"
#include "screens/cards/member_card_input.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/fields/amount_inputs.h"
#include "ui/lists/list_search.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

namespace {

QString text(const QVariant &row, const char *field) { return value(row, field).toString(); }

bool hasSelectedCard(const MemberCardInput *card) { return !card->member().cardInfoDto.cardBase.cardNo.isEmpty(); }

QString validateMobile(const QVariant &input)
{
    const auto number = input.toString();
    return number.isEmpty() || RegStatic::MOBILE_PHONE_REG.match(number).hasMatch() ? "" : "coupon_wrong_mobile";
}

QString validateEmail(const QVariant &input)
{
    const auto address = input.toString();
    return address.isEmpty() || RegStatic::MAIL_REG.match(address).hasMatch() ? "" : "coupon_wrong_email";
}

// The form fields for the buyer of a coupon: the holder of a member card, or a person with a phone number or email
// address.
struct Buyer
{
    ChoiceBox *kind = new ChoiceBox({{"0", "coupon_to_member"}, {"1", "coupon_to_other"}});
    MemberCardInput *card = new MemberCardInput;
    QLineEdit *mobile = makeMobileNumberLineEdit(), *email = new QLineEdit;

    bool isMember() const { return kind->value() == u"0"; }
    QList<FormField> fields() const
    {
        const auto isMemberSelected = [*this] { return isMember(); };
        const auto isOtherSelected = [*this] { return !isMember(); };
        const auto cardError = [*this](const QVariant &) {
            return hasSelectedCard(card) ? QString() : QStringLiteral("coupon_no_card");
        };
        const auto mobileError = [*this](const QVariant &number) {
            return number.toString().isEmpty() && email->text().trimmed().isEmpty() ? "coupon_no_buyer"
                                                                                    : validateMobile(number);
        };
        return {{"kind", "coupon_buyer", kind},
                {"card", "card_no", card, FieldRules{.check = cardError, .isShown = isMemberSelected}},
                {"mobile", "mobile_gridColumn", mobile, FieldRules{.check = mobileError, .isShown = isOtherSelected}},
                {"email", "email", email, FieldRules{.check = validateEmail, .isShown = isOtherSelected}}};
    }
    CardBase cardBase() const { return isMember() ? card->member().cardInfoDto.cardBase : CardBase(); }
    QString phone() const { return isMember() ? QString("") : mobile->text().trimmed(); }
    QString emailAddress() const { return isMember() ? QString("") : email->text().trimmed(); }

    CardChange makeChange(const QString &item, const QDateTime &startedAt, const QVariantMap &fields = {}) const
    {
        const auto buyerName = isMember() ? cardBase().cardNo : phone() + emailAddress();
        const auto condition = isMember()          ? bindSqlValues(u"a.sale_card_no = ?", {cardBase().cardNo})
                               : phone().isEmpty() ? bindSqlValues(u"a.sale_card_email = ?", {emailAddress()})
                                                   : bindSqlValues(u"a.sale_card_mobile = ?", {phone()});
        return {.card = "coupon " + buyerName,
                .text = LanguageUtil::getMessage(Language::text("coupon_sale_of"), item, buyerName),
                .formOpenedAt = startedAt,
                .entryQuery = {"listCouponDetailByCon", condition, fields}};
    }
};

// Opens the form for selling `item`, which is a coupon or a package of coupons. `lastField` is added below the buyer.
void openSale(const QVariant &item, const char *caption, const Buyer &buyer, const FormField &lastField,
              const std::function<void(const QVariantMap &formValues, const CompletionHandler &sold)> &send,
              const CompletionHandler &done)
{
    auto *name = new QLabel(text(item, "code") + "  " + localizedValue(item, "descript|descriptEn").toString());
    (new FormDialog("coupon_sell", QVariantMap{{"kind", "0"}, {"count", 1}},
                    QList<FormField>{{{}, caption, name}} + buyer.fields() + QList<FormField>{lastField}, send))
        ->open(done);
}

void sellCoupon(const Coupon &coupon, const CompletionHandler &done)
{
    const Buyer buyer;
    auto *count = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &formValues, const CompletionHandler &sold) {
        CouponSalesDto sale;
        sale.hotelGroupId = UserManager::getHotelGroupId();
        sale.saleHotelId = UserManager::getHotelId();
        sale.couponCode = coupon.code;
        sale.num = QString::number(int(count->value()));
        sale.cardNo = buyer.cardBase().cardNo;
        sale.mobile = buyer.phone();
        sale.email = buyer.emailAddress();
        auto change =
            buyer.makeChange(coupon.code + QStringLiteral(" × ") + sale.num, startedAt, {{"coupon_code", coupon.code}});
        change.formValues = formValues;
        change.send = [sale](const Callback<> &done, const Callback<Fault> &failed) {
            CouponFacadeService::saveCouponSales(sale, true, true, done, failed);
        };
        change(sold, sold);
    };
    openSale(QVariant::fromValue(coupon), "coupon", buyer,
             {"count", "exchange_number_label", count,
              FieldRules{.check = required("coupon_no_count", [count] { return count->value() > 0; })}},
             send, done);
}

void sellPackage(const CouponPacks &pack, const QVariantList &details, const CompletionHandler &done)
{
    const Buyer buyer;
    auto *base = new NumericTextinput;
    const bool isVariable = std::any_of(details.begin(), details.end(), [](const QVariant &detail) {
        return text(detail, "is_variable") == u'T' && text(detail, "is_halt") == u'F';
    });
    const auto send = [=, startedAt = newTimestamp()](const QVariantMap &formValues, const CompletionHandler &sold) {
        auto change = buyer.makeChange(pack.code, startedAt);
        change.formValues = formValues;
        const auto card = buyer.isMember() ? QVariant::fromValue(buyer.cardBase()) : QVariant();
        const auto price = base->text().isEmpty() || !isVariable ? QVariant() : QVariant(*base->amount());
        change.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            CouponFacadeService::saveSalesCouponPacksPromotion({}, card, pack.code, buyer.phone(), buyer.emailAddress(),
                                                               {}, {}, price, card.isValid(), "F", "CP_SALE",
                                                               QStringLiteral("礼包销售"), "", "", done, failed);
        };
        change(sold, sold);
    };
    openSale(QVariant::fromValue(pack), "coupon_package", buyer,
             {"base", "coupon_base", base,
              FieldRules{.check = required("coupon_no_base", [base] { return base->value() > 0; }),
                         .isShown = [isVariable] { return isVariable; }}},
             send, done);
}

QList<Action<QVariant>> saleActions(const std::function<void(const QVariant &row, const CompletionHandler &done)> &sell)
{
    return {{.caption = "coupon_sell",
             .icon = "gift",
             .isEnabled = &QVariant::isValid,
             .call = sell,
             .successMessage = "coupon_sold"},
            quitAction()};
}

// Lists the coupon types, and the coupons of the selected type that this hotel has sold.
struct CouponTypeList : ListScreen<>
{
    CouponTypeList()
        : ListScreen({.source =
                          [this](const ListQuery &, const ListCallback &answer) {
                              const auto fetchTypes = [this, answer](const QVariantList &rows) {
                                  couponKinds = rows;
                                  FCommonFacadeService::listBySyslistMeta({}, "couponList", "1=1", answer);
                              };
                              FCommonFacadeService::listBySyslistMeta({}, "couponConfig", "", {answer, fetchTypes});
                          },
                      .columns = {{"code", "code", 110},
                                  {"descript|descript_en", "descript", 260},
                                  {.field = "coupon_type",
                                   .title = "clazz",
                                   .width = 120,
                                   .text = [this](const QVariant &type) { return kindText(type); }},
                                  {"is_halt", "cm_halt_label", 80, GridColumn::CheckBox}}},
                     saleActions(sell), "coupon_sell")
    {
        soldCoupons = new ListView(
            {.source =
                 [this](const ListQuery &query, const ListCallback &answer) {
                     const auto type = list->selected().value(0);
                     if (!type.isValid())
                         return answer(QVariantList());
                     FCommonFacadeService::listBySyslistMeta(
                         {}, "couponDetailList",
                         bindSqlValues(u"1=1 and a.coupon_code = ? and a.sale_hotel_id = ?",
                                       {text(type, "code"), UserManager::getHotelId().toId()}) +
                             " and " + query.condition,
                         answer);
                 },
             .columns = {{"no", "couponno", 110},
                         {"coupon_name", "coupon", 150},
                         choiceColumn("sta", "status", 80, couponStates),
                         {"sale_card_no", "card_no", 110},
                         {"sale_card_mobile", "mobile_gridColumn", 110},
                         {"sale_card_email", "email", 140},
                         {"e_date", "valid_date_gridColumn", 90, GridColumn::Text, dayFormat}},
             .search = {{"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + couponStates), "a.sta = ?"},
                        {"card_no", new QLineEdit, "a.sale_card_no = ?"},
                        {"mobile_gridColumn", makeMobileNumberLineEdit(), "a.sale_card_mobile = ?"},
                        {"email", new QLineEdit, "a.sale_card_email = ?", FieldRules{.check = validateEmail}},
                        {"couponno", new QLineEdit, "a.no = ?"}},
             .requiresCondition = true});
        connect(list->grid, &Grid::rowsSelected, soldCoupons, &ListView::clear);
        static_cast<QBoxLayout *>(layout())->addWidget(soldCoupons, 1);
    }

    // Clears the search, because it may contain a guest's phone number.
    void closed() override
    {
        soldCoupons->searchBar->reset();
        soldCoupons->clear();
    }

    QString kindText(const QVariant &type) const
    {
        const auto code = text(type, "coupon_type");
        const auto kind = std::ranges::find(couponKinds, code, [](const QVariant &kind) { return text(kind, "code"); });
        return kind == couponKinds.end() ? code : localizedValue(*kind, "descript|descriptEn").toString();
    }

    static void sell(const QVariant &type, const CompletionHandler &done)
    {
        const auto sellIfValid = [done](const std::optional<CouponInfoDto> &type) {
            if (!type || type->coupon.isHalt == u'T')
                return void(TheAlert::show(Language::text("coupon_halted")));
            if (UserManager::checkAuthAndAlert("coupon!saleCoupon"))
                sellCoupon(type->coupon, done);
        };
        CouponFacadeService::findCouponInfoDtoByCouponId(value(type, "id"),
                                                         {UserManager::sessionContext(), sellIfValid});
    }

    QVariantList couponKinds;
    ListView *soldCoupons;
};

// Lists the packages of coupons, and the coupons that the selected package contains.
struct CouponPackageList : ListScreen<>
{
    CouponPackageList()
        : ListScreen({.source =
                          [](const ListQuery &, const ListCallback &answer) {
                              CheckUserAuth::check("coupon!seeCouponPack", {},
                                                   {UserManager::sessionContext(), [answer] {
                                                        FCommonFacadeService::listBySyslistMeta({}, "couponPacksList",
                                                                                                {}, answer);
                                                    }});
                          },
                      .columns = {{"code", "code", 110},
                                  {"descript|descript_en", "descript", 240},
                                  amountColumn("price", "price", 90),
                                  {"is_halt", "cm_halt_label", 80, GridColumn::CheckBox}}},
                     saleActions(sell), "coupon_sell")
    {
        list->addDetails(new ListView({.source = "couponPacksDetailList",
                                       .columns = {{"coupon_code", "code", 80},
                                                   {"descript|descript_en", "coupon", 150},
                                                   {"quantity", "count_gridColumn", 60},
                                                   {"is_halt", "cm_halt_label", 70, GridColumn::CheckBox}}}),
                         "cpd.coupon_pack_code = ?", "code");
    }

    static void sell(const QVariant &row, const CompletionHandler &done)
    {
        const auto fetchContents = [done](const std::optional<CouponPacks> &pack) {
            if (!pack)
                return;
            const auto sellIfValid = [=, pack = *pack](const QVariantList &details) {
                if (pack.isHalt == u'T')
                    return void(TheAlert::show(Language::text("coupon_package_halted")));
                if (!UserManager::checkAuthAndAlert("coupon!saleCoupon"))
                    return;
                if (details.isEmpty())
                    return void(TheAlert::show(Language::text("coupon_package_empty")));
                sellPackage(pack, details, done);
            };
            FCommonFacadeService::listBySyslistMeta({}, "couponPacksDetailList",
                                                    bindSqlValues(u"cpd.coupon_pack_code = ?", {pack->code}),
                                                    {UserManager::sessionContext(), sellIfValid});
        };
        CouponFacadeService::findCouponPacksById(value(row, "id"), {UserManager::sessionContext(), fetchContents});
    }
};

// Searches for sold coupons. Users redeem them here, or undo this.
struct CouponUseList : ListScreen<QVariantList>
{
    CouponUseList()
        : CouponUseList(new MemberCardInput)
    {}

    explicit CouponUseList(MemberCardInput *card)
        : ListScreen(
              {.source =
                   [card](const ListQuery &query, const ListCallback &answer) {
                       QStringList conditions{"1=1", query.condition};
                       if (!card->text().isEmpty())
                           conditions << bindSqlValues(u"a.sale_card_id = ?",
                                                       {card->member().cardInfoDto.cardBase.innerCardNo.toLongLong()});
                       // Lists nothing until the user searches for a coupon number or a buyer, because the hotel has
                       // too many coupons.
                       const auto condition = conditions.join(u' ');
                       if (!condition.contains("a.no =") && !condition.contains("a.sno =") &&
                           !condition.contains("a.sale_card_"))
                           return answer(QVariantList());
                       conditions.removeAll(QString());
                       FCommonFacadeService::listBySyslistMeta({}, "listCouponDetailByCon", conditions.join(" and "),
                                                               answer);
                   },
               .columns = {{"", "", 34, GridColumn::Select},
                           {"no", "couponno", 110},
                           {"coupon_code", "code", 70},
                           {"coupon_name", "coupon", 150},
                           choiceColumn("sta", "status", 80, couponStates),
                           {"sale_card_no", "card_no", 110},
                           {"sale_card_mobile", "mobile_gridColumn", 110},
                           {"use_date", "coupon_used_on", 130, GridColumn::Text, "YYYY-MM-DD JJ:NN"},
                           {"e_date", "valid_date_gridColumn", 90, GridColumn::Text, dayFormat}},
               .search = searchFields(card),
               .allowsMultiSelection = true,
               .startsUnselected = true,
               .emptyText = "coupon_none_found"},
              {{.caption = "coupon_use",
                .icon = "done",
                .isEnabled = [](const QVariantList &) { return !isOptionOn("coupon", "only_group_Use"); },
                .permission = "coupon!useCoupon",
                .refusalReason =
                    [](const QVariantList &coupons) { return CouponRules::useError(coupons, DateUtils::serverTime()); },
                .call = redeem,
                .successMessage = "coupon_use_done"},
               {.caption = "coupon_take_back",
                .icon = "undo",
                .permission = "coupon!cancelCouponUse",
                .refusalReason = cancelUseError,
                .call = cancelUse,
                .successMessage = "coupon_back_done"},
               {.caption = "coupon_all_fields",
                .icon = "search",
                .isShown = [card](const QVariantList &) { return isLocked(card); },
                .permission = "member!couponFuzzy",
                .allowsSupervisorOverride = true,
                .call = [this](const QVariantList &, const CompletionHandler &) { restrictSearchToNumber(false); }},
               quitAction<QVariantList>()})
    {
        card->purpose = "coupon";
    }

    void opened() override
    {
        restrictSearchToNumber(UserManager::checkAuth("member!couponFuzzy") != "1");
        ListScreen::opened();
        list->searchBar->fields->focusFirst();
    }
    void closed() override
    {
        list->searchBar->reset();
        list->clear();
    }

    static QList<SearchField> searchFields(MemberCardInput *card)
    {
        const auto cardError = [card](const QVariant &) {
            return card->text().isEmpty() || hasSelectedCard(card) ? QString() : QStringLiteral("coupon_no_card");
        };
        QList<SearchField> fields{
            {"couponno", new QLineEdit, "a.no = ?"},
            {"card_no", card, "card", FieldRules{.check = cardError, .locks = {"number"}}},
            {"mobile_gridColumn", makeMobileNumberLineEdit(), "a.sale_card_mobile = ?",
             FieldRules{.check = validateMobile, .locks = {"number"}}},
            {"code", new SuggestDataInput(CodeList{}, serverList("couponAllCodeList")), "a.coupon_code = ?",
             FieldRules{.locks = {"number"}}},
            {"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + couponStates), "a.sta = ?", {}, [] {
                 return QVariant("I");
             }}};
        if (isOptionOn("coupon", "open_paper_coupon"))
            fields.insert(1, {"coupon_paper_no", new QLineEdit, "a.sno = ?"});
        return fields;
    }

    void restrictSearchToNumber(bool isRestricted)
    {
        list->searchBar->fields->lock("number", isRestricted);
        actions->refresh();
    }

    // Redeems coupons. For a room coupon, the user also enters the room type and the rate code.
    static void redeem(const QVariantList &coupons, const CompletionHandler &done)
    {
        QStringList numbers;
        for (const auto &coupon : coupons)
            numbers << text(coupon, "no");
        const auto &first = coupons.first();
        const auto isForRoom = [isRoomCoupon = text(first, "suit_cashier_point") == u"RM"] { return isRoomCoupon; };
        const auto send = [=](const QVariantMap &formValues, const CompletionHandler &redeemed) {
            CouponFacadeService::saveCouponUse({}, numbers, text(first, "coupon_code"), text(first, "sale_card_no"),
                                               StringUtils::nullToEmpty(formValues["rmtype"].toString()),
                                               StringUtils::nullToEmpty(formValues["ratecode"].toString()), {},
                                               StringUtils::nullToEmpty(formValues["remark"].toString()), "", "",
                                               "BACKUSE", redeemed);
        };
        (new FormDialog("coupon_use", QVariantMap(),
                        {{{}, "coupon", new QLabel(text(first, "coupon_name") + "  " + numbers.join(", "))},
                         {"rmtype", "rmtype_gridColumn", new SuggestDataInput(CodeList{}, serverList("roomType")),
                          FieldRules{.check = required("coupon_no_rmtype"),
                                     .unknownCodeError = "coupon_no_rmtype",
                                     .isShown = isForRoom}},
                         {"ratecode", "rate_code_gridColumn", new SuggestDataInput(CodeList{}, serverList("rateCode")),
                          FieldRules{.check = required("coupon_no_ratecode"),
                                     .unknownCodeError = "coupon_no_ratecode",
                                     .isShown = isForRoom}},
                         {"remark", "remark", new QLineEdit}},
                        send))
            ->open(done);
    }

    static QString cancelUseError(const QVariantList &coupons)
    {
        const bool isHotel = UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_HOTEL;
        return CouponRules::cancelUseError(coupons,
                                           {isHotel ? UserManager::getHotelCode() : QString(), DateUtils::serverTime(),
                                            UserManager::checkAuth("coupon!cancelCUAnyTime") == "1"});
    }

    static void cancelUse(const QVariantList &coupons, const CompletionHandler &done)
    {
        QVariantList ids;
        for (const auto &coupon : coupons)
            ids << value(coupon, "id");
        const auto send = [ids](const QVariantMap &formValues, const CompletionHandler &cancelled) {
            CouponFacadeService::saveCancelCouponUse({}, ids, StringUtils::nullToEmpty(formValues["remark"].toString()),
                                                     "", cancelled);
        };
        (new FormDialog("coupon_sure_take_back", QVariantMap(), {{"remark", "remark", new QLineEdit}}, send))
            ->open(done);
    }
};

template <class Page>
QWidget *createPage()
{
    return new Page;
}

} // namespace

CouponClient::CouponClient()
    : TabScreen({{"coupon", createPage<CouponTypeList>},
                 {"coupon_uses", createPage<CouponUseList>},
                 {"coupon_package", createPage<CouponPackageList>}})
{}

void CouponClient::opened() { tabs->open(0); }
