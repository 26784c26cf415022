#include "screens/checkin/room_step.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/room/room_check.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/system/constants.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>

namespace {

enum Class { Overnight, DayUse, Long };
constexpr const char *classCodes[] = {"F", "D", "L"};

QString option(const char *catalog, const char *item) { return LocalDBUtil::getSysOptionByCatalogItem(catalog, item); }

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
                                     {"rate", row.baseRate.orZero()}});
        }
    return types;
}

// The end of the day was only for leaving on the day of arrival.
void leaveAt(StayTime &days, const FMasterDto &usual)
{
    if (days.dep.time() == QTime(23, 59))
        days.dep.setTime(usual.masterBase.dep.time());
}

} // namespace

MasterStepContainer1::MasterStepContainer1(ShownStay &stay, Pricing &pricing)
    : StayStep(stay)
    , pricing(pricing)
    , rbgRsvClass(new ButtonBar({"dayroom", "hourroom", "long_package"}))
    , livedayNum(new CusNumericStepper(0, 999))
    , dayuseHours(new CusNumericStepper(1, 23))
    , arrDf(new CDateInput)
    , depDf(new CDateInput)
    , arrTime(new TimeField)
    , depTime(new TimeField)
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
    rmtypeInput = new SuggestDataInput(SuggestSellable, rmtypes);
    upRmtypeInput = new SuggestDataInput(SuggestSellable, rmtypes);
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
    connect(cancelUpgradeButton, &QPushButton::clicked, this, &MasterStepContainer1::cancelUpgrade);

    for (const auto &[field, share] : {std::pair<QWidget *, int>(arrDf, 3), {arrTime, 2}, {depDf, 3}, {depTime, 2}}) {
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
    const auto hasHours = [this] { return time().dep > time().arr; };
    const auto isOpen = [this] {
        return !byHour() || !this->stay->isNew() || isOpenAt(this->pricing.openTime(), time().arr.time());
    };
    const auto hasRoom = [this] {
        const bool waits = !byHour() && this->stay->masterBase.sta == StaySta::RESERVED;
        return waits || !rmnoInput->text().isEmpty();
    };
    const auto hasReason = [this] { return !roomChgReason->text().isEmpty() && roomChgReason->isKnown(); };
    fields = new FieldTable(
        this,
        {{"",
          "inlive_days_colon",
          livedayNum,
          {.check = isLongEnough, .locks = {"departure"}, .wide = true, .shows = isByNight}},
         {"",
          "hour_colon",
          dayuseHours,
          {.check = required("time_input_error", hasHours), .locks = {"departure"}, .wide = true, .shows = isByHour}},
         {"", "arriving_colon", arrDf, {.locks = {"arrival"}, .wide = true}},
         {"",
          "",
          arrTime,
          {.check = required("inlive_time_noin_opened_hourroom", isOpen), .locks = {"arrival"}, .beside = true}},
         {"", "leaving_colon", depDf, {.locks = {"departure"}, .wide = true}},
         {"", "", depTime, {.locks = {"leaveTime"}, .beside = true}},
         {"rmtype",
          "room_type_colon",
          rmtypeInput,
          {.check = required("house_type_not_null"), .locks = {"all"}, .edited = [this] { rmtypeChanged(); }}},
         {"rmno",
          "room_no_colon",
          rmnoInput,
          {.check = required("house_no_not_null", hasRoom), .locks = {"all"}, .edited = [this] { rmnoChanged(); }}},
         {"upRmtype", "house_uptype_colon", upRmtypeInput, {.locks = {"all"}, .shows = isUpgrade}},
         {"", "", cancelUpgradeButton, {.shows = isUpgrade, .beside = true}},
         {"",
          "change_house_reason_colon",
          roomChgReason,
          {.check = required("change_house_reason_not_null", hasReason), .shows = isMoved}}});
    Column{rbgRsvClass, fields->form(2), stretch}.attachTo(this);

    for (auto *field : {rmtypeInput, rmnoInput})
        field->holdsKeys = true;
    connect(rbgRsvClass, &ButtonBar::changed, this, &MasterStepContainer1::chooseClass);
    livedayNum->installEventFilter(this);
    connect(livedayNum, &QSpinBox::valueChanged, this, [this](int nights) {
        auto days = time();
        if (days.nights() == 0)
            leaveAt(days, this->stay.loaded());
        days.setNights(nights);
        showTime(days);
        chosen();
    });
    connect(dayuseHours, &QSpinBox::valueChanged, this, [this](int hours) {
        auto days = time();
        days.setHours(hours);
        showTime(days);
    });
    connect(arrDf, &CDateInput::changed, this, &MasterStepContainer1::arrivalChanged);
    connect(arrTime, &DropField::changed, this, &MasterStepContainer1::arrivalChanged);
    connect(depDf, &CDateInput::changed, this, &MasterStepContainer1::departureChanged);
    connect(depTime, &DropField::changed, this, &MasterStepContainer1::departureChanged);
    connect(rmnoInput, &SuggestDataInput::refused, this, [this](const QString &code) { explainRoom(code, false); });
    connect(&pricing, &Pricing::daysChanged, this, [this] { showTime(this->pricing.part().days()); });
    connect(&pricing, &Pricing::hoursRaised, this, [this](int least) {
        remark(dayuseHours, LanguageUtil::getMessage(Language::text("hours_at_least"), QString::number(least)));
    });
}

bool MasterStepContainer1::byHour() const { return rbgRsvClass->selectedIndex() == DayUse; }

bool MasterStepContainer1::isLong() const { return rbgRsvClass->selectedIndex() == Long; }

StayTime MasterStepContainer1::time() const
{
    const auto join = [](const CDateInput *day, const TimeField *clock) {
        return QDateTime(day->selectedDate().date(), clock->selectedDate().time());
    };
    return {join(arrDf, arrTime), join(depDf, depTime)};
}

void MasterStepContainer1::showTime(const StayTime &time)
{
    const QSignalBlocker nights(livedayNum), hours(dayuseHours);
    arrDf->setSelectedDate(time.arr);
    arrTime->setSelectedDate(time.arr);
    depDf->setSelectedDate(time.dep);
    depTime->setSelectedDate(time.dep);
    livedayNum->setValue(time.nights());
    dayuseHours->setValue(time.hours());
    depDf->setSelectableRange({time.arr.date(), {}});
    depDf->setStartDate(std::max(time.arr.date(), DateUtils::serverTime().date()));
}

void MasterStepContainer1::showClass()
{
    fields->refresh();
    lock();
}

void MasterStepContainer1::setPageValues()
{
    const auto &base = stay->masterBase;
    const bool isLong = RateKind::ofCategory(base.ratecodeCategory).flag == '7';
    rbgRsvClass->setSelectedIndex(stay->isDayuse() ? DayUse : isLong ? Long : Overnight);
    showTime({base.arr, base.dep});
    fields->show(base);
    lock();
    roomChgReason->setText(base.upReason);
    oldRoom = {base.rmtype, base.rmno};
    needRmtypeUpgrade.reset();
    showReason();
}

void MasterStepContainer1::opened()
{
    const bool onlyLong = option("walkin", "room_long") == u"T";
    for (const int index : {Overnight, DayUse})
        rbgRsvClass->button(index)->setVisible(!onlyLong);
    if (onlyLong && !isLong()) {
        rbgRsvClass->setSelectedIndex(Long);
        showClass();
    }
    // Only a new stay takes its class from here.
    rbgRsvClass->setEnabled(stay->isNew());
    stay->selectedStepName = stepName;
    lock();
    auto *first = byHour() ? dayuseHours : livedayNum;
    first->setFocus(Qt::TabFocusReason);
    first->selectAll();
}

void MasterStepContainer1::lock()
{
    const StayLocks locks(*stay);
    // Rooms by the hour may be taken when they open.
    const bool arrives = !locks.arrival || (byHour() && stay->isNew());
    fields->lock("arrival", !arrives);
    fields->lock("departure", locks.departure);
    fields->lock("leaveTime", locks.leaveTime);
    fields->lock("all", locks.all);
}

void MasterStepContainer1::getPageValues()
{
    auto &base = stay->masterBase;
    if (stay->isNew())
        base.rsvClass = byHour() ? "D" : "F";
    // Minutes are shown, seconds stay as they were.
    const auto keep = [](QDateTime &stored, const QDateTime &shown) {
        if (stored.toSecsSinceEpoch() / 60 != shown.toSecsSinceEpoch() / 60)
            stored = shown;
    };
    const auto days = time();
    keep(base.arr, days.arr);
    keep(base.dep, days.dep);
    stay->liveDayNum = days.nights();
    if (byHour())
        stay->liveHour = dayuseHours->value();
    fields->take(base);
    if (const auto described = rmtypeInput->translate(); !described.isEmpty() || base.rmtype.isEmpty())
        stay->rmtypeDes = described;
    const auto reason = roomChgReason->isHidden() ? QString() : roomChgReason->text();
    if (!reason.isEmpty())
        base.upReason = reason;
    stay->valueMap["masterUpGrade"] = reason;
}

void MasterStepContainer1::chooseClass()
{
    getPageValues();
    pricing.chooseClass(classCodes[rbgRsvClass->selectedIndex()]);
    showClass();
    for (auto *field : {rmtypeInput, rmnoInput})
        field->forgetSuggestDatas();
    chosen();
    (byHour() ? static_cast<QWidget *>(rmtypeInput) : livedayNum)->setFocus();
}

void MasterStepContainer1::arrivalChanged()
{
    auto days = time();
    if (!days.arr.isValid())
        return;
    if (const auto slip = arrivalSlip(days.arr.date()); !slip.isEmpty())
        return void(refuseField(arrDf, slip));
    days.setArrival(days.arr, DateUtils::serverTime());
    if (byHour())
        days.setHours(dayuseHours->value());
    showTime(days);
    chosen();
}

void MasterStepContainer1::departureChanged()
{
    auto days = time();
    if (!days.dep.isValid())
        return;
    if (livedayNum->value() == 0 && days.nights() > 0)
        leaveAt(days, stay.loaded());
    if (days.dep.date() != stay->masterBase.dep.date())
        days.keepOrder();
    if (!checkFields(checks(days)))
        return;
    showTime(days);
    chosen();
}

void MasterStepContainer1::rmtypeChanged()
{
    const auto before = oldRoom;
    const auto rmtype = rmtypeInput->text();
    if (rmtype == before.rmtype)
        return;
    // Who types fast has chosen a room of it already.
    const bool hasRoom = value(rmnoInput->selectedItem(), "rmtype").toString() == rmtype;
    setRoom({rmtype, hasRoom ? rmnoInput->text() : QString()});
    if (!hasRoom)
        rmnoInput->forgetSuggestDatas();
    if (stay->isNew())
        chosen();
    else if (stay->masterBase.sta == StaySta::RESERVED)
        askUpgrade(before);
    else if (!needRmtypeUpgrade)
        needRmtypeUpgrade = before;
}

void MasterStepContainer1::rmnoChanged()
{
    const auto before = oldRoom;
    const auto type = value(rmnoInput->selectedItem(), "rmtype").toString();
    const bool otherType = !type.isEmpty() && type != before.rmtype;
    setRoom({otherType ? type : before.rmtype, rmnoInput->text()});
    if (otherType || needRmtypeUpgrade)
        askUpgrade(std::exchange(needRmtypeUpgrade, {}).value_or(before));
    Q_EMIT stay.roomChosen();
}

void MasterStepContainer1::setRoom(const StayRoom &room)
{
    oldRoom = room;
    fields->set("rmtype", room.rmtype);
    fields->set("rmno", room.rmno);
    showReason();
}

void MasterStepContainer1::setUpgrade(const QString &paidRmtype)
{
    stay->masterBase.upRmtype = paidRmtype;
    fields->set("upRmtype", paidRmtype);
    fields->refresh();
}

void MasterStepContainer1::askUpgrade(const StayRoom &before)
{
    if (!upRmtypeInput->text().isEmpty() || oldRoom.rmtype == before.rmtype)
        return;
    if (stay->isNew() || (option("walkin", "rmno_upgrade_f") != u"T" && !stay->isOnlineCredit()))
        return chosen();
    auto *question = new RmnoChangeUpgradeView(before, stay->masterBase.realRate.toString(), oldRoom);
    question->open(nullptr, {this, [this](const QString &paidRmtype) {
                                 setUpgrade(paidRmtype);
                                 chosen();
                             }});
}

void MasterStepContainer1::cancelUpgrade()
{
    TheAlert::ask(Language::text("master_upgrade_cancel"), {this, [this] {
                                                                const auto paid = upRmtypeInput->text();
                                                                setUpgrade({});
                                                                setRoom({paid, {}});
                                                            }});
}

void MasterStepContainer1::showReason()
{
    fields->refresh();
    stay->valueMap["rmnoChanged"] = !roomChgReason->isHidden();
}

void MasterStepContainer1::chosen()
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

void MasterStepContainer1::explainRoom(const QString &rmno, bool isChosen)
{
    const Unheard quiet;
    FRoomFacadeService::findRoomToopTipByRoomNo(
        rmno, {}, {this, room([this, rmno, isChosen](const RoomToopTip &found) {
                       auto fault = roomFault(rmno, found, time(), stay->masterBase.id);
                       if (isChosen && (fault.isEmpty() || rmnoInput->text() != rmno))
                           return;
                       if (isChosen)
                           setRoom({rmtypeInput->text(), {}});
                       if (fault.isEmpty())
                           fault = LanguageUtil::getMessage(Language::text("room_of_type"), rmno, found.roomType);
                       remark(rmnoInput, fault);
                   })});
}

QList<FieldCheck> MasterStepContainer1::checks(const StayTime &days) const
{
    const auto early = arrivalSlip(days.arr.date()), late = departureSlip(days);
    return {{arrDf, days.arr.isValid(), "choise_inlive_time"},
            {depDf, days.dep.isValid(), "choise_outhotel_time"},
            {arrDf, early.isEmpty(), early},
            {depDf, days.dep.date() >= days.arr.date(), "outhotel_no_lg_inlivetime"},
            {depTime, days.dep >= days.arr, "outhotel_no_lg_inlivetime"},
            {depDf, late.isEmpty() || days.dep.date() == stay.loaded().masterBase.dep.date(), late}};
}

bool MasterStepContainer1::validate() { return checkFields(checks(time())) && fields->check(); }

// The calendar shows the day that the typed nights lead to, and Tab passes it.
bool MasterStepContainer1::eventFilter(QObject *object, QEvent *event)
{
    const bool comes = event->type() == QEvent::FocusIn;
    if (object == livedayNum && !isLocked(livedayNum) && (comes || event->type() == QEvent::FocusOut)) {
        depDf->findChild<QLineEdit *>()->setFocusPolicy(comes ? Qt::ClickFocus : Qt::StrongFocus);
        if (comes)
            depDf->openDropDown();
    }
    return StayStep::eventFilter(object, event);
}

// Once the room is chosen, Enter after the nights goes on to the guest.
void MasterStepContainer1::keyPressEvent(QKeyEvent *event)
{
    const auto days = checks(time());
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && livedayNum->hasFocus() &&
        fields->isRight() && std::all_of(days.begin(), days.end(), [](const FieldCheck &day) { return day.valid; })) {
        StepManager::setEnabled(StaticConst::MASTER_STEP2, true);
        StepManager::setSelected(StaticConst::MASTER_STEP2);
        return;
    }
    StayStep::keyPressEvent(event);
}
