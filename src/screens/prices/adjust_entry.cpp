#include "screens/prices/adjust_entry.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/rate_service.h"
#include "hotel/staff/session.h"
#include "hotel/system/common_service.h"
#include "local/options.h"
#include "screens/prices/adjust_periods.h"
#include "screens/prices/weekday_rows.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/theme/theme.h"

EditRatecodeAdjustWnd::EditRatecodeAdjustWnd()
    : nameTI(new QLineEdit)
    , rateCodeInput(new SuggestDataInput(SuggestMultCodeDescript,
                                         [this](const SuggestAnswer &answer) {
                                             FCommonFacadeService::listBySyslistMeta(
                                                 {Num(), Num()}, "list_ratecode_f", {},
                                                 {this, [answer](QVariantList codes) {
                                                      codes.removeIf(std::not_fn(canBeAdjusted));
                                                      answer(codes);
                                                  }});
                                         }))
    , rt(new SuggestDataInput(SuggestMultRoomType, serverList("list_rmtype_f")))
    , startDate(new DateField)
    , endDate(new DateField)
    , dataAdd(new QPushButton)
    , weekdays(new WeekdayRows(true))
{
    auto *cancel = new QPushButton, *ok = new QPushButton;
    setText(cancel, "cancelLabel");
    setText(ok, "okLabel");
    setLook(dataAdd, "link");
    setDefaultButton(ok);
    Column{noMargin,
           WideForm{"rates_name", nameTI, br, "rates_codes", rateCodeInput, br, "begin_date", startDate, "end_date",
                    endDate, br, "rates_room_types", rt},
           Row{noMargin, dataAdd, stretch},
           Row{weekdays},
           stretch,
           Row{noMargin, cancel, ok, stretch}}
        .attachTo(this);
    connect(cancel, &QPushButton::clicked, this, &RateView::left);
    connect(ok, &QPushButton::clicked, this, &EditRatecodeAdjustWnd::saveData);
    connect(startDate, &MaskedField::selectedDateChanged, this,
            [this] { weekdays->setStart(startDate->selectedDate()); });
    connect(dataAdd, &QPushButton::clicked, this, [this] {
        const auto keep = [this](const QList<CodeRatecodeDetailAdjustSub> &periods) {
            subList = periods;
            showPeriods();
        };
        (new CodeRatecodeDetailAdjustDataAdd(subList))->open(nullptr, {this, keep});
    });
    followLanguage(this, [this] { showPeriods(); });
}

void EditRatecodeAdjustWnd::opened()
{
    clearStep();
    rateCodeInput->setText(SysOptionUtil::getSysOptionByCatalogItem("walkin", "default_code_rate"));
    weekdays->setOperable(UserManager::checkAuth("ratecode!detail!adjust") != u"0");
}

void EditRatecodeAdjustWnd::prepare(const QString &rmtype)
{
    rt->setText(rmtype);
    nameTI->setFocus();
}

// The name stays for the next one.
void EditRatecodeAdjustWnd::clearStep()
{
    codeRatecodeAdjust = {};
    subList.clear();
    showPeriods();
    startDate->setSelectedDate(DateUtils::cutDateTime(DateUtils::serverTime()));
    endDate->setSelectedDate(DateUtils::addDays(startDate->selectedDate(), 30));
    rt->setText({});
    weekdays->clear();
}

void EditRatecodeAdjustWnd::showPeriods()
{
    dataAdd->setText(LanguageUtil::getMessage(Language::text("rates_periods"), subList.size()));
}

void EditRatecodeAdjustWnd::saveData()
{
    const auto begin = startDate->selectedDate(), end = endDate->selectedDate();
    if (!checkFields({{nameTI, !nameTI->text().trimmed().isEmpty(), "rates_name_missing"},
                      {startDate, begin.isValid(), "rates_date_missing"},
                      {endDate, end.isValid(), "rates_date_missing"},
                      {endDate, !DateUtils::less(end, begin), "eff_ju_invalid"}}) ||
        !weekdays->check())
        return;
    auto &adjustment = codeRatecodeAdjust;
    adjustment.name = nameTI->text().trimmed();
    adjustment.ratecodes = rateCodeInput->text();
    adjustment.rmtypes = rt->text();
    adjustment.hotelRange = "";
    adjustment.beginDate = begin;
    adjustment.endDate = end;
    if (adjustment.isGroup.isEmpty())
        adjustment.isGroup = "F";
    adjustment.isAudit = "F";
    const auto prices = weekdays->prices();
    for (int day = 0; day < 7; ++day)
        adjustment.setWeekday(day, prices[size_t(day)].operation, prices[size_t(day)].amount);
    const auto &send = adjustment.isNew() ? RatecodeFacadeService::saveRatecodeAdjustAndSub
                                          : RatecodeFacadeService::updateRatecodeAdjustAndSub;
    send(adjustment, subList.isEmpty() ? QVariant() : QVariant::fromValue(subList),
         {this,
          [this] {
              Q_EMIT left();
              Q_EMIT sent();
          }},
         {});
}
