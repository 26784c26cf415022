#include "screens/cards/coupons/coupon_client.h"

#include "app/rights.h"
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
#include "ui/input/type_ahead.h"
#include "ui/lists/list_search_bar.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

namespace {

constexpr QLatin1String allRows{"1=1"}; // an SQL condition that is always true, for lists that require a condition

QString rowFieldText(const QVariant &row, const char *field) { return value(row, field).toString(); }

bool isMemberCardSelected(const MemberCardInput *card) { return !card->member().cardInfoDto.cardBase.cardNo.isEmpty(); }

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
// address. This struct only contains pointers to the fields, so that functions can keep copies of it.
struct CouponBuyerFields
{
    static constexpr QLatin1String Member{"0"}, OtherPerson{"1"};
    ChoiceBox *kind = new ChoiceBox({{Member, "coupon_to_member"}, {OtherPerson, "coupon_to_other"}});
    MemberCardInput *card = new MemberCardInput;
    QLineEdit *mobile = makeMobileNumberLineEdit(), *email = new QLineEdit;

    bool isMember() const { return kind->value() == Member; }
    QList<FormField> formFields() const
    {
        const auto isCardFieldShown = [*this] { return isMember(); };
        const auto areContactFieldsShown = [*this] { return !isMember(); };
        const auto validateCard = [*this](const QVariant &) {
            return isMemberCardSelected(card) ? QString() : QStringLiteral("coupon_no_card");
        };
        const auto validateMobileOrEmail = [*this](const QVariant &number) {
            const bool isContactMissing = number.toString().isEmpty() && email->text().trimmed().isEmpty();
            return isContactMissing ? QStringLiteral("coupon_no_buyer") : validateMobile(number);
        };
        return {{"kind", "coupon_buyer", kind},
                {"card", "card_no", card, FieldRules{.check = validateCard, .isShown = isCardFieldShown}},
                {"mobile", "mobile_gridColumn", mobile,
                 FieldRules{.check = validateMobileOrEmail, .isShown = areContactFieldsShown}},
                {"email", "email", email, FieldRules{.check = validateEmail, .isShown = areContactFieldsShown}}};
    }
    CardBase cardBase() const { return isMember() ? card->member().cardInfoDto.cardBase : CardBase(); }
    // For members, the next two texts are empty instead of null, as the server expects.
    QString phone() const { return isMember() ? QString("") : mobile->text().trimmed(); }
    QString enteredEmailAddress() const { return isMember() ? QString("") : email->text().trimmed(); }

    // Returns an SQL condition that finds the coupons of this buyer.
    QString soldCouponsCondition() const
    {
        if (isMember())
            return bindSqlValues(u"a.sale_card_no = ?", {cardBase().cardNo});
        if (phone().isEmpty())
            return bindSqlValues(u"a.sale_card_email = ?", {enteredEmailAddress()});
        return bindSqlValues(u"a.sale_card_mobile = ?", {phone()});
    }

    // Returns the request for selling `item`. If the reply gets lost, a new coupon of this buyer with the
    // `expectedValues` proves that the server has booked the sale.
    CardBalanceChangeRequest makeCouponSaleRequest(const QString &item, const QDateTime &formOpenedAt,
                                                   const QVariantMap &formValues,
                                                   const QVariantMap &expectedValues) const
    {
        const auto buyerName = isMember() ? cardBase().cardNo : phone() + enteredEmailAddress();
        // Like a change of a card's balance, a sale must not be booked twice. Because of the prefix, a pending sale
        // doesn't count as a pending change of the card.
        return {.subject = "coupon " + buyerName,
                .description = Language::text("coupon_sale_of", item, buyerName),
                .formOpenedAt = formOpenedAt,
                .formValues = formValues,
                .resultingEntryQuery = {"listCouponDetailByCon", soldCouponsCondition(), expectedValues}};
    }
};

// Opens the form for selling `item`, which is a coupon or a package of coupons. `lastField` is added below the buyer.
void openCouponOrPackageSaleForm(
    const QVariant &item, const char *caption, const CouponBuyerFields &buyer, const FormField &lastField,
    const std::function<void(const QVariantMap &formValues, const CompletionHandler &sold)> &send,
    const CompletionHandler &done)
{
    auto *itemLabel =
        new QLabel(rowFieldText(item, "code") + "  " + localizedValue(item, "descript|descriptEn").toString());
    const QVariantMap initialValues{{"kind", CouponBuyerFields::Member}, {"count", 1}}; // packages have no count
    auto *dialog = new FormDialog(
        "coupon_sell", initialValues,
        QList<FormField>{{noFieldName, caption, itemLabel}} + buyer.formFields() + QList<FormField>{lastField}, send);
    dialog->open(done);
}

void openCouponSaleForm(const Coupon &coupon, const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp(); // identifies the request, so that a retry isn't booked twice
    const CouponBuyerFields buyer;
    auto *countInput = new NumericTextinput({.floatFigure = 0, .isMoney = false});
    const auto sendCouponSale = [=](const QVariantMap &formValues, const CompletionHandler &sold) {
        CouponSalesDto sale;
        sale.hotelGroupId = UserManager::getHotelGroupId();
        sale.saleHotelId = UserManager::getHotelId();
        sale.couponCode = coupon.code;
        sale.num = QString::number(int(countInput->value()));
        sale.cardNo = buyer.cardBase().cardNo;
        sale.mobile = buyer.phone();
        sale.email = buyer.enteredEmailAddress();
        auto request = buyer.makeCouponSaleRequest(coupon.code + QStringLiteral(" × ") + sale.num, formOpenedAt,
                                                   formValues, {{"coupon_code", coupon.code}});
        request.send = [sale](const Callback<> &done, const Callback<Fault> &failed) {
            constexpr bool alwaysTrue = true; // the server requires it twice, but its meaning isn't known
            CouponFacadeService::saveCouponSales(sale, alwaysTrue, alwaysTrue, done, failed);
        };
        sendBalanceChange(request, sold);
    };
    const auto isCountEntered = [countInput] { return countInput->value() > 0; };
    openCouponOrPackageSaleForm(QVariant::fromValue(coupon), "coupon", buyer,
                                {"count", "exchange_number_label", countInput,
                                 FieldRules{.check = errorUnless("coupon_no_count", isCountEntered)}},
                                sendCouponSale, done);
}

// Whether the user enters the price of the package, because it contains a valid coupon with a variable price.
bool hasVariablePrice(const QVariantList &couponsInPackage)
{
    return std::ranges::any_of(couponsInPackage, [](const QVariant &coupon) {
        return rowFieldText(coupon, "is_variable") == u'T' && rowFieldText(coupon, "is_halt") == u'F';
    });
}

void openCouponPackageSaleForm(const CouponPacks &pack, const QVariantList &couponsInPackage,
                               const CompletionHandler &done)
{
    const auto formOpenedAt = createUniqueTimestamp();
    const CouponBuyerFields buyer;
    auto *priceInput = new NumericTextinput;
    const bool isPriceVariable = hasVariablePrice(couponsInPackage);
    const auto sendPackageSale = [=](const QVariantMap &formValues, const CompletionHandler &sold) {
        const auto card = buyer.isMember() ? QVariant::fromValue(buyer.cardBase()) : QVariant();
        QVariant price;
        if (isPriceVariable)
            price = *priceInput->formattedAmount();
        const auto phone = buyer.phone(), email = buyer.enteredEmailAddress();
        const QVariantMap anyCoupon; // a package can contain several types of coupons
        auto request = buyer.makeCouponSaleRequest(pack.code, formOpenedAt, formValues, anyCoupon);
        request.send = [=](const Callback<> &done, const Callback<Fault> &failed) {
            const bool isMember = card.isValid();
            constexpr auto scene = "CP_SALE";
            constexpr auto alwaysF = "F"; // the server requires this flag, but its meaning isn't known
            const auto saleName = QStringLiteral("礼包销售"); // "sale of a package"
            CouponFacadeService::saveSalesCouponPacksPromotion(card, pack.code, phone, email, unusedValue, unusedValue,
                                                               price, isMember, alwaysF, scene, saleName, unusedText,
                                                               unusedText, done, failed);
        };
        sendBalanceChange(request, sold);
    };
    const auto isPriceValid = [priceInput] { return priceInput->value() > 0; };
    openCouponOrPackageSaleForm(QVariant::fromValue(pack), "coupon_package", buyer,
                                {"base", "coupon_base" /* "Price base" */, priceInput,
                                 FieldRules{.check = errorUnless("coupon_no_base", isPriceValid),
                                            .isShown = [isPriceVariable] { return isPriceVariable; }}},
                                sendPackageSale, done);
}

constexpr auto sellCouponAction = "coupon_sell"; // Enter in the list runs it, too

QList<Action<QVariant>>
createCouponSaleActions(const std::function<void(const QVariant &row, const CompletionHandler &done)> &fetchAndOpenSale)
{
    return {{.caption = sellCouponAction,
             .icon = "gift",
             .isEnabled = &QVariant::isValid,
             .execute = fetchAndOpenSale,
             .successMessage = "coupon_sold"},
            createReturnToHomeScreenAction()};
}

// Lists the coupon types, and the coupons of the selected type that this hotel has sold.
struct CouponSaleScreen : ListScreen<>
{
    CouponSaleScreen()
        : ListScreen({.source = [this](const ListCallback &answer) { fetchCouponTypes(answer); },
                      .columns = {{"code", "code", 110},
                                  {"descript|descript_en", "descript", 260},
                                  {.field = "coupon_type",
                                   .title = "clazz" /* "Type" */,
                                   .width = 120,
                                   .text = [this](const QVariant &type) { return couponCategoryText(type); }},
                                  {"is_halt", "cm_halt_label", 80, GridColumn::CheckBox}}},
                     createCouponSaleActions(openSaleForm), sellCouponAction)
    {
        soldCouponListView = new ListView(
            {.source = [this](const ListQuery &query, const ListCallback &answer) { fetchSoldCoupons(query, answer); },
             .columns = {{"no", "couponno", 110},
                         {"coupon_name", "coupon", 150},
                         createChoiceTextColumn("sta", "status", 80, couponStates),
                         {"sale_card_no", "card_no", 110},
                         {"sale_card_mobile", "mobile_gridColumn", 110},
                         {"sale_card_email", "email", 140},
                         {"e_date", "valid_date_gridColumn", 90}},
             .search = {{"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + couponStates), "a.sta = ?"},
                        {"card_no", new QLineEdit, "a.sale_card_no = ?"},
                        {"mobile_gridColumn", makeMobileNumberLineEdit(), "a.sale_card_mobile = ?"},
                        {"email", new QLineEdit, "a.sale_card_email = ?", FieldRules{.check = validateEmail}},
                        {"couponno", new QLineEdit, "a.no = ?"}},
             .requiresCondition = true});
        connect(list->grid, &Grid::rowSelectionChanged, soldCouponListView, &ListView::clear);
        static_cast<QBoxLayout *>(layout())->addWidget(soldCouponListView, 1);
    }

    // Clears the search, because it may contain a guest's phone number.
    void closed() override
    {
        soldCouponListView->searchBar->reset();
        soldCouponListView->clear();
    }

    // First fetches the categories of coupons, because the list shows their names.
    void fetchCouponTypes(const ListCallback &answer)
    {
        const auto storeCategoriesAndFetchTypes = [this, answer](const QVariantList &categories) {
            couponCategories = categories;
            FCommonFacadeService::listBySyslistMeta("couponList", allRows, answer);
        };
        FCommonFacadeService::listBySyslistMeta("couponConfig", "", {answer, storeCategoriesAndFetchTypes});
    }

    void fetchSoldCoupons(const ListQuery &query, const ListCallback &answer) const
    {
        const auto selectedType = list->selected().value(0);
        if (!selectedType.isValid())
            return answer(QVariantList());
        const QStringList conditions{allRows, bindSqlValues(u"a.coupon_code = ?", {rowFieldText(selectedType, "code")}),
                                     bindSqlValues(u"a.sale_hotel_id = ?", {UserManager::getHotelId().toId()}),
                                     query.condition}; // never empty, because the list has `requiresCondition`
        FCommonFacadeService::listBySyslistMeta("couponDetailList", conditions.join(" and "), answer);
    }

    QString couponCategoryText(const QVariant &type) const
    {
        const auto code = rowFieldText(type, "coupon_type");
        for (const auto &category : couponCategories)
            if (rowFieldText(category, "code") == code)
                return localizedValue(category, "descript|descriptEn").toString();
        return code;
    }

    static void openSaleForm(const QVariant &type, const CompletionHandler &done)
    {
        const auto openSaleIfValid = [done](const std::optional<CouponInfoDto> &found) {
            const bool isOnSale = found && found->coupon.isHalt != u'T';
            if (!isOnSale) {
                TheAlert::show(Language::text("coupon_halted"));
                return;
            }
            // Not a `permission` of the action, because the message about a halted coupon comes first.
            if (UserManager::checkAuthAndAlert("coupon!saleCoupon"))
                openCouponSaleForm(found->coupon, done);
        };
        CouponFacadeService::findCouponInfoDtoByCouponId(value(type, "id"),
                                                         {UserManager::sessionContext(), openSaleIfValid});
    }

    QVariantList couponCategories;
    ListView *soldCouponListView;
};

// Lists the packages of coupons, and the coupons that the selected package contains.
struct CouponPackageSaleScreen : ListScreen<>
{
    CouponPackageSaleScreen()
        : ListScreen({.source = fetchPackagesIfPermitted,
                      .columns = {{"code", "code", 110},
                                  {"descript|descript_en", "descript", 240},
                                  createAmountColumn("price", "price", 90),
                                  {"is_halt", "cm_halt_label", 80, GridColumn::CheckBox}}},
                     createCouponSaleActions(openSaleForm), sellCouponAction)
    {
        list->addDetailsPane(new ListView({.source = "couponPacksDetailList",
                                           .columns = {{"coupon_code", "code", 80},
                                                       {"descript|descript_en", "coupon", 150},
                                                       {"quantity", "count_gridColumn", 60},
                                                       {"is_halt", "cm_halt_label", 70, GridColumn::CheckBox}}}),
                             "cpd.coupon_pack_code = ?", "code");
    }

    // Without the right, a supervisor has to allow it. Otherwise, the packages aren't loaded.
    static void fetchPackagesIfPermitted(const ListCallback &answer)
    {
        const auto fetchPackages = [answer] {
            const QString noCondition;
            FCommonFacadeService::listBySyslistMeta("couponPacksList", noCondition, answer);
        };
        const CheckUserAuth::AffectedRecords noAffectedRecords;
        CheckUserAuth::check("coupon!seeCouponPack", noAffectedRecords, {UserManager::sessionContext(), fetchPackages});
    }

    static void openSaleForm(const QVariant &row, const CompletionHandler &done)
    {
        const auto continueWithPackage = [done](const std::optional<CouponPacks> &pack) {
            if (pack)
                fetchCouponsAndOpenSale(*pack, done);
        };
        CouponFacadeService::findCouponPacksById(value(row, "id"),
                                                 {UserManager::sessionContext(), continueWithPackage});
    }

    static void fetchCouponsAndOpenSale(const CouponPacks &pack, const CompletionHandler &done)
    {
        const auto openSale = [=](const QVariantList &coupons) { openSaleIfValid(pack, coupons, done); };
        FCommonFacadeService::listBySyslistMeta("couponPacksDetailList",
                                                bindSqlValues(u"cpd.coupon_pack_code = ?", {pack.code}),
                                                {UserManager::sessionContext(), openSale});
    }

    static void openSaleIfValid(const CouponPacks &pack, const QVariantList &couponsInPackage,
                                const CompletionHandler &done)
    {
        if (pack.isHalt == u'T') {
            TheAlert::show(Language::text("coupon_package_halted"));
            return;
        }
        if (!UserManager::checkAuthAndAlert("coupon!saleCoupon"))
            return;
        if (couponsInPackage.isEmpty()) {
            TheAlert::show(Language::text("coupon_package_empty"));
            return;
        }
        openCouponPackageSaleForm(pack, couponsInPackage, done);
    }
};

// Searches for sold coupons. The user can redeem them here, or undo a redemption.
struct CouponRedemptionScreen : ListScreen<QVariantList>
{
    CouponRedemptionScreen()
        : CouponRedemptionScreen(new MemberCardInput)
    {}

    // `card` is the search field for the buyer's card. It is created first, because the base class gets functions that
    // use it.
    explicit CouponRedemptionScreen(MemberCardInput *card)
        : ListScreen({.source = [card](const ListQuery &query,
                                       const ListCallback &answer) { fetchCoupons(query, card, answer); },
                      .columns = {{"", "", 34, GridColumn::SelectionCheckBox},
                                  {"no", "couponno", 110},
                                  {"coupon_code", "code", 70},
                                  {"coupon_name", "coupon", 150},
                                  createChoiceTextColumn("sta", "status", 80, couponStates),
                                  {"sale_card_no", "card_no", 110},
                                  {"sale_card_mobile", "mobile_gridColumn", 110},
                                  {"use_date", "coupon_used_on", 130, GridColumn::Text, DateUtils::dateAndTimeMask},
                                  {"e_date", "valid_date_gridColumn", 90}},
                      .search = couponSearchFields(card),
                      .allowsMultiSelection = true,
                      .startsUnselected = true,
                      .emptyText = "coupon_none_found"},
                     {{.caption = "coupon_use",
                       .icon = "done",
                       .isEnabled = areCouponsRedeemedHere,
                       .permission = "coupon!useCoupon",
                       .refusalReason = redemptionError,
                       .execute = openRedemptionForm,
                       .successMessage = "coupon_use_done"},
                      {.caption = "coupon_take_back",
                       .icon = "undo",
                       .permission = "coupon!cancelCouponUse",
                       .refusalReason = redemptionCancelError,
                       .execute = openRedemptionCancelForm,
                       .successMessage = "coupon_back_done"},
                      // Unlocks the other search fields: see `limitedToNumber`.
                      {.caption = "coupon_all_fields",
                       .icon = "search",
                       .isShown = [card](const QVariantList &) { return isLocked(card); },
                       .permission = "member!couponFuzzy",
                       .allowsSupervisorOverride = true,
                       .execute = [this] { setSearchLimitedToNumber(false); }},
                      createReturnToHomeScreenAction<QVariantList>()})
    {
        card->purpose = MemberSearchPurpose::UseCoupon;
        // When the user presses Enter or "Search", the card isn't selected yet. So the search starts afterwards.
        connect(card, &MemberCardInput::memberLoaded, this, [this, card] {
            const auto *focused = window()->focusWidget();
            const bool isInOtherField = focused != card && qobject_cast<const QLineEdit *>(focused);
            if (!isInOtherField) // the user may have pressed Tab to fill in more fields
                list->submitSearch();
        });
    }

    static void fetchCoupons(const ListQuery &query, const MemberCardInput *card, const ListCallback &answer)
    {
        QStringList conditions{allRows};
        if (!query.condition.isEmpty())
            conditions << query.condition;
        if (!card->text().isEmpty())
            conditions << bindSqlValues(u"a.sale_card_id = ?",
                                        {card->member().cardInfoDto.cardBase.innerCardNo.toLongLong()});
        const auto condition = conditions.join(" and ");
        // Lists nothing until the user searches for a coupon number or a buyer, because the hotel has too many coupons.
        // The names of all fields with data of the buyer begin with "sale_card_".
        const bool containsNumberOrBuyer =
            condition.contains("a.no =") || condition.contains("a.sno =") || condition.contains("a.sale_card_");
        if (containsNumberOrBuyer)
            FCommonFacadeService::listBySyslistMeta("listCouponDetailByCon", condition, answer);
        else
            answer(QVariantList());
    }

    void opened() override
    {
        setSearchLimitedToNumber(!UserManager::hasRights("member!couponFuzzy"));
        ListScreen::opened();
        list->searchBar->fields->focusFirstField();
    }
    void closed() override
    {
        list->searchBar->reset();
        list->clear();
    }

    // The reason for which the other search fields are locked. Without a further right, users can only search for the
    // number of a coupon.
    static constexpr auto limitedToNumber = "number";

    static QList<SearchFieldDefinition> couponSearchFields(MemberCardInput *card)
    {
        const auto validateCard = [card](const QVariant &) {
            return card->text().isEmpty() || isMemberCardSelected(card) ? QString() : QStringLiteral("coupon_no_card");
        };
        QList<SearchFieldDefinition> fields{
            {"couponno", new QLineEdit, "a.no = ?"},
            // "card" is a field name, not an SQL condition. fetchCoupons() adds the condition, because it needs the
            // internal number of the card.
            {"card_no", card, "card", FieldRules{.check = validateCard, .possibleLockReasons = {limitedToNumber}}},
            {"mobile_gridColumn", makeMobileNumberLineEdit(), "a.sale_card_mobile = ?",
             FieldRules{.check = validateMobile, .possibleLockReasons = {limitedToNumber}}},
            {"code", new SuggestDataInput(CodeListDefinition{}, createServerListSource("couponAllCodeList")),
             "a.coupon_code = ?", FieldRules{.possibleLockReasons = {limitedToNumber}}},
            {.caption = "status",
             .field = new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + couponStates),
             .conditionOrFieldName = "a.sta = ?",
             .initialValue = [] { return QVariant(validCouponState); }}};
        constexpr int afterCouponNumber = 1;
        if (isOptionOn("coupon", "open_paper_coupon"))
            fields.insert(afterCouponNumber, {"coupon_paper_no", new QLineEdit, "a.sno = ?"});
        return fields;
    }

    void setSearchLimitedToNumber(bool isLimited)
    {
        list->searchBar->fields->lock(limitedToNumber, isLimited);
        actions->refresh();
    }

    static bool areCouponsRedeemedHere(const QVariantList &) { return !isOptionOn("coupon", "only_group_Use"); }

    static QString redemptionError(const QVariantList &coupons)
    {
        return CouponRules::couponUseError(coupons, DateUtils::serverTime());
    }

    // Redeems coupons. For a room coupon, the user also enters the room type and the rate code.
    static void openRedemptionForm(const QVariantList &coupons, const CompletionHandler &done)
    {
        QStringList couponNumbers;
        for (const auto &coupon : coupons)
            couponNumbers << rowFieldText(coupon, "no");
        const auto &firstCoupon = coupons.first(); // redemptionError() refuses coupons of different types
        const bool isRoomCoupon = rowFieldText(firstCoupon, "suit_cashier_point") == u"RM";
        const auto areRoomFieldsShown = [isRoomCoupon] { return isRoomCoupon; };
        const auto sendRedemption = [=](const QVariantMap &formValues, const CompletionHandler &redeemed) {
            const QString anyDay;
            constexpr auto kindOfUse = "BACKUSE";
            CouponFacadeService::saveCouponUse(
                couponNumbers, rowFieldText(firstCoupon, "coupon_code"), rowFieldText(firstCoupon, "sale_card_no"),
                StringUtils::nullToEmpty(formValues["rmtype"].toString()),
                StringUtils::nullToEmpty(formValues["ratecode"].toString()), anyDay,
                StringUtils::nullToEmpty(formValues["remark"].toString()), unusedText, unusedText, kindOfUse, redeemed);
        };
        const auto joinedNumbers = couponNumbers.join(", ");
        auto *dialog = new FormDialog(
            "coupon_use", QVariantMap(),
            {{noFieldName, "coupon", new QLabel(rowFieldText(firstCoupon, "coupon_name") + "  " + joinedNumbers)},
             {"rmtype", "rmtype_gridColumn",
              new SuggestDataInput(CodeListDefinition{}, createServerListSource("roomType")),
              FieldRules{.check = required("coupon_no_rmtype"),
                         .unknownCodeError = "coupon_no_rmtype",
                         .isShown = areRoomFieldsShown}},
             {"ratecode", "rate_code_gridColumn",
              new SuggestDataInput(CodeListDefinition{}, createServerListSource("rateCode")),
              FieldRules{.check = required("coupon_no_ratecode"),
                         .unknownCodeError = "coupon_no_ratecode",
                         .isShown = areRoomFieldsShown}},
             {"remark", "remark", new QLineEdit}},
            sendRedemption);
        dialog->open(done);
        TypeAhead::requireReading(dialog); // a second Enter would redeem the coupons
    }

    static QString redemptionCancelError(const QVariantList &coupons)
    {
        const bool isHotelLogin = UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_HOTEL;
        // Users of the hotel group can cancel redemptions in all hotels.
        return CouponRules::couponUseCancellationError(
            coupons, {.hotelCode = isHotelLogin ? UserManager::getHotelCode() : QString(),
                      .now = DateUtils::serverTime(),
                      .canCancelAnyDay = UserManager::hasRights("coupon!cancelCUAnyTime")});
    }

    static void openRedemptionCancelForm(const QVariantList &coupons, const CompletionHandler &done)
    {
        QVariantList couponIds;
        for (const auto &coupon : coupons)
            couponIds << value(coupon, "id");
        const auto sendRedemptionCancel = [couponIds](const QVariantMap &formValues,
                                                      const CompletionHandler &cancelled) {
            constexpr auto noReservationNumber = "";
            CouponFacadeService::saveCancelCouponUse(
                couponIds, StringUtils::nullToEmpty(formValues["remark"].toString()), noReservationNumber, cancelled);
        };
        auto *dialog = new FormDialog("coupon_sure_take_back", QVariantMap(), {{"remark", "remark", new QLineEdit}},
                                      sendRedemptionCancel);
        dialog->open(done);
        TypeAhead::requireReading(dialog); // a second Enter would answer the question in the title
    }
};

} // namespace

CouponClient::CouponClient()
    : TabbedScreen({{"coupon", [] { return new CouponSaleScreen; }},
                    {"coupon_uses", [] { return new CouponRedemptionScreen; }},
                    {"coupon_package", [] { return new CouponPackageSaleScreen; }}})
{}

void CouponClient::opened()
{
    constexpr int saleTab = 0;
    tabs->open(saleTab);
}
