#include "screens/prices/codes/ratecode_form.h"

#include "app/records/record_form.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "hotel/rate/market_codes.h"
#include "hotel/rate/rate_service.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QScrollArea>

namespace {

// How far ahead a rate code may end.
int maxDays()
{
    bool isNumber = false;
    const int days = option("ratecode", "max_days").toInt(&isNumber);
    return isNumber ? days : 365;
}

void store(CodeRatecode typed, const Stored<CodeRatecode>::Saved &saved)
{
    typed.code = typed.code.toUpper();
    RatecodeFacadeService::saveOrUpdateCodeRatecode(typed, {UserManager::whileLoggedIn(), [=] { saved(typed); }});
}

const Stored<CodeRatecode> ratecodes{
    .find = [](const CodeRatecode &one,
               const auto &now) { RatecodeFacadeService::findCodeRatecode(one.code, {}, now); },
    .add = store,
    .change = store,
    .key = "code"};

} // namespace

static ActionText<CodeRatecode> asking(const char *question)
{
    return [question](const CodeRatecode &rate) {
        return TheAlert::about(Language::text(question),
                               {rate.code + u' ' + LanguageUtil::localName(rate.descript, rate.descriptEn)});
    };
}

RatecodeForm::RatecodeForm(ChosenRate &chosen)
    : chosen(chosen)
    , rateCodeMaxDay(maxDays())
    , isX(new QLabel)
    , groupNote(new QLabel)
{
    auto *category = new CodeBaseInput(StaticConst::RATECODE_CATEGROY);
    auto *packages = new SuggestDataInput(SuggestMultCodeDescript, serverList("list_code_packages_f"));
    auto *market = new SuggestDataInput(
        SuggestCodeDescript, [category] { return SuggestDatas(MivoUtil::filterMarketCode(category->text())); });
    auto *src = new CodeBaseInput(StaticConst::SRC);
    auto *isHalt = new CheckBoxX("stop_use");
    const QList<FormField> fields{
        {"code", "code", new QLineEdit, FieldRules{.check = required("input_code"), .locks = {"saved"}}},
        {"category", "rates_category", category,
         FieldRules{.check = required("input_type"),
                    .unknown = "input_type",
                    .locks = {"saved"},
                    .edited = [market] { market->forgetSuggestDatas(); }}},
        {"descript", "descript", new QLineEdit, FieldRules{.check = required("input_descript"), .wide = true}},
        {"descriptEn", "descript_en", new QLineEdit, FieldRules{.check = required("input_descript"), .wide = true}},
        {"packages", "rates_packages", packages, FieldRules{.unknown = "rates_packages_unknown", .wide = true}},
        {"market", "market", market, FieldRules{.unknown = "market_code_input_illeg"}},
        {"src", "rates_source", src, FieldRules{.unknown = "sourse_code_input_illeg"}},
        {"dateBegin", "begin_date", new DateField},
        {"dateEnd", "end_date", new DateField, FieldRules{.from = {"dateBegin", "eff_ju_invalid"}}},
        {"listOrder", "rates_order", orderField()},
        {"isHalt", nullptr, isHalt, FieldRules{.locks = {"waits"}}},
        {"isNego", nullptr, new CheckBoxX("rates_negotiated")},
        {"isDayuse", nullptr, new CheckBoxX("hourroom")},
    };
    setText(isX, "ar_weishenhe");
    setLook(isX, "warning");
    setLook(groupNote, "muted");

    form = new RecordForm<CodeRatecode>(
        this,
        {.fields = fields,
         .fresh = [this] { return fresh(); },
         .addRight = "ratecode!add",
         .editRight = "ratecode!edit",
         .mayEdit = [](const CodeRatecode &now) { return now.parentCode.isEmpty(); },
         .actions =
             {
                 {.caption = "delete_label",
                  .icon = "delete",
                  .works = [](const CodeRatecode &now) { return !now.isNew(); },
                  .right = "ratecode!delete",
                  .refusal = [](const CodeRatecode &now) { return now.isGroup == u'F' ? "" : "rates_group_owns"; },
                  .question = asking("yes_delete_this_house_price_code"),
                  .call =
                      [](const CodeRatecode &now, const Done &done) {
                          RatecodeFacadeService::deleteCodeRatecode(now, done.after([now] {
                              if (now.isDayuse == u'T')
                                  FRoomFacadeService::deleteRoomDayUseDefineByRmtypeAndRateCode({}, now.code, {});
                          }));
                      },
                  .success = "delete_successs"},
                 {.caption = "rates_apply",
                  .icon = "building",
                  .shows = [this](const CodeRatecode &now) { return isGroups && now.isGroup != u'T'; },
                  .right = "ratecode!controller!apply",
                  .question = asking("rates_apply_question"),
                  .call = [](const CodeRatecode &now,
                             const Done &done) { RatecodeFacadeService::updateControllerCodeRateCode(now, 1, done); }},
             },
         .stored = ratecodes,
         .read =
             [this] {
                 const bool leaves = cancelLeaves;
                 read();
                 if (leaves)
                     Q_EMIT left();
             }});
    connect(form, &ActionList::refreshed, this, &RatecodeForm::showNotes);
    connect(form, &ActionList::done, this, [this] {
        if (form->isEdited()) {
            cancelLeaves = true; // for what the hotel has by now
            return Q_EMIT unheard();
        }
        this->chosen.choose(form->shown().code); // the prices of a new one come next
        Q_EMIT saved();
    });
    connect(&chosen, &ChosenRate::changed, this, [this] {
        if (openFlag() && !form->isEdited())
            read();
    });
    Column{noMargin, {form->page(), 1}, Row{noMargin, isX, groupNote, stretch}}.attachTo(this);
}

void RatecodeForm::read()
{
    cancelLeaves = false;
    form->show(chosen.ratecode().value_or(CodeRatecode()));
    askGroup();
}

CodeRatecode RatecodeForm::fresh() const
{
    CodeRatecode ratecode;
    ratecode.roundTail = "NORMAL";
    ratecode.roundSize = "0.00";
    ratecode.listOrder = 0;
    ratecode.dateBegin = DateUtils::cutDateTime(DateUtils::serverTime());
    ratecode.dateEnd = DateUtils::addDays(ratecode.dateBegin, rateCodeMaxDay);
    return ratecode;
}

void RatecodeForm::add()
{
    form->edit(fresh());
    cancelLeaves = true;
}

void RatecodeForm::showNotes()
{
    const auto &now = form->shown();
    form->fields->lock("waits", now.isHalt == u'X');
    isX->setVisible(now.isHalt == u'X');
    groupNote->setVisible(!form->isEdited());
    static_cast<DateField *>(form->fields->control("dateEnd"))->selectableRange.rangeEnd =
        QDate::currentDate().addDays(rateCodeMaxDay);
}

// Whether the group has this rate code, too, and who manages it.
void RatecodeForm::askGroup()
{
    isGroups = false;
    groupNote->clear();
    form->refresh();
    if (!chosen.ratecode())
        return latestGroup.forget();
    const LookUp background(this);
    RatecodeFacadeService::findCodeRatecode(
        chosen.ratecode()->code, {UserManager::getHotelGroupId(), 0},
        {this, latestGroup([this](const std::optional<CodeRatecode> &found) {
             isGroups = found && !found->isNew();
             if (isGroups)
                 setText(groupNote, form->shown().isGroup == u'T' ? "rates_group_manages" : "rates_hotel_manages");
             form->refresh();
         })});
}
