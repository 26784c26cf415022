/*
 * Shows the chosen rate code in a form and lets the user add, change, delete or apply it. The mode
 * decides which fields are locked and, through the Looked snapshot, which actions are offered.
 * read, add and edit move between the modes, and fill copies a rate code into draft and the
 * fields. save takes the fields back into draft and sends it; a success returns the form to
 * Reading before it emits saved. While the user is editing, changes of the chosen rate code are
 * not loaded, so that typed input stays.
 */
#include "screens/rates/ratecode_form.h"

#include "app/action_views.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_service.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QScrollArea>

namespace {

// How far ahead a rate code may end.
int maxDays()
{
    // Text that is no number, an empty one included, gives 365 days. A 0 is a number and is kept,
    // which leaves no days ahead.
    bool isNumber = false;
    const int days = option("ratecode", "max_days").toInt(&isNumber);
    return isNumber ? days : 365;
}

// A code field whose text is no code; those that are required refuse an empty one, too.
auto known(const SuggestDataInput *field, const char *reason, bool isRequired = false)
{
    // The field is captured as a pointer and asked when the check runs, so its state at that time
    // counts, not the one at construction. An empty result means that there is no objection.
    return [=](const QVariant &text) {
        return (isRequired && text.toString().isEmpty()) || !field->isKnown() || !field->invalidCodes().isEmpty()
                   ? QString(reason)
                   : QString();
    };
}

QString who(const QString &user, const QDateTime &time) { return (user + u' ' + DateUtils::format(time)).trimmed(); }

// What the actions are judged by, put together anew from the form's state. isEdited covers adding
// as well as changing.
struct Looked
{
    std::optional<CodeRatecode> ratecode;
    bool isEdited, isGroups;

    bool isRead() const { return !isEdited; }
    // Conditions that look into the rate code need this first, since the optional is empty when
    // none is chosen. isRead alone does not promise one, which is why adding works without a
    // choice.
    bool canBeRead() const { return !isEdited && ratecode; }
};

} // namespace

RatecodeForm::RatecodeForm(ChosenRate &chosen)
    : chosen(chosen)
    , rateCodeMaxDay(maxDays())
    , createDate(new ElidedLabel)
    , updateDate(new ElidedLabel)
    , isX(new QLabel)
    , groupNote(new QLabel)
{
    auto *category = new CodeBaseInput(StaticConst::RATECODE_CATEGROY);
    auto *packages = new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f"));
    // The markets on offer depend on the category, which is read when the list is asked for.
    // Editing the category must therefore make this field forget its suggestions, or it would go
    // on offering those of the category before.
    auto *market = new SuggestDataInput(
        SuggestCodeDescript, [category] { return SuggestDatas(MivoUtil::filterMarketCode(category->text())); });
    auto *src = new CodeBaseInput(StaticConst::SRC);
    auto *dateBegin = new DateField, *dateEnd = new DateField;
    auto *isHalt = new CheckBoxX("stop_use");
    // Names of locks that edit switches. "read" holds in Reading, and "fixed" in Reading and
    // Changing, so the code and the category can be typed only for a new rate code.
    const QList<QByteArray> always{"read"}, fixed{"read", "fixed"};
    fields = new FieldTable(
        this, {
                  {"code", "code", new QLineEdit, {.check = required("input_code"), .locks = fixed}},
                  {"category",
                   "rates_category",
                   category,
                   {.check = known(category, "input_type", true),
                    .locks = fixed,
                    .edited = [market] { market->forgetSuggestDatas(); }}},
                  {"packages",
                   "rates_packages",
                   packages,
                   {.check = known(packages, "rates_packages_unknown"), .locks = always, .wide = true}},
                  {"descript",
                   "descript",
                   new QLineEdit,
                   {.check = required("input_descript"), .locks = always, .wide = true}},
                  {"descriptEn",
                   "descript_en",
                   new QLineEdit,
                   {.check = required("input_descript"), .locks = always, .wide = true}},
                  {"market", "market", market, {.check = known(market, "market_code_input_illeg"), .locks = always}},
                  {"src", "rates_source", src, {.check = known(src, "sourse_code_input_illeg"), .locks = always}},
                  {"dateBegin",
                   "begin_date",
                   dateBegin,
                   {.locks = always,
                    .edited = [=] { dateEnd->selectableRange.rangeStart = dateBegin->selectedDate().date(); }}},
                  {"dateEnd", "end_date", dateEnd, {.locks = always}},
                  {"listOrder", "rates_order", orderField(), {.locks = always}},
                  {"isHalt", nullptr, isHalt, {.locks = {"read", "waits"}}},
                  {"isNego", nullptr, new CheckBoxX("rates_negotiated"), {.locks = always}},
                  {"isDayuse", nullptr, new CheckBoxX("hourroom"), {.locks = always}},
                  {"", "rates_created", createDate},
                  {"", "rates_modified", updateDate},
              });
    setText(isX, "ar_weishenhe");
    setLook(isX, "warning");
    setLook(groupNote, "muted");

    actions = new Actions<Looked>(
        this,
        {
            {.caption = "add_label",
             .icon = "add",
             .shows = &Looked::isRead,
             .right = "ratecode!add",
             .call = [this](const Looked &, const Done &) { add(false); }},
            {.caption = "modify_label",
             .icon = "edit",
             .shows = &Looked::isRead,
             .works = [](const Looked &now) { return now.ratecode && now.ratecode->parentCode.isEmpty(); },
             .right = "ratecode!edit",
             .call = [this](const Looked &, const Done &) { edit(Changing); }},
            {.caption = "delete_label",
             .icon = "delete",
             .shows = &Looked::isRead,
             .works = &Looked::canBeRead,
             .right = "ratecode!delete",
             .refusal = [](const Looked &now) { return now.ratecode->isGroup == u'F' ? "" : "rates_group_owns"; },
             .question = "yes_delete_this_house_price_code",
             .call =
                 [](const Looked &now, const Done &done) {
                     // The reply is bound to the login and not to this form, so the rest of the
                     // deletion does not depend on the form. It takes a copy of the rate code
                     // because now is only a reference.
                     RatecodeFacadeService::deleteCodeRatecode(
                         *now.ratecode,
                         {UserManager::whileLoggedIn(),
                          [ratecode = *now.ratecode, done] {
                              // A day-use rate code also has definitions by room type, which are
                              // deleted once the rate code itself is gone. done follows at once
                              // and does not wait for that second deletion.
                              if (ratecode.isDayuse == u'T')
                                  FRoomFacadeService::deleteRoomDayUseDefineByRmtypeAndRateCode({}, ratecode.code, "");
                              done();
                          }},
                         tellFault(UserManager::whileLoggedIn()));
                 },
             .success = "delete_successs"},
            {.caption = "rates_apply",
             .icon = "building",
             .shows =
                 [](const Looked &now) { return now.canBeRead() && now.isGroups && now.ratecode->isGroup != u'T'; },
             .right = "ratecode!controller!apply",
             .question = "rates_apply_question",
             .call =
                 [](const Looked &now, const Done &done) {
                     RatecodeFacadeService::updateControllerCodeRateCode(*now.ratecode, 1, done);
                 }},
            {.caption = "cancelLabel",
             .shows = [](const Looked &now) { return now.isEdited; },
             .call = [this](const Looked &, const Done &) { cancel(); }},
            {.caption = "save",
             .icon = "save",
             .keys = 'S',
             .shows = [](const Looked &now) { return now.isEdited; },
             .call = [this](const Looked &, const Done &) { save(); }},
        },
        [this] {
            // this-> is needed because the constructor's parameter has the same name and is not
            // captured.
            return Looked{this->chosen.ratecode(), mode != Reading, isGroups};
        });
    connect(actions, &ActionList::done, this, &RateView::saved);
    // A change that arrives during adding or changing is ignored here; cancel reads the chosen
    // rate code afresh.
    connect(&chosen, &ChosenRate::changed, this, [this] {
        if (openFlag() && mode == Reading)
            read();
    });
    connect(fields, &FieldTable::edited, this, [this] { isTyped = true; });
    auto *form = new QWidget;
    fields->form(2).attachTo(form);
    Column{noMargin, {scrolling(form), 1}, Row{noMargin, isX, groupNote, stretch}, new ActionBar(actions)}.attachTo(
        this);
    // Must come last, since it uses the fields, the note and the actions made above.
    edit(Reading);
}

void RatecodeForm::read()
{
    // Cleared here for every way back to reading, which is why cancel has to look at it
    // beforehand.
    isNewAdd = false;
    edit(Reading);
    fill(chosen.ratecode().value_or(CodeRatecode()));
    askGroup();
}

void RatecodeForm::add(bool leavesAfter)
{
    CodeRatecode ratecode;
    ratecode.roundTail = "NORMAL";
    ratecode.roundSize = "0.00";
    ratecode.listOrder = 0;
    ratecode.dateBegin = DateUtils::cutDateTime(DateUtils::serverTime());
    // With 365 days, a rate code that begins on 1 March 2025 is proposed to end on 1 March 2026.
    ratecode.dateEnd = DateUtils::addDays(ratecode.dateBegin, rateCodeMaxDay);
    // Remembers whether cancelling should also emit left. The form's own add button passes false
    // and so stays here.
    isNewAdd = leavesAfter;
    fill(ratecode);
    edit(Adding);
}

void RatecodeForm::edit(Mode newMode)
{
    // The mode is set before the refresh, because the actions read it through Looked. The focus
    // goes to the code for a new rate code and otherwise to the description, as the code is locked
    // then.
    mode = newMode;
    fields->lock("read", mode == Reading);
    fields->lock("fixed", mode != Adding);
    groupNote->setVisible(mode != Adding);
    actions->refresh();
    if (mode != Reading)
        fields->control(mode == Adding ? "code" : "descript")->setFocus(Qt::OtherFocusReason);
}

void RatecodeForm::fill(const CodeRatecode &ratecode)
{
    // The whole record is kept, not just what the form shows, so that save sends the remaining
    // members back with it.
    draft = ratecode;
    isTyped = false;
    fields->acceptFields();
    fields->show(draft);
    // A rate code with X here is waiting: its stop box stays locked in every mode, and the warning
    // is shown.
    fields->lock("waits", draft.isHalt == u'X');
    isX->setVisible(draft.isHalt == u'X');
    createDate->setText(who(draft.createUser, draft.createDatetime));
    updateDate->setText(who(draft.modifyUser, draft.modifyDatetime));
    // The latest end is counted from today and not from the begin date. With 365 days, on 10
    // January 2025 it is 10 January 2026, whatever the begin date is.
    static_cast<DateField *>(fields->control("dateEnd"))->selectableRange = {
        draft.dateBegin.date(), QDate::currentDate().addDays(rateCodeMaxDay)};
}

// Whether the group has this rate code, too, and who manages it.
void RatecodeForm::askGroup()
{
    // Reset before asking, so that neither the note nor the apply action of the rate code before
    // remains while the answer is under way.
    isGroups = false;
    groupNote->clear();
    actions->refresh();
    // With nothing chosen no new question replaces the last one, so its pending answer has to be
    // forgotten explicitly.
    if (!chosen.ratecode())
        return latestGroup.forget();
    const LookUp background(this);
    RatecodeFacadeService::findCodeRatecode(chosen.ratecode()->code, {UserManager::getHotelGroupId(), 0},
                                            {this, latestGroup([this](const std::optional<CodeRatecode> &found) {
                                                 // Both no record and a blank new one mean that the
                                                 // group does not have this rate code.
                                                 isGroups = found && !found->isNew();
                                                 if (isGroups)
                                                     setText(groupNote, draft.isGroup == u'T' ? "rates_group_manages"
                                                                                              : "rates_hotel_manages");
                                                 // The apply action depends on isGroups and can
                                                 // appear only now.
                                                 actions->refresh();
                                             })});
}

void RatecodeForm::cancel()
{
    // Copied first, because read sets isNewAdd to false.
    const bool leaves = isNewAdd;
    read();
    if (leaves)
        Q_EMIT left();
}

void RatecodeForm::save()
{
    if (!fields->check())
        return;
    fields->take(draft);
    // Typing "bar1" saves the code as "BAR1".
    draft.code = draft.code.toUpper();
    // The draft already holds the typed values at this point. A refusal leaves the mode as it is,
    // so the user can correct the dates, and the next save takes the fields again.
    if (DateUtils::less(draft.dateEnd, draft.dateBegin)) {
        TheAlert::show(Language::text("eff_ju_invalid"));
        return;
    }
    RatecodeFacadeService::saveOrUpdateCodeRatecode(draft,
                                                    {this,
                                                     [this] {
                                                         // Must precede saved: if that signal leads to a
                                                         // change of the chosen rate code, the handler in the
                                                         // constructor reads it only in Reading. After a
                                                         // fault this does not run, so the form stays open
                                                         // for editing with what was typed.
                                                         mode = Reading;
                                                         isTyped = false;
                                                         Q_EMIT saved();
                                                     }},
                                                    tellFault(this));
}
