#include "screens/stay/fields/room_fields.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_fault.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_locks.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/forms/step_form.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QEvent>
#include <QLineEdit>

namespace {

enum Class { Overnight, DayUse, Long };
constexpr const char *classCodes[] = {"F", "D", "L"};

// Each room type once, whatever rate codes it has.
QVariantList eachRmtype(const QList<RoomTypeHourDto> &rows)
{
    QVariantList types;
    QSet<QString> seen;
    for (const auto &row : rows)
        if (!row.rmtype.trimmed().isEmpty() && !seen.contains(row.rmtype)) {
            seen.insert(row.rmtype);
            types.append(QVariantMap{{"code", row.rmtype},
                                     {"descript", row.descript},
                                     {"descriptEn", row.descriptEn},
                                     {"sellable", row.sellable},
                                     {"rate", SuggestLists::hourRate(QVariant::fromValue(row))}});
        }
    return types;
}

QVariantMap fieldsOf(const StayTime &days)
{
    return {{"nights", days.nights()}, {"hours", days.hours()}, {"arr", days.arr}, {"dep", days.dep}};
}

} // namespace

void sayFull(SuggestDataInput *rmtype, const QString &code)
{
    for (const auto &type : LocalDBUtil::getRoomType())
        if (type.code.compare(code, Qt::CaseInsensitive) == 0)
            remark(rmtype, LanguageUtil::getMessage(Language::text("rmtype_full"), type.code));
}

RoomFields::RoomFields(QObject *owner, ShownStay &stay, Pricing &pricing)
    : QObject(owner)
    , rbgRsvClass(new ButtonBar({"dayroom", "hourroom", "long_package"}))
    , livedayNum(new CusNumericStepper(0, anyNights))
    , stay(stay)
    , pricing(pricing)
    , dayuseHours(new CusNumericStepper(1, 23))
    , arrDf(new CDateInput)
    , depDf(new CDateInput)
    , arrTime(new TimeField)
    , depTime(new TimeField)
    , daysCaption(new ElidedLabel)
{
    const auto rmtypes = [this](const SuggestAnswer &answer) {
        if (byHour()) {
            FRoomFacadeService::rateQueryHourRoom(
                {}, {this, [answer](const QList<RoomTypeHourDto> &rows) { answer(eachRmtype(rows)); }});
            return;
        }
        RateQueryDto query;
        query.arr = time().arr;
        query.dateDayCount = time().nights();
        FRoomFacadeService::rateQuery({}, {}, query, answer);
    };
    rmtypeInput = new SuggestDataInput(ResrvSuggestRoomTypeForSimple, rmtypes);
    upRmtypeInput = new SuggestDataInput(ResrvSuggestRoomTypeForSimple, rmtypes);
    rmnoInput = new SuggestDataInput(SuggestRmno, [this](const SuggestAnswer &answer) {
        RoomQueryDto query;
        query.staOcc = "V";
        query.rmtype = rmtypeInput->text();
        query.arr = time().arr;
        query.dep = time().dep;
        FRoomFacadeService::listByRoomQuery({}, {}, query, answer);
    });
    roomChgReason = new SuggestDataInput(
        SuggestCodeBase, [] { return LocalDBUtil::getCodeBaseByParentCodeAndFileSql("upgrade_reason"); });

    auto *cancelUpgradeButton = new QPushButton;
    setText(cancelUpgradeButton, "cancelLabel");
    setLook(cancelUpgradeButton, "link");
    connect(cancelUpgradeButton, &QPushButton::clicked, this, &RoomFields::cancelUpgrade);

    for (const auto &[field, share] : {std::pair<QWidget *, int>(arrDf, 5), {arrTime, 3}, {depDf, 5}, {depTime, 3}}) {
        auto policy = field->sizePolicy();
        policy.setHorizontalStretch(share);
        field->setSizePolicy(policy);
    }
    const auto isByHour = [this] { return byHour(); };
    const auto isByNight = [this] { return !byHour(); };
    const auto isUpgrade = [this] { return !this->stay->masterBase.upRmtype.isEmpty(); };
    const auto isMoved = [this] {
        return !this->stay->isNew() && rmnoInput->text() != this->stay.loaded().masterBase.rmno;
    };
    const auto isLongEnough = [this](const QVariant &nights) {
        return isLong() ? longStaySlip(nights.toInt()) : QString();
    };
    const auto whyNoHours = [this](const QVariant &) {
        return time().dep > time().arr ? this->pricing.lengthSlip(time()) : QStringLiteral("time_input_error");
    };
    const auto whyClosed = [this](const QVariant &) { return this->pricing.openingSlip(time()); };
    const auto hasRoom = [this] {
        const bool waits = !byHour() && this->stay->masterBase.sta == StaySta::RESERVED;
        return waits || !rmnoInput->text().isEmpty();
    };
    const auto hasReason = [this] { return !roomChgReason->text().isEmpty() && roomChgReason->isKnown(); };
    days = new FieldTable(
        this,
        {{"nights",
          "",
          livedayNum,
          {.check = isLongEnough, .locks = {"departure"}, .shows = isByNight, .header = daysCaption}},
         {"hours", "", dayuseHours, {.check = whyNoHours, .locks = {"departure"}, .shows = isByHour, .beside = true}},
         {"arr", "arriving_colon", arrDf, {.locks = {"arrival", "today"}}},
         {"arr", "", arrTime, {.check = whyClosed, .locks = {"arrival"}, .beside = true}},
         {"dep", "leaving_colon", depDf, {.locks = {"departure", "today"}}},
         {"dep", "", depTime, {.locks = {"leaveTime"}, .beside = true}}});
    room = new FieldTable(
        this,
        {{"rmtype",
          "room_type_colon",
          rmtypeInput,
          {.check = required("house_type_not_null"), .locks = {"all"}, .edited = [this] { rmtypeChanged(); }}},
         {"rmno",
          "room_no_colon",
          rmnoInput,
          {.check = required("house_no_not_null", hasRoom), .locks = {"all"}, .edited = [this] { rmnoChanged(); }}}});
    change =
        new FieldTable(this, {{"upRmtype", "house_uptype_colon", upRmtypeInput, {.locks = {"all"}, .shows = isUpgrade}},
                              {"", "", cancelUpgradeButton, {.locks = {"all"}, .shows = isUpgrade, .beside = true}},
                              {"upReason",
                               "change_house_reason_colon",
                               roomChgReason,
                               {.check = required("change_house_reason_not_null", hasReason), .shows = isMoved}}});

    setTextProperty(rbgRsvClass, "accessibleName", "stay_class");
    for (auto *field : {rmtypeInput, rmnoInput})
        field->holdsKeys = true;
    connect(rbgRsvClass, &ButtonBar::changed, this, &RoomFields::chooseClass);
    connect(rbgRsvClass, &ButtonBar::pressed, this,
            [this] { (byHour() ? static_cast<QWidget *>(rmtypeInput) : livedayNum)->setFocus(); });
    livedayNum->installEventFilter(this);
    // Who types the nights or the day that stand there has chosen them, too.
    connect(livedayNum->findChild<QLineEdit *>(), &QLineEdit::textEdited, this,
            [this](const QString &nights) { length = {.nights = livedayNum->valueFromText(nights)}; });
    connect(depDf->findChild<QLineEdit *>(), &QLineEdit::textEdited, this, [this] { length = {}; });
    connect(days, &FieldTable::edited, this, [this](const QByteArray &name) {
        name == "arr" ? arrivalChanged() : name == "dep" ? departureChanged() : lengthChanged();
    });
    connect(rmtypeInput, &SuggestDataInput::refused, this, [this](const QString &code) {
        if (!byHour())
            sayFull(rmtypeInput, code);
    });
    connect(rmnoInput, &SuggestDataInput::refused, this, [this](const QString &code) { explainRoom(code, false); });
    connect(&stay, &ShownStay::roomDoubted, this, [this] { explainRoom(this->stay->masterBase.rmno, true, true); });
    connect(&stay, &ShownStay::departureDoubted, this, [this] {
        StepContainer::of(depTime)->showStepOf(depTime);
        depTime->setFocus(Qt::TabFocusReason);
    });
    connect(&pricing, &Pricing::daysChanged, this, [this] { days->follow(fieldsOf(this->pricing.part().days())); });
    connect(&pricing, &Pricing::hoursRaised, this, [this](double least) {
        remark(dayuseHours, LanguageUtil::getMessage(Language::text("hours_at_least"), Num(least).toString()));
        this->stay.edited(); // the summary says the same
    });
}

bool RoomFields::byHour() const { return rbgRsvClass->selectedIndex() == DayUse; }

// On one page a new day use begins today, and its days follow from the hours.
bool RoomFields::isToday() const { return byHour() && stay.shared()->isNew() && pricing.guestType(); }

bool RoomFields::isLong() const { return rbgRsvClass->selectedIndex() == Long; }

StayTime RoomFields::time() const
{
    const auto join = [](const CDateInput *day, const TimeField *clock) {
        return momentAt(day->selectedDate().date(), clock->selectedDate().time());
    };
    return {join(arrDf, arrTime), join(depDf, depTime)};
}

void RoomFields::showTime(const StayTime &time)
{
    days->show(fieldsOf(time));
    depDf->setSelectableRange({time.arr.date(), {}});
    depDf->setStartDate(std::max(time.arr.date(), DateUtils::serverTime().date()));
}

void RoomFields::showClass()
{
    length = {};
    setCaption(daysCaption, byHour() ? "hour_colon" : "inlive_days_colon");
    const auto days = pricing.part().days();
    {
        const QSignalBlocker quiet(livedayNum); // it still has the nights of before
        livedayNum->setMaximum(isLong() ? anyNights : std::max(mostNights, days.nights()));
    }
    showTime(days);
    lock();
}

void RoomFields::setPageValues()
{
    const auto &base = stay->masterBase;
    const bool isLong = RateKind::ofCategory(base.ratecodeCategory).flag == '7';
    rbgRsvClass->setSelectedIndex(stay->isDayuse() ? DayUse : isLong ? Long : Overnight);
    showClass(); // the lists of rooms are for its days
    if (roomChgReason->textInput->hasFocus())
        rmnoInput->setFocus(Qt::PopupFocusReason); // it goes, and would hand the focus on to the next step
    room->show(base);
    change->show(base);
    change->set("upReason", base.upReason);
    oldRoom = {base.rmtype, base.rmno};
    needRmtypeUpgrade.reset();
    showReason();
}

void RoomFields::opened()
{
    const bool onlyLong = isOn("walkin", "room_long");
    for (const int index : {Overnight, DayUse})
        rbgRsvClass->button(index)->setVisible(!onlyLong);
    if (onlyLong && !isLong()) {
        rbgRsvClass->setSelectedIndex(Long);
        showClass();
    }
    lock();
}

QWidget *RoomFields::first() const { return byHour() ? dayuseHours : livedayNum; }

void RoomFields::lock()
{
    const StayLocks locks(*stay);
    const bool onOnePage = pricing.guestType();
    rbgRsvClass->setEnabled(stay->isNew() || (onOnePage && !locks.rate && !locks.departure));
    // Rooms by the hour may be taken when they open.
    const bool arrives = !locks.arrival || (byHour() && (stay->isNew() || (onOnePage && !locks.all)));
    days->lock("arrival", !arrives);
    days->lock("departure", locks.departure);
    days->lock("today", isToday());
    days->lock("leaveTime", byHour() ? locks.departure : locks.leaveTime);
    room->lock("all", locks.all || locks.shared);
    change->lock("all", locks.all || locks.shared);
}

void RoomFields::getPageValues()
{
    auto &base = stay->masterBase;
    if (stay->isNew())
        base.rsvClass = byHour() ? "D" : "F";
    // Minutes are shown, seconds stay as they were.
    const auto isOther = [](const QDateTime &stored, const QDateTime &shown) {
        return stored.toSecsSinceEpoch() / 60 != shown.toSecsSinceEpoch() / 60;
    };
    const auto days = time();
    if (isOther(base.arr, days.arr)) {
        // A slip in the hour leaves the room held as it was.
        const auto &known = stay.loaded().masterBase;
        std::tie(base.arr, base.cutoffDate) = std::tie(known.arr, known.cutoffDate);
        arriveAt(base, days.arr);
    }
    if (isOther(base.dep, days.dep))
        base.dep = days.dep;
    stay->liveDayNum = days.nights();
    if (byHour())
        stay->liveHour = dayuseHours->value();
    room->take(base);
    change->take(base);
    if (const auto described = rmtypeInput->translate(); !described.isEmpty() || base.rmtype.isEmpty())
        stay->rmtypeDes = described;
    stay->valueMap["masterUpGrade"] = change->text("upReason");
}

void RoomFields::chooseClass()
{
    getPageValues();
    pricing.chooseClass(classCodes[rbgRsvClass->selectedIndex()]);
    showClass();
    for (auto *field : {rmtypeInput, rmnoInput})
        field->forgetSuggestDatas();
    chosen();
}

void RoomFields::lengthChanged()
{
    auto days = time();
    if (byHour()) {
        days.setHours(dayuseHours->value());
    } else {
        length = {.nights = livedayNum->value()};
        days.setNights(length.nights, stay.loaded().masterBase.dep.time());
    }
    showTime(days);
    chosen();
}

void RoomFields::arrivalChanged()
{
    auto days = time();
    if (!days.arr.isValid())
        return;
    if (const auto slip = arrivalSlip(days.arr.date()); !slip.isEmpty())
        return void(refuseField(arrDf, slip));
    length.setArrival(days, days.arr, DateUtils::serverTime(), stay.loaded().masterBase.dep.time());
    if (byHour())
        days.setHours(pricing.part().days().exactHours());
    showTime(days);
    chosen();
}

void RoomFields::departureChanged()
{
    auto days = time();
    if (!days.dep.isValid())
        return;
    const auto before = pricing.part().days();
    if (days.dep.date() != before.dep.date())
        length = {};
    if (before.nights() == 0 && days.nights() > 0)
        days.leaveAt(stay.loaded().masterBase.dep.time());
    if (isToday())
        days.leaveNextAt(days.dep.time());
    else if (days.dep.date() != before.dep.date())
        days.keepOrder();
    if (!checkFields(checks(days)))
        return;
    showTime(days);
    chosen();
}

void RoomFields::rmtypeChanged()
{
    const auto before = oldRoom;
    const auto rmtype = rmtypeInput->text();
    if (rmtype == before.rmtype)
        return;
    // Who types fast has chosen a room of it already, or is typing its number.
    const bool hasRoom = value(rmnoInput->selectedItem(), "rmtype").toString() == rmtype;
    const bool isTyped = rmnoInput->text() != before.rmno;
    setRoom({rmtype, hasRoom || isTyped ? rmnoInput->text() : QString()});
    if (!hasRoom)
        rmnoInput->forgetSuggestDatas();
    if (stay->isNew())
        chosen();
    else if (stay->masterBase.sta == StaySta::RESERVED)
        askUpgrade(before);
    else if (!needRmtypeUpgrade)
        needRmtypeUpgrade = before;
}

void RoomFields::rmnoChanged()
{
    const auto before = oldRoom;
    const auto type = value(rmnoInput->selectedItem(), "rmtype").toString();
    const bool otherType = !type.isEmpty() && type != before.rmtype;
    setRoom({otherType ? type : before.rmtype, rmnoInput->text()});
    if (otherType || needRmtypeUpgrade)
        askUpgrade(std::exchange(needRmtypeUpgrade, {}).value_or(before));
    getPageValues(); // others on the page ask for this room
    Q_EMIT stay.roomChosen();
}

void RoomFields::setRoom(const StayRoom &chosen)
{
    oldRoom = chosen;
    room->set("rmtype", chosen.rmtype);
    room->set("rmno", chosen.rmno);
    showReason();
}

void RoomFields::setUpgrade(const QString &paidRmtype)
{
    stay->masterBase.upRmtype = paidRmtype;
    change->set("upRmtype", paidRmtype);
    change->refresh();
}

void RoomFields::askUpgrade(const StayRoom &before)
{
    if (!upRmtypeInput->text().isEmpty() || oldRoom.rmtype == before.rmtype)
        return;
    if (stay->isNew() || (!isOn("walkin", "rmno_upgrade_f") && !stay->isOnlineCredit()))
        return chosen();
    const auto wanted = oldRoom;
    setRoom(before);
    auto *question = new RmnoChangeUpgradeView(before, wanted, pricing);
    question->open(nullptr, {this, [=, this](bool isFree) {
                                 setRoom(wanted);
                                 setUpgrade(isFree ? before.rmtype : QString());
                                 chosen();
                                 (wanted.rmno.isEmpty() ? rmnoInput : roomChgReason)->setFocus(Qt::TabFocusReason);
                             }});
}

void RoomFields::cancelUpgrade()
{
    TheAlert::ask(Language::text("master_upgrade_cancel"), {this, [this] {
                                                                const auto paid = upRmtypeInput->text();
                                                                setUpgrade({});
                                                                setRoom({paid, {}});
                                                            }});
}

void RoomFields::showReason()
{
    change->refresh();
    stay->valueMap["rmnoChanged"] = !roomChgReason->isHidden();
}

void RoomFields::chosen()
{
    getPageValues();
    pricing.chosen();
    Q_EMIT stay.changed();
    // Another number of nights may reach into those of the next guest.
    const auto &base = stay->masterBase;
    if (stay->isNew() && !base.rmno.isEmpty() && checkedDays != pricing.part().days())
        explainRoom(base.rmno, true);
    checkedDays = pricing.part().days();
}

void RoomFields::explainRoom(const QString &rmno, bool isChosen, bool isTold)
{
    const Unheard quiet;
    FRoomFacadeService::findRoomToopTipByRoomNo(
        rmno, {}, {this, roomAsked([=, this](const RoomToopTip &found) {
                       auto fault = roomFault(rmno, found, time(), stay.loaded());
                       if (isChosen && (fault.isEmpty() || rmnoInput->text() != rmno))
                           return;
                       if (isChosen) {
                           setRoom({rmtypeInput->text(), {}});
                           rmnoInput->forgetSuggestDatas();
                       }
                       getPageValues(); // it may have been taken while it was typed
                       Q_EMIT stay.changed();
                       if (isTold) {
                           if (auto *steps = StepContainer::of(rmnoInput))
                               steps->showStepOf(rmnoInput);
                           return rmnoInput->setFocus(Qt::TabFocusReason);
                       }
                       if (fault.isEmpty() && found.roomType == rmtypeInput->text()) {
                           // Free again since the list came.
                           rmnoInput->forgetSuggestDatas();
                           setRoom({found.roomType, rmno});
                           return chosen();
                       }
                       if (fault.isEmpty())
                           fault = LanguageUtil::getMessage(Language::text("room_of_type"), rmno, found.roomType);
                       remark(rmnoInput, fault);
                   })});
}

QList<FieldCheck> RoomFields::checks(const StayTime &days) const
{
    const auto &before = stay.loaded().masterBase.dep;
    const int least = StayDesk::leastNights(stay.loaded());
    const auto atNight = least ? nightSlip(days.arr, stay.loaded()) : QString(), early = arrivalSlip(days.arr.date()),
               late = departureSlip(days, livedayNum->maximum()),
               past = stay.shared()->isNew() ? QString() : pastSlip(days.dep, before);
    return {{arrDf, days.arr.isValid(), "choise_inlive_time"},
            {depDf, days.dep.isValid(), "choise_outhotel_time"},
            {arrDf, early.isEmpty(), early},
            {arrTime, atNight.isEmpty(), atNight},
            {depDf, days.nights() >= least, "outhotel_no_lg_inlivetime"},
            {depTime, days.dep >= days.arr, "outhotel_no_lg_inlivetime"},
            {depDf, past.isEmpty(), past},
            {depDf, late.isEmpty() || days.dep.date() == before.date(), late}};
}

bool RoomFields::isRight() const
{
    const auto all = checks(time());
    return std::ranges::all_of(all, &FieldCheck::valid) && std::ranges::all_of(forms(), &FieldTable::isRight);
}

// The calendar shows the day that the typed nights lead to, and Tab passes it.
bool RoomFields::eventFilter(QObject *object, QEvent *event)
{
    const bool comes = event->type() == QEvent::FocusIn;
    if (!isLocked(livedayNum) && (comes || event->type() == QEvent::FocusOut)) {
        depDf->findChild<QLineEdit *>()->setFocusPolicy(comes ? Qt::ClickFocus : Qt::StrongFocus);
        if (comes && showsCalendar)
            depDf->openDropDown();
    }
    return QObject::eventFilter(object, event);
}
