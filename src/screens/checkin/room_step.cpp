#include "screens/checkin/room_step.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/room/room_check.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/system/constants.h"
#include "local/code_lists.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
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
    , upgradeRow(new QWidget)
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
    Row{noMargin, {upRmtypeInput, 1}, cancelUpgradeButton}.attachTo(upgradeRow);

    Column{rbgRsvClass,
           WideForm{"inlive_days_colon",
                    livedayNum,
                    br,
                    "hour_colon",
                    dayuseHours,
                    br,
                    "arriving_colon",
                    Row{noMargin, {arrDf, 3}, {arrTime, 2}},
                    br,
                    "leaving_colon",
                    Row{noMargin, {depDf, 3}, {depTime, 2}},
                    br,
                    "room_type_colon",
                    rmtypeInput,
                    "room_no_colon",
                    rmnoInput,
                    br,
                    "house_uptype_colon",
                    upgradeRow,
                    "change_house_reason_colon",
                    roomChgReason},
           stretch}
        .attachTo(this);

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
    connect(rmtypeInput, &DropField::changed, this, &MasterStepContainer1::rmtypeChanged);
    connect(rmnoInput, &DropField::changed, this, &MasterStepContainer1::rmnoChanged);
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
    const bool hours = byHour();
    dayuseHours->setVisible(hours);
    livedayNum->setVisible(!hours);
    lock();
}

void MasterStepContainer1::setPageValues()
{
    const auto &base = stay->masterBase;
    const bool isLong = RateKind::ofCategory(base.ratecodeCategory).flag == '7';
    rbgRsvClass->setSelectedIndex(stay->isDayuse() ? DayUse : isLong ? Long : Overnight);
    showTime({base.arr, base.dep});
    showClass();
    rmtypeInput->setText(base.rmtype);
    rmnoInput->setText(base.rmno);
    upRmtypeInput->setText(base.upRmtype);
    upgradeRow->setVisible(!base.upRmtype.isEmpty());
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
    arrDf->setEnabled(arrives);
    arrTime->setEnabled(arrives);
    depDf->setEnabled(!locks.departure);
    depTime->setEnabled(!locks.leaveTime);
    livedayNum->setEnabled(!locks.departure);
    dayuseHours->setEnabled(!locks.departure);
    rmtypeInput->setEditable(!locks.all);
    rmnoInput->setEditable(!locks.all);
    upRmtypeInput->setEditable(!locks.all);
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
    base.rmtype = rmtypeInput->text();
    base.rmno = rmnoInput->text();
    base.upRmtype = upRmtypeInput->text();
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
    for (const auto &check : dayChecks(days))
        if (!checkFields({check}))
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
    rmtypeInput->setText(room.rmtype);
    rmnoInput->setText(room.rmno);
    showReason();
}

void MasterStepContainer1::askUpgrade(const StayRoom &before)
{
    if (!upRmtypeInput->text().isEmpty() || oldRoom.rmtype == before.rmtype)
        return;
    if (stay->isNew() || (option("walkin", "rmno_upgrade_f") != u"T" && !stay->isOnlineCredit()))
        return chosen();
    auto *question = new RmnoChangeUpgradeView(before, stay->masterBase.realRate.toString(), oldRoom);
    question->open(nullptr, {this, [this](const QString &paidRmtype) {
                                 upRmtypeInput->setText(paidRmtype);
                                 upgradeRow->setVisible(!paidRmtype.isEmpty());
                                 chosen();
                             }});
}

void MasterStepContainer1::cancelUpgrade()
{
    TheAlert::ask(Language::text("master_upgrade_cancel"), {this, [this] {
                                                                const auto paid = upRmtypeInput->text();
                                                                upRmtypeInput->setText({});
                                                                upgradeRow->hide();
                                                                setRoom({paid, {}});
                                                            }});
}

void MasterStepContainer1::showReason()
{
    const bool moved = !stay->isNew() && rmnoInput->text() != stay.loaded().masterBase.rmno;
    roomChgReason->setVisible(moved);
    stay->valueMap["rmnoChanged"] = moved;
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

QList<FieldCheck> MasterStepContainer1::dayChecks(const StayTime &days) const
{
    const auto early = arrivalSlip(days.arr.date()), late = departureSlip(days);
    return {{arrDf, early.isEmpty(), early},
            {depDf, days.dep.date() >= days.arr.date(), "outhotel_no_lg_inlivetime"},
            {depTime, days.dep >= days.arr, "outhotel_no_lg_inlivetime"},
            {depDf, late.isEmpty() || days.dep.date() == stay.loaded().masterBase.dep.date(), late}};
}

QList<FieldCheck> MasterStepContainer1::checks() const
{
    const auto days = time();
    const auto least = option("walkin", "room_long_min_days").toInt();
    const bool moved = !roomChgReason->isHidden();
    const bool needsRoom = byHour() || stay->masterBase.sta != StaySta::RESERVED;
    const bool open = !byHour() || !stay->isNew() || isOpenAt(pricing.openTime(), days.arr.time());
    return QList<FieldCheck>{{livedayNum, !isLong() || livedayNum->value() >= least,
                              Language::text("room_long_min_days_error") + QString::number(least)},
                             {arrDf, days.arr.isValid(), "choise_inlive_time"},
                             {depDf, days.dep.isValid(), "choise_outhotel_time"}} +
           dayChecks(days) +
           QList<FieldCheck>{{dayuseHours, !byHour() || days.dep > days.arr, "time_input_error"},
                             {rmtypeInput, !rmtypeInput->text().isEmpty(), "house_type_not_null"},
                             {rmnoInput, !needsRoom || !rmnoInput->text().isEmpty(), "house_no_not_null"},
                             {roomChgReason, !moved || (!roomChgReason->text().isEmpty() && roomChgReason->isKnown()),
                              "change_house_reason_not_null"},
                             {arrTime, open, "inlive_time_noin_opened_hourroom"}};
}

bool MasterStepContainer1::validate()
{
    const auto all = checks();
    return std::all_of(all.begin(), all.end(), [](const FieldCheck &check) { return checkFields({check}); });
}

// The calendar shows the day that the typed nights lead to, and Tab passes it.
bool MasterStepContainer1::eventFilter(QObject *object, QEvent *event)
{
    const bool comes = event->type() == QEvent::FocusIn;
    if (object == livedayNum && (comes || event->type() == QEvent::FocusOut)) {
        depDf->findChild<QLineEdit *>()->setFocusPolicy(comes ? Qt::ClickFocus : Qt::StrongFocus);
        if (comes)
            depDf->openDropDown();
    }
    return StayStep::eventFilter(object, event);
}

// Once the room is chosen, Enter after the nights goes on to the guest.
void MasterStepContainer1::keyPressEvent(QKeyEvent *event)
{
    const auto all = checks();
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && livedayNum->hasFocus() &&
        std::all_of(all.begin(), all.end(), [](const FieldCheck &check) { return check.valid; })) {
        StepManager::setEnabled(StaticConst::MASTER_STEP2, true);
        StepManager::setSelected(StaticConst::MASTER_STEP2);
        return;
    }
    StayStep::keyPressEvent(event);
}
