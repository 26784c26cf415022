#include "app/records/list_screen.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "local/options.h"
#include "screens/settings/settings_tabs.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/passing_note.h"

namespace {

constexpr auto optionList = "list_sysOption_f";

QLabel *wrapped()
{
    auto *label = new QLabel;
    label->setWordWrap(true);
    return label;
}

// What members' cards get, and who sets up the hotel needn't read.
bool isSecret(const QString &item) { return item == u"default_reset_password"; }

bool isMeant(const QVariant &option, const QVariant &typed)
{
    const auto text = typed.toString();
    return text.isEmpty() || value(option, "item") == typed || value(option, "descript").toString().contains(text) ||
           localValue(option, "descript|descriptEn").toString().contains(text, Qt::CaseInsensitive);
}

const ChoiceBox::Choices yesOrNo{{"T", "yesLabel"}, {"F", "noLabel"}};

bool isYesOrNo(const SysOption &option)
{
    const auto is = [](const QString &text) { return text == u"T" || text == u"F"; };
    return is(option.setValue) && (is(option.defValue) || option.defValue.isEmpty() || option.defValue == u"''");
}

// A value is mostly typed anew.
class ValueText : public TextAreaCanEnter
{
protected:
    void focusInEvent(QFocusEvent *event) override
    {
        TextAreaCanEnter::focusInEvent(event);
        if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::OtherFocusReason)
            selectAll();
    }
};

// As the option is set: in words, hidden, or chosen.
QWidget *fieldOf(const SysOption &option)
{
    if (isYesOrNo(option))
        return new ChoiceBox(yesOrNo);
    if (!isSecret(option.item))
        return new ValueText;
    auto *hidden = new QLineEdit;
    hidden->setEchoMode(QLineEdit::Password);
    return hidden;
}

SysOption optionOf(const QVariant &row)
{
    auto option = toRecord<SysOption>(row);
    option.setValue = value(row, "setValue").toString();
    option.remark = value(row, "remark").toString();
    return option;
}

QString valueOf(const QVariant &row)
{
    const auto option = optionOf(row);
    if (isYesOrNo(option))
        return ChoiceBox::text(yesOrNo, option.setValue);
    return isSecret(option.item) && !option.setValue.isEmpty() ? QStringLiteral("••••••") : option.setValue;
}

void saveOption(const SysOption &option, const Stored<SysOption>::Saved &saved)
{
    // An Enter behind the value isn't part of it.
    auto text = option.setValue;
    while (text.endsWith(u'\n'))
        text.chop(1);
    SysOptionFacadeService::updateSysOptionByitem({}, option.catalog, option.item, text,
                                                  {UserManager::whileLoggedIn(), [saved] {
                                                       sayInPassing(Language::text("settings_follow"));
                                                       saved();
                                                   }});
}

const Stored<SysOption> options{
    .find =
        [](const SysOption &one, const Reply<std::optional<SysOption>> &now) {
            FCommonFacadeService::listBySyslistMeta(
                {}, optionList, sqlText(u"catalog = ? AND item = ?", {one.catalog, one.item}),
                {UserManager::whileLoggedIn(), [now](const QVariantList &rows) {
                     now(rows.isEmpty() ? std::nullopt : std::optional(optionOf(rows.first())));
                 }});
        },
    .add = saveOption, // lists may leave out the number
    .change = saveOption};

void editOption(const QVariant &row, const Done &done)
{
    const auto option = optionOf(row);
    FieldRules set{.wide = true};
    if (option.item == u"business_accnt") // articles are sold on it
        set.check = required("settings_no_account");
    // Where nobody wrote anything, two quotes stand.
    const FieldRules line{
        .text = [](const QVariant &text) { return text == QVariant("''") ? QString() : text.toString(); },
        .wide = true};
    auto *dialog = new FormDialog("settings_option", option,
                                  {{"item", "settings_item", new QLabel, line},
                                   {LanguageUtil::descriptField(), "descript", wrapped(), line},
                                   {"remark", "remark", wrapped(), line},
                                   {"setValue", "setting_value", fieldOf(option), set}},
                                  options);
    dialog->open(done);
}

} // namespace

QWidget *optionsTab()
{
    // Devices have their addresses by workstation; whether guests sign on a pad goes for the whole hotel.
    return new ListScreen<>(
        {.source = {optionList, " (item NOT LIKE 'fserver_%' OR item = 'fserver_use_wacom') "},
         .columns = {{"catalog", "settings_catalog", 100},
                     {"item", "settings_item", 200},
                     {"descript|descriptEn", "descript", 300},
                     {.field = "setValue", .title = "setting_value", .width = 200, .text = valueOf}},
         .identity = [](const QVariant &row) -> QString {
             return value(row, "catalog").toString() + u'/' + value(row, "item").toString();
         },
         .search = {{.caption = "settings_find", .field = new QLineEdit, .keeps = isMeant}}},
        {{.caption = "modify_label",
          .icon = "edit",
          .works = &QVariant::isValid,
          .right = "interface!para",
          .call = editOption}},
        "modify_label");
}
