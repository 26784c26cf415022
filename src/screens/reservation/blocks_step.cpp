#include "screens/reservation/blocks_step.h"

#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/options.h"
#include "screens/profiles/company_input.h"
#include "screens/reservation/block_fields.h"
#include "screens/stay/fields/rate_fields.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/input/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

namespace {

constexpr const char *classCodes[] = {"F", "G", "L"};

} // namespace

ResrvStep1::ResrvStep1(ShownStay &stay, Pricing &pricing, RateFields *fields)
    : StayStep(stay)
    , pricing(pricing)
    , fields(fields)
    , btnbar(new ButtonBar({}, 60))
    , rbgRsvClass(new ButtonBar({"trav_guest", "group", "long_package"}))
    , addResrvBtn(new QPushButton(icon("add"), {}))
    , delResrvBtn(new QPushButton(icon("delete"), {}))
    , room(new BlockFields(this, stay, pricing))
{
    setText(addResrvBtn, "resrv_add_block");
    setTip(delResrvBtn, "delete_label");
    bindShortcut(addResrvBtn, Qt::ALT | Qt::Key_A);
    bindShortcut(delResrvBtn, Qt::ALT | Qt::Key_Delete);
    for (auto *button : {addResrvBtn, delResrvBtn})
        button->setFocusPolicy(Qt::ClickFocus);

    auto form = room->blockFields->form(2);
    fields->rateFields->addTo(form.operator->(), 2);
    form->measures.maxHeaderWidth = 140;
    Column{Row{btnbar, addResrvBtn, delResrvBtn, stretch, rbgRsvClass}, form, stretch}.attachTo(this);

    // Another block is only shown if the current one has no errors.
    connect(btnbar, &ButtonBar::changed, this, [this](int index) {
        btnbar->setSelectedIndex(this->pricing.blockIndex());
        FieldTable::submit(this, {openContext(), [this, index] { showBlock(index); }});
    });
    connect(addResrvBtn, &QPushButton::clicked, this, [this] {
        FieldTable::submit(this, {openContext(), [this] { addBlock(); }});
    });
    connect(delResrvBtn, &QPushButton::clicked, this, &ResrvStep1::deleteBlock);
    // Updates the fields, because the guest step may have changed the arrival time.
    connect(&stay, &ShownStay::changed, this, [this] {
        if (!openFlag() && this->pricing.blockIndex() < this->stay->rsvSrcList.size())
            room->blockFields->showExternalChanges(block());
    });
    connect(rbgRsvClass, &ButtonBar::changed, this, [this](int index) {
        getPageValues();
        const auto before = this->pricing.pricedFields().stayTime();
        this->pricing.chooseClass(classCodes[index]);
        // The class determines the nights, so they count as chosen.
        if (const auto days = this->pricing.pricedFields().stayTime(); days != before)
            block().length = {.nights = days.nights()};
        showValues();
        room->applySelection();
    });
    connect(rbgRsvClass, &ButtonBar::pressed, this, [this] { room->setFocus(); });
}

RsvSrc &ResrvStep1::block() { return stay->rsvSrcList[pricing.blockIndex()]; }

void ResrvStep1::setPageValues()
{
    const bool isLong = pricing.rateKind().flag == '7';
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
    btnbar->setSelectedIndex(pricing.blockIndex());
    room->setPageValues();
    lock();
}

void ResrvStep1::opened()
{
    stay->selectedStepName = stepName;
    const bool onlyLong = stay->isNew() && isOptionOn("walkin", "room_long");
    for (const int index : {0, 1})
        rbgRsvClass->button(index)->setVisible(!onlyLong);
    fields->opened();
    lock();
    // If no field is editable, this button keeps the focus in the step.
    if (!room->setFocus())
        btnbar->button(pricing.blockIndex())->setFocus(Qt::TabFocusReason);
}

// Focuses the arrival. If it can't be edited, no other field is focused, because a date that the user types next must
// not end up in a number of rooms or a time.
bool ResrvStep1::setInitialFocus()
{
    if (room->isArrivalEditable())
        room->setFocus();
    else
        btnbar->button(pricing.blockIndex())->setFocus(Qt::TabFocusReason);
    return true;
}

void ResrvStep1::lock()
{
    const StayFieldLocks locks(*stay);
    const bool arranged = pricing.isArranged();
    const bool market = stay->isTaobaoface();
    const bool fixed = stay->isNew() && stay->value.isValid(); // the rooms were selected on the room board
    room->lock();
    addResrvBtn->setEnabled(!locks.all && !market && !fixed);
    delResrvBtn->setEnabled(!locks.all && !market && !arranged && stay->rsvSrcList.size() > 1);
    rbgRsvClass->setEnabled(!locks.rate && !arranged);
}

void ResrvStep1::getPageValues()
{
    room->getPageValues();
    fields->getPageValues();
}

int ResrvStep1::shownPart() const { return pricing.blockIndex(); }

void ResrvStep1::showPart(int index)
{
    if (index != pricing.blockIndex() && index < stay->rsvSrcList.size())
        showBlock(index);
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
    if (stay->rsvSrcList.size() >= maxBlocks) {
        TheAlert::show(Language::text("beyong_most_limit"));
        return;
    }
    getPageValues();
    stay->rsvSrcList.append(copyAsNewBlock(block()));
    showBlock(int(stay->rsvSrcList.size()) - 1);
    updateTotalsFromBlocks(*stay);
    stay.notifyEdited();
    room->setFocus();
}

void ResrvStep1::deleteBlock()
{
    const int index = pricing.blockIndex();
    ::deleteBlock(stay, index, {openContext(), [this, index] {
                                    pricing.load(stay.loaded(), qMax(0, index - 1));
                                    updateTotalsFromBlocks(*stay);
                                    showValues();
                                    fields->setPageValues();
                                    stay.notifyEdited();
                                }});
}

bool ResrvStep1::validateBlocks()
{
    const std::pair<const char *, QWidget *> inputs[] = {{"ratecodeCategory", fields->input("ratecodeCategory")},
                                                         {"company", fields->partners.companyInput},
                                                         {"memberNo", fields->partners.vipnoInput},
                                                         {"ratecode", fields->input("ratecode")},
                                                         {"realRate", fields->prices.todayprice},
                                                         {"dscReason", fields->input("dscReason")}};
    for (int i = 0; i < stay->rsvSrcList.size(); ++i) {
        const auto fault = validateBlock(*stay, i, stay.loaded());
        // The guest step validates its own arrival time.
        if (!fault.field ||
            (!openFlag() && !qstrcmp(fault.field, "arrTime") && !hasOwnArrivalTime(stay->rsvSrcList[i], *stay)))
            continue;
        if (i != pricing.blockIndex())
            showBlock(i);
        if (auto *input = room->input(fault.field))
            return rejectField(input, fault.text);
        if (!qstrcmp(fault.field, "realRate") && !fields->prices.todayprice->editable())
            return rejectField(fields->input("ratecode"), "house_price_no_define");
        for (const auto &[field, input] : inputs)
            if (!qstrcmp(field, fault.field))
                return rejectField(input, fault.text);
    }
    return true;
}

bool ResrvStep1::isAwaitingReply() const { return pricing.isRatecodePending(); }

bool ResrvStep1::validate()
{
    return validateBlocks() && (pricing.isArranged() || validateForms({fields->rateFields}));
}

void ResrvStep1::confirm(const Callback<> &allowed)
{
    const int shown = pricing.blockIndex();
    room->confirm({this, [this, shown, allowed] { confirmBlocksFrom(0, shown, allowed); }});
}

void ResrvStep1::confirmBlocksFrom(int index, int shown, const Callback<> &allowed)
{
    if (index == shown)
        ++index;
    if (index < stay->rsvSrcList.size()) {
        // Each block is shown while it is validated, because errors appear in the fields.
        pricing.load(stay.loaded(), index);
        showValues();
        fields->setPageValues();
        return room->confirm({this, [=, this] { confirmBlocksFrom(index + 1, shown, allowed); }});
    }
    if (pricing.blockIndex() != shown) {
        pricing.load(stay.loaded(), shown);
        showValues();
        fields->setPageValues();
    }
    if (validateBlocks())
        allowed();
}
