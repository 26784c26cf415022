#include "screens/reservation/blocks_step.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_locks.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "screens/stay/company_input.h"
#include "screens/stay/rate_fields.h"
#include "screens/stay/rmno_change_upgrade_view.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/forms/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

namespace {

constexpr const char *classCodes[] = {"F", "G", "L"};

QString option(const char *catalog, const char *item) { return LocalDBUtil::getSysOptionByCatalogItem(catalog, item); }

int mostOf(const char *item, int usual)
{
    const int most = int(option("reserve", item).toDouble());
    return most < 1 ? usual : most;
}

} // namespace

ResrvStep1::ResrvStep1(ShownStay &stay, Pricing &pricing, RateFields *fields)
    : StayStep(stay)
    , pricing(pricing)
    , fields(fields)
    , btnbar(new ButtonBar({}, 60))
    , rbgRsvClass(new ButtonBar({"trav_guest", "group", "long_package"}))
    , addResrvBtn(new QPushButton(icon("add"), {}))
    , delResrvBtn(new QPushButton(icon("delete"), {}))
    , arrDF(new DateTimeField)
    , leaveDate(new DateTimeField)
    , livedayNum(new CusNumericStepper(0, 999))
    , rmnumNs(new CusNumericStepper(0, 999))
{
    const auto rmtypes = [this](const SuggestAnswer &answer) {
        RateQueryDto query;
        query.arr = block().rsvArrDate;
        query.dateDayCount = this->pricing.part().days().nights();
        FRoomFacadeService::rateQuery({}, {}, query, {this, [this, answer](const QVariantList &types) {
                                                          answer(types);
                                                          nameRmtype();
                                                      }});
    };
    rmtypeInput = new SuggestDataInput(SuggestSellable, rmtypes);
    upRmtypeInput = new SuggestDataInput(SuggestSellable, rmtypes);
    upRmtypeInput->setEditable(false);
    auto *cancelUpgrade = new QPushButton;
    setText(cancelUpgrade, "cancelLabel");
    setLook(cancelUpgrade, "link");
    setText(addResrvBtn, "resrv_add_block");
    setTip(delResrvBtn, "delete_label");
    shortcut(addResrvBtn, Qt::ALT | Qt::Key_A);
    for (auto *button : {addResrvBtn, delResrvBtn})
        button->setFocusPolicy(Qt::ClickFocus);

    const auto isUpgrade = [this] { return !block().upRmtype.isEmpty(); };
    rooms =
        new FieldTable(this, {{"rsvArrDate",
                               "arriving_colon",
                               arrDF,
                               {.locks = {"arrival", "arranged", "market"}, .edited = [this] { arrivalChanged(); }}},
                              {"", "inlive_days_colon", livedayNum, {.locks = {"departure", "arranged"}}},
                              {"rsvDepDate",
                               "leaving_colon",
                               leaveDate,
                               {.locks = {"departure", "arranged"}, .edited = [this] { departureChanged(); }}},
                              {"upRmtype", "house_uptype_colon", upRmtypeInput, {.shows = isUpgrade}},
                              {"", "", cancelUpgrade, {.shows = isUpgrade, .beside = true}},
                              {"rmtype",
                               "room_type_colon",
                               rmtypeInput,
                               {.locks = {"all", "arranged", "board"}, .edited = [this] { rmtypeChanged(); }}},
                              {"", "resrv_rooms_colon", rmnumNs, {.locks = {"all", "market", "board"}}}});
    auto form = rooms->form(2);
    fields->rates->addTo(form.operator->(), 2);
    form->measures.maxHeaderWidth = 140;
    Column{Row{btnbar, addResrvBtn, delResrvBtn, stretch, rbgRsvClass}, form, stretch}.attachTo(this);

    connect(btnbar, &ButtonBar::changed, this, &ResrvStep1::showBlock);
    connect(addResrvBtn, &QPushButton::clicked, this, &ResrvStep1::addBlock);
    connect(delResrvBtn, &QPushButton::clicked, this, &ResrvStep1::deleteBlock);
    connect(rbgRsvClass, &ButtonBar::changed, this, [this](int index) {
        getPageValues();
        this->pricing.chooseClass(classCodes[index]);
        showValues();
        chosen();
        arrDF->ddf->setFocus(Qt::TabFocusReason);
    });
    connect(livedayNum, &QSpinBox::valueChanged, this, [this](int nights) {
        auto days = this->pricing.part().days();
        days.setNights(nights);
        showTime(days);
        chosen();
    });
    connect(rmnumNs, &QSpinBox::valueChanged, this, &ResrvStep1::chosen);
    connect(cancelUpgrade, &QPushButton::clicked, this, [this] {
        TheAlert::ask(Language::text("master_upgrade_cancel"), {this, [this] {
                                                                    block().rmtype = block().upRmtype;
                                                                    block().upRmtype = "";
                                                                    showValues();
                                                                    chosen();
                                                                }});
    });
    connect(&pricing, &Pricing::daysChanged, this, [this] { showTime(this->pricing.part().days()); });
}

void ResrvStep1::arrivalChanged()
{
    auto days = pricing.part().days();
    const auto arrival = arrDF->selectedDate();
    if (arrival < DateUtils::bizDate.value())
        return void(refuseField(arrDF->ddf, "inlive_datetime_not_g_now_datetime"));
    if (const auto slip = arrivalSlip(arrival.date()); !slip.isEmpty())
        return void(refuseField(arrDF->ddf, slip));
    if (arrival.date() != days.arr.date())
        days.setArrival(arrival, DateUtils::bizDate.value());
    days.arr = arrival;
    showTime(days);
    chosen();
}

void ResrvStep1::departureChanged()
{
    const StayTime days{arrDF->selectedDate(), leaveDate->selectedDate()};
    if (const auto slip = departureSlip(days); !slip.isEmpty())
        return void(refuseField(leaveDate->ddf, slip));
    showTime(days);
    if (days.dep.date() <= days.arr.date())
        refuseField(leaveDate->ddf, "outhotel_no_lg_inlivetime");
    chosen();
}

RsvSrc &ResrvStep1::block() { return stay->rsvSrcList[pricing.shownBlock()]; }

void ResrvStep1::setPageValues()
{
    const bool isLong = pricing.kind().flag == '7';
    rbgRsvClass->setSelectedIndex(stay->masterBase.rsvClass == StayClass::GROUP ? 1
                                  : stay->isDayuse()                            ? -1
                                  : isLong                                      ? 2
                                                                                : 0);
    showValues();
    fields->setPageValues();
}

void ResrvStep1::showValues()
{
    QStringList numbers;
    for (int i = 1; i <= stay->rsvSrcList.size(); ++i)
        numbers.append(QString::number(i));
    btnbar->setTexts(numbers);
    btnbar->setSelectedIndex(pricing.shownBlock());
    // What is stored stays, however much it is.
    const auto days = pricing.part().days();
    const int count = block().rmnum + arrangedRooms(*stay, block());
    const QSignalBlocker quiet(rmnumNs);
    rmnumNs->setMaximum(qMax(mostOf("allow_live_maxhouse_num", 999), count));
    rmnumNs->setMinimum(qMin(count, qMax(block().isNew() ? 1 : 0, arrangedRooms(*stay, block()))));
    rmnumNs->setValue(count);
    rooms->show(block());
    showTime(days);
    nameRmtype();
    lock();
}

// Types that are sold out aren't in their list.
void ResrvStep1::nameRmtype()
{
    if (rmtypeInput->translate().isEmpty() && rmtypeInput->text() == block().rmtype)
        rmtypeInput->textInput->setTranslate(MivoUtil::translateToLocalLanguage("room_type", block().rmtype));
}

void ResrvStep1::showTime(const StayTime &time)
{
    const QSignalBlocker quiet(livedayNum);
    rooms->set("rsvArrDate", time.arr);
    rooms->set("rsvDepDate", time.dep);
    leaveDate->ddf->selectableRange.rangeStart = time.arr.date();
    livedayNum->setMaximum(qMax(mostOf("allow_live_maxday", 90), time.nights()));
    livedayNum->setValue(time.nights());
}

void ResrvStep1::opened()
{
    stay->selectedStepName = stepName;
    const bool onlyLong = stay->isNew() && option("walkin", "room_long") == u"T";
    for (const int index : {0, 1})
        rbgRsvClass->button(index)->setVisible(!onlyLong);
    fields->opened();
    lock();
    // One that nobody may change keeps the focus, too, or it would leave the step.
    QWidget *first = !isLocked(arrDF)     ? arrDF->ddf
                     : !isLocked(rmnumNs) ? static_cast<QWidget *>(rmnumNs)
                                          : btnbar->button(pricing.shownBlock());
    first->setFocus(Qt::TabFocusReason);
}

void ResrvStep1::lock()
{
    const StayLocks locks(*stay);
    const bool arranged = pricing.isArranged();
    const bool market = stay->isTaobaoface();
    const bool fixed = stay->isNew() && stay->value.isValid(); // the rooms of the room board
    for (const auto &[reason, locked] : {std::pair("all", locks.all),
                                         {"arrival", locks.arrival},
                                         {"departure", locks.departure},
                                         {"arranged", arranged},
                                         {"market", market},
                                         {"board", fixed}})
        rooms->lock(reason, locked);
    leaveDate->tf->setEnabled(!locks.leaveTime);
    addResrvBtn->setEnabled(!locks.all && !market && !fixed);
    delResrvBtn->setEnabled(!locks.all && !market && !arranged && stay->rsvSrcList.size() > 1);
    rbgRsvClass->setEnabled(!locks.rate && !arranged);
}

// Only what the user changed is written, so that who looks at a block changes nothing.
void ResrvStep1::getPageValues()
{
    auto &own = block();
    rooms->take(own);
    for (const auto &[day, moment] : {std::pair(&own.arrDate, own.rsvArrDate), std::pair(&own.depDate, own.rsvDepDate)})
        if (day->date() != moment.date())
            *day = moment.date().startOfDay();
    own.rmnum = rmnumNs->value() - arrangedRooms(*stay, own);
    fields->getPageValues();
}

void ResrvStep1::chosen()
{
    getPageValues();
    sumBlocks(*stay);
    pricing.chosen();
    stay.edited();
}

void ResrvStep1::rmtypeChanged()
{
    const StayRoom before{block().rmtype, {}}, now{rmtypeInput->text(), {}};
    const bool asks = !block().isNew() && block().upRmtype.isEmpty() && !before.rmtype.isEmpty() &&
                      (option("walkin", "rmno_upgrade_f") == u"T" || stay->isOnlineCredit());
    if (!asks || before.rmtype == now.rmtype)
        return chosen();
    auto *question = new RmnoChangeUpgradeView(before, block().realRate.toString(), now);
    question->open(nullptr, {this, [this](const QString &paidRmtype) {
                                 block().upRmtype = paidRmtype;
                                 rooms->set("upRmtype", paidRmtype);
                                 rooms->refresh();
                                 chosen();
                             }});
}

void ResrvStep1::showBlock(int index)
{
    getPageValues();
    pricing.load(stay.loaded(), index);
    showValues();
    fields->setPageValues();
}

void ResrvStep1::addBlock()
{
    if (!addResrvBtn->isEnabled())
        return;
    if (stay->rsvSrcList.size() >= mostBlocks) {
        TheAlert::show(Language::text("beyong_most_limit"));
        return;
    }
    getPageValues();
    stay->rsvSrcList.append(nextBlock(block()));
    showBlock(int(stay->rsvSrcList.size()) - 1);
    sumBlocks(*stay);
    stay.edited();
    arrDF->ddf->setFocus(Qt::TabFocusReason);
}

void ResrvStep1::deleteBlock()
{
    const int index = pricing.shownBlock();
    const auto id = block().id;
    if (block().isNew())
        return forgetBlock(id, index);
    TheAlert::ask(Language::text("are_yes_delete_res"),
                  {whileOpen(), [this, id, index] {
                       const Reply<FMasterDto> deleted{
                           whileOpen(), [this, id, index](const FMasterDto &) { forgetBlock(id, index); }};
                       FMasterFacadeService::deleteRsvSrc({}, id, deleted);
                   }});
}

// What was typed for the others stays.
void ResrvStep1::forgetBlock(Num id, int index)
{
    const auto gone = [id](const RsvSrc &block) { return !block.isNew() && block.id == id; };
    if (id.orZero() > 0)
        stay.learn([gone](FMasterDto &reservation) { reservation.rsvSrcList.removeIf(gone); });
    else
        stay->rsvSrcList.removeAt(index);
    pricing.load(stay.loaded(), qMax(0, index - 1));
    sumBlocks(*stay);
    showValues();
    fields->setPageValues();
    stay.edited();
}

bool ResrvStep1::refuseFaults()
{
    const std::pair<const char *, QWidget *> inputs[] = {{"arrDate", arrDF->ddf},
                                                         {"depDate", leaveDate->ddf},
                                                         {"nights", livedayNum},
                                                         {"rmtype", rmtypeInput},
                                                         {"rmnum", rmnumNs},
                                                         {"ratecodeCategory", fields->input("ratecodeCategory")},
                                                         {"company", fields->companyInput},
                                                         {"memberNo", fields->vipnoInput},
                                                         {"ratecode", fields->input("ratecode")},
                                                         {"realRate", fields->todayprice},
                                                         {"dscReason", fields->input("dscReason")}};
    for (int i = 0; i < stay->rsvSrcList.size(); ++i) {
        const auto fault = faultOf(*stay, i);
        if (!fault.field)
            continue;
        if (i != pricing.shownBlock())
            showBlock(i);
        for (const auto &[field, input] : inputs)
            if (!qstrcmp(field, fault.field))
                return refuseField(input, fault.text);
    }
    return true;
}

bool ResrvStep1::validate() { return refuseFaults() && (pricing.isArranged() || fields->rates->check()); }

void ResrvStep1::confirm(const Reply<> &allowed)
{
    const int shown = pricing.shownBlock();
    pricing.confirm({this, [this, shown, allowed] { confirmFrom(0, shown, allowed); }});
}

void ResrvStep1::confirmFrom(int index, int shown, const Reply<> &allowed)
{
    if (index == shown)
        ++index;
    if (index < stay->rsvSrcList.size()) {
        // What is refused is shown, and the fields write into the block that they show.
        pricing.load(stay.loaded(), index);
        showValues();
        fields->setPageValues();
        pricing.confirm({this, [=, this] { confirmFrom(index + 1, shown, allowed); }});
        return;
    }
    if (pricing.shownBlock() != shown) {
        pricing.load(stay.loaded(), shown);
        showValues();
        fields->setPageValues();
    }
    if (refuseFaults())
        allowed();
}
