/*
 * Builds a page with date, time and amount inputs, calendars, a clock and a grid of priced days.
 * The sample dates are counted from the start of the current day, so the page changes from day to
 * day. The controls are created and filled first, and one nested layout at the end then places
 * them on the page.
 */
#include "base/date_utils.h"
#include "pages.h"
#include "ui/dates/date_inputs.h"
#include "ui/dates/date_time_input.h"
#include "ui/dates/time_chooser.h"
#include "ui/fields/amount_inputs.h"

QWidget *createDatesPage()
{
    // Holds a date and a time. The input fields take both, while the calendars and the price grid
    // take only the date() part.
    const auto today = QDate::currentDate().startOfDay();
    auto *arrival = new DateField, *departure = new DateField, *disabledDate = new DateField,
         *dateWithSeconds = new DateField;
    arrival->setSelectedDate(today);
    // Sets only the start of the selectable range. No date is selected here, unlike in the arrival
    // field.
    departure->selectableRange.rangeStart = today.date();
    departure->yearNavigationEnabled = true;
    disabledDate->setSelectedDate(today);
    disabledDate->setEnabled(false);
    dateWithSeconds->setFormatString("YYYY-MM-DD JJ:NN:SS"); // JJ is the hour, and NN the minute
    dateWithSeconds->setSelectedDate(today);
    auto *time = new TimeField;
    // 14 * 3600 = 50400 seconds after the start of the day, which is 14:00 unless the clocks
    // change that day.
    time->setSelectedDate(today.addSecs(14 * 3600));
    auto *dateAndTime = new DateTimeField;
    dateAndTime->setSelectedDate(today.addDays(1).addSecs(12 * 3600));

    auto *price = new NumericTextinput, *nights = new NumericTextinput({.floatFigure = 0});
    price->setValue(1288);
    nights->setValue(2);
    // The names "date" and "rate" must equal the keys of the maps appended below, because they
    // connect the columns with the values.
    auto *rate = new ResrvSuggestNumbericTextInput({{"date", "date", 110}, {"rate", "price"}});
    rate->setValue(488);
    QVariantList rates;
    // Makes five rows, from today to four days later, with the rates 488, 508, 528, 548 and 568.
    // The first one equals the value set above.
    for (int i = 0; i < 5; ++i)
        rates.append(QVariantMap{{"date", DateUtils::formatDate(today.addDays(i))}, {"rate", 488.0 + 20 * i}});
    rate->setRowsOfReadOnlyList(rates);

    // A number plate: two letters, a hyphen and five digits.
    const auto isLetter = [](QChar character) { return character.isLetter(); };
    // The parentheses matter: they select the constructor that repeats one rule five times. With
    // the three rules before it, the mask has eight positions, as in "AB-12345". isLetter()
    // accepts letters of any script, not just A to Z.
    auto *plate = new EditMaskInput(QList<MaskCharacterRule>{{.accepts = isLetter}, {.accepts = isLetter}, {u'-'}} +
                                    QList<MaskCharacterRule>(5, {.accepts = EditMaskInput::isDigit}));

    // Static, because the calendar keeps a pointer to its settings.
    static CalendarSettings multipleSelection{.selectedRanges = {{today.date().addDays(4), today.date().addDays(6)}},
                                              .allowMultipleSelection = true,
                                              .allowDisjointSelection = true};
    // The settings are initialised once, so a second page made by this function would share them,
    // with the dates of the first call. On 10 May, they select 14 to 16 May, and the next line
    // passes 11 May.
    auto *month = new DatePad(&multipleSelection);
    month->setSelectedDate(today.date().addDays(1));
    auto *dayRange = new RangeDatePad;
    dayRange->setSelectedDate(today.date().addDays(3));
    auto *clock = new TimeChooser;
    clock->setTime({14, 30});
    auto *prices = new CalendarOrClockGrid;
    prices->setHeaders(weekdayHeaders());
    auto cells = makeDayRangeCells(today.date(), 14);
    for (auto &cell : cells) {
        // Derives a price from the day of the month: day 1 gives 498, and day 17 gives 658. A cell
        // without a valid date has day 0 and would show 488, so it gets an empty text instead.
        cell.secondLineText = cell.date.isValid() ? QString::number(488 + 10 * cell.date.day()) : QString();
        // Marks the days 3, 6, 9 and so on up to 30.
        const bool isHighlighted = cell.date.day() % 3 == 0;
        cell.secondLineColour = Theme::colour(isHighlighted ? Theme::Error : Theme::TextMuted);
    }
    // The loop changed a local list, so the grid gets the cells only now, when they are complete.
    prices->setCells(cells);

    // The captions are keys of translated texts, which belong to real screens.
    auto *page = new QWidget;
    // Until here, the controls have no parent. In a form, each caption key is followed by its
    // control, and `lineBreak` starts the next line. The last `stretch` takes the height that the
    // three rows leave.
    Column{Row{createTitledFrame("Dates and times", Form{"arr_date",
                                                         arrival,
                                                         lineBreak,
                                                         "dep_date",
                                                         departure,
                                                         lineBreak,
                                                         "date",
                                                         new RangeDateField,
                                                         lineBreak,
                                                         "date",
                                                         new LightDateInput,
                                                         lineBreak,
                                                         "date",
                                                         disabledDate,
                                                         lineBreak,
                                                         "datetime_vy_not_convey_guest_list",
                                                         dateWithSeconds,
                                                         lineBreak,
                                                         "datetime_vy_not_convey_guest_list",
                                                         time,
                                                         lineBreak,
                                                         "datetime_vy_not_convey_guest_list",
                                                         dateAndTime}),
               createTitledFrame("Amounts",
                                 Form{"price", price, lineBreak, "day_room_gridColumn_vy_all", nights, lineBreak,
                                      "house_price_vy_now_inlive", rate, lineBreak, "datetime_vy_not_convey_guest_list",
                                      new DateTimeInput("JJ:NN"), lineBreak, "plate_no", plate})},
           Row{createTitledFrame("Month", Column{month, stretch}), createTitledFrame("Clock", Column{clock, stretch}),
               createTitledFrame("Prices", Column{prices, stretch})},
           Row{createTitledFrame("90 days", Column{dayRange}), stretch}, stretch}
        .attachTo(page);
    // The page has no parent yet, so the caller must take it over, as main() does by putting it in
    // a scroll area.
    return page;
}
