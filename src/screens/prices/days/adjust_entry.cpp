#include "screens/prices/days/adjust_entry.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "screens/prices/days/adjust_periods.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/dates/weekday_form.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

// Offers the rate codes whose prices can be adjusted.
static void fetchAdjustableRatecodes(const QObject *owner, const SuggestedRecordsCallback &answer)
{
    const auto offerAdjustableRatecodes = [answer](QVariantList ratecodes) {
        ratecodes.removeIf(std::not_fn(isRatecodePriceAdjustable));
        answer(ratecodes);
    };
    const HotelIds hotelOfLogin{Num(), Num()}; // for unset ids, the server uses those of the login
    const auto fetchServerList = FCommonFacadeService::listBySyslistMeta.forHotel(hotelOfLogin);
    const TextOrNull noCondition;
    fetchServerList("list_ratecode_f", noCondition, {owner, offerAdjustableRatecodes});
}

// The fields of a weekday: an operation on the price, and its amount.
static QList<FormField> createPriceFieldsForWeekday(int day)
{
    const auto name = "w" + QByteArray::number(day); // "w0" for Sunday to "w6" for Saturday
    // Contains the new price, a difference or a factor.
    auto *changeAmountField = new OptionalAmountInput({.isNonNegative = true});
    changeAmountField->setText("0");
    auto *changeOperationBox =
        new ChoiceBox({{"+", "+"}, {"-", "-"}, {"x", "rates_operation_times"}, {"set", "rates_operation_set"}});
    changeOperationBox->setCurrentIndex(-1); // the user has to choose one
    const auto validateChangeAmount = [changeOperationBox,
                                       missingError = required("price_not_null")](const QVariant &typed) {
        const double factor = typed.toDouble();
        // A factor of 0 means an empty field. A factor of 10 or more was probably meant as a percentage.
        const bool isMultiplied = changeOperationBox->value() == u"x";
        const bool isInvalidFactor = isMultiplied && (factor <= 0 || factor >= 10);
        return isInvalidFactor ? QStringLiteral("rates_operation_factor") : missingError(typed);
    };
    return {{name, noCaption, changeOperationBox, {.check = required("rates_operation_missing")}},
            {name + "Value", noCaption, changeAmountField, {.check = validateChangeAmount}}};
}

EditRatecodeAdjustWnd::EditRatecodeAdjustWnd()
    : dataAdd(new QPushButton) // opens the form for additional periods, which are in `subList`
    , weekdayPriceForm(new WeekdayForm(createPriceFieldsForWeekday))
{
    createFields();
    setStyleClass(dataAdd, "link");
    const auto sendAdjustment = [this](const CodeRatecodeDetailAdjust & /*shown*/,
                                       const CodeRatecodeDetailAdjust &entered) { submitAdjustment(entered); };
    const auto submitFields = [=, this] {
        FieldTable::submit<CodeRatecodeDetailAdjust>({fields, weekdayPriceForm->fields}, {this, sendAdjustment});
    };
    layOutWithButtons(Column{noMargin, fields->form(TwoFieldsPerLine), Row{noMargin, dataAdd, stretch},
                             Row{weekdayPriceForm}, stretch},
                      createOkCancelButtons("okLabel", submitFields));
    connect(dataAdd, &QPushButton::clicked, this, &EditRatecodeAdjustWnd::openAdditionalPeriodsForm);
    callNowAndOnLanguageChange(this, [this] { showAdditionalPeriodCount(); });
}

void EditRatecodeAdjustWnd::createFields()
{
    auto *ratecodesInput =
        new SuggestDataInput(SuggestMultCodeDescript, [this](const SuggestedRecordsCallback &answer) {
            fetchAdjustableRatecodes(this, answer);
        });
    const auto updateWeekdays = [this] {
        weekdayPriceForm->showDatesFrom(fields->value("beginDate").toDateTime());
        updateEnabledWeekdays();
    };
    fields = new FieldTable(
        this, {{"name", "rates_name", new QLineEdit, {.check = required("rates_name_missing"), .takesWholeRow = true}},
               {"ratecodes", "rates_codes", ratecodesInput, {.takesWholeRow = true}},
               {"beginDate",
                "begin_date",
                new DateField,
                {.check = required("rates_date_missing"), .onEdited = updateWeekdays}},
               {"endDate", "end_date", new DateField,
                FieldRules{.check = required("rates_date_missing"),
                           .rangeStartField = {.field = "beginDate", .reversedRangeError = "eff_ju_invalid"},
                           .onEdited = [this] { updateEnabledWeekdays(); }}},
               {"rmtypes",
                "rates_room_types",
                new SuggestDataInput(SuggestMultRoomType, createServerListSource("list_rmtype_f")),
                {.takesWholeRow = true}}});
}

void EditRatecodeAdjustWnd::openAdditionalPeriodsForm()
{
    const auto updatePeriods = [this](const QList<CodeRatecodeDetailAdjustSub> &periods) {
        subList = periods;
        showAdditionalPeriodCount();
        updateEnabledWeekdays();
    };
    constexpr QWidget *noAnchor = nullptr;
    auto *dialog = new CodeRatecodeDetailAdjustDataAdd(subList);
    dialog->open(noAnchor, {this, updatePeriods});
}

void EditRatecodeAdjustWnd::opened()
{
    CodeRatecodeDetailAdjust defaultAdjustment;
    entryStartedAt = createUniqueTimestamp();      // identifies the adjustment if it is sent again
    defaultAdjustment.name = fields->text("name"); // keeps the name of the previous adjustment
    // The rate code of guests who arrive without a reservation.
    defaultAdjustment.ratecodes = SysOptionUtil::getSysOptionByCatalogItem("walkin", "default_code_rate");
    defaultAdjustment.beginDate = DateUtils::cutDateTime(DateUtils::serverTime());
    defaultAdjustment.endDate = DateUtils::addDays(defaultAdjustment.beginDate, 30);
    fields->show(defaultAdjustment);
    subList.clear();
    showAdditionalPeriodCount();
    weekdayPriceForm->clear();
    weekdayPriceForm->showDatesFrom(defaultAdjustment.beginDate);
    updateEnabledWeekdays();
    startTrackingChanges();
}

void EditRatecodeAdjustWnd::setRoomType(const QString &rmtype)
{
    fields->set("rmtypes", rmtype);
    fields->control("name")->setFocus();
    startTrackingChanges(); // again, because this room type isn't an edit of the user
}

void EditRatecodeAdjustWnd::showAdditionalPeriodCount()
{
    dataAdd->setText(Language::text("rates_periods", subList.size()));
}

// Enables only the weekdays that occur in one of the periods. A user without the right to adjust prices can open this
// view, but all weekdays are disabled.
void EditRatecodeAdjustWnd::updateEnabledWeekdays()
{
    QList<QDate> daysOfPeriods;
    const auto addDaysOfPeriod = [&daysOfPeriods](const QDateTime &begin, const QDateTime &end) {
        const auto lastDay = std::min(end.date(), begin.date().addDays(6)); // a week contains every weekday
        for (auto day = begin.date(); day.isValid() && day <= lastDay; day = day.addDays(1))
            daysOfPeriods += day;
    };
    const bool canAdjustPrices = UserManager::hasRights("ratecode!detail!adjust");
    if (canAdjustPrices) {
        addDaysOfPeriod(fields->value("beginDate").toDateTime(), fields->value("endDate").toDateTime());
        for (const auto &period : std::as_const(subList))
            addDaysOfPeriod(period.beginDate, period.endDate);
    }
    weekdayPriceForm->setAvailableDays(daysOfPeriods);
}

void EditRatecodeAdjustWnd::submitAdjustment(CodeRatecodeDetailAdjust adjustment)
{
    // The form for the additional periods has only compared them with each other.
    const auto overlapsAdjustment = [&](const auto &period) { return periodsOverlap(adjustment, period); };
    if (std::ranges::any_of(subList, overlapsAdjustment)) {
        rejectField(fields->control("beginDate"), "rates_periods_overlap");
        return;
    }
    adjustment.hotelRange = ""; // always empty, but not null
    adjustment.isGroup = "F";
    adjustment.isAudit = CodeRatecodeDetailAdjust::Undecided;
    const auto leaveAfterSaving = [this] {
        stopTrackingChanges();
        Q_EMIT leaveRequested();
        Q_EMIT adjustmentSent();
    };
    saveRateAdjustment(adjustment, subList, entryStartedAt, {this, leaveAfterSaving}, createFaultMessageCallback(this));
}
