#include "app/records/list_screen.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "local/options.h"
#include "screens/settings/settings_tabs.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/toast.h"

namespace {

constexpr auto optionsServerListName = "list_sysOption_f";
constexpr QLatin1String storedEmptyText{"''"}; // the server stores an empty text as two quotes

QLabel *createWrappedLabel()
{
    auto *label = new QLabel;
    label->setWordWrap(true);
    return label;
}

// Whether the option is the default password of member cards, which must not be displayed.
bool isPasswordOption(const QString &item) { return item == u"default_reset_password"; }

// The user can search for the exact name of an option, or for a part of its description.
bool matchesOptionSearch(const QVariant &option, const QVariant &input)
{
    const auto text = input.toString();
    const auto chineseName = value(option, "descript").toString();
    const auto shownName = localizedValue(option, "descript|descriptEn").toString();
    return text.isEmpty() || value(option, "item") == input || chineseName.contains(text) ||
           shownName.contains(text, Qt::CaseInsensitive);
}

const ChoiceBox::Choices yesNoChoices{{"T", "yesLabel"}, {"F", "noLabel"}};

// Whether the option's value is yes or no, and also its default, if there is one.
bool isBooleanOption(const SysOption &option)
{
    const auto isYesOrNo = [](const QString &text) { return text == u"T" || text == u"F"; };
    const bool hasNoDefault = option.defValue.isEmpty() || option.defValue == storedEmptyText;
    return isYesOrNo(option.setValue) && (hasNoDefault || isYesOrNo(option.defValue));
}

// Selects the whole text when it gets the focus, because the user usually replaces the whole value. A click only moves
// the cursor.
class SelectAllTextArea : public TextAreaCanEnter
{
protected:
    void focusInEvent(QFocusEvent *event) override
    {
        TextAreaCanEnter::focusInEvent(event);
        if (event->reason() == Qt::TabFocusReason || event->reason() == Qt::OtherFocusReason)
            selectAll();
    }
};

// Returns a choice, a password field or a text field.
QWidget *createOptionEditor(const SysOption &option)
{
    if (isBooleanOption(option))
        return new ChoiceBox(yesNoChoices);
    if (!isPasswordOption(option.item))
        return new SelectAllTextArea;
    auto *passwordField = new QLineEdit;
    passwordField->setEchoMode(QLineEdit::Password);
    return passwordField;
}

SysOption rowToHotelOption(const QVariant &row)
{
    auto option = toRecord<SysOption>(row);
    // If the row doesn't contain these texts, they must be empty instead of having the initial value of the record.
    option.setValue = value(row, "setValue").toString();
    option.remark = value(row, "remark").toString();
    return option;
}

QString optionValueText(const QVariant &row)
{
    const auto option = rowToHotelOption(row);
    if (isBooleanOption(option))
        return ChoiceBox::text(yesNoChoices, option.setValue);
    const bool isPassword = isPasswordOption(option.item) && !option.setValue.isEmpty();
    return isPassword ? QStringLiteral("••••••") : option.setValue;
}

void saveOption(const SysOption &option, const RecordStore<SysOption>::SaveCallback &saved)
{
    auto text = option.setValue;
    while (text.endsWith(u'\n')) // a last Enter isn't part of the value
        text.chop(1);
    const auto showSuccess = [saved] {
        showToast(Language::text("settings_follow"));
        saved();
    };
    SysOptionFacadeService::updateSysOptionByitem(option.catalog, option.item, text,
                                                  {UserManager::sessionContext(), showSuccess});
}

void refetchOption(const SysOption &record, const Callback<std::optional<SysOption>> &current)
{
    const auto handleRows = [current](const QVariantList &rows) {
        if (rows.isEmpty())
            current(std::nullopt); // deleted meanwhile
        else
            current(rowToHotelOption(rows.first()));
    };
    FCommonFacadeService::listBySyslistMeta(optionsServerListName,
                                            bindSqlValues(u"catalog = ? AND item = ?", {record.catalog, record.item}),
                                            {UserManager::sessionContext(), handleRows});
}

const RecordStore<SysOption> optionRecordStore{.find = refetchOption,
                                               .add = saveOption, // options without an id are treated as new records
                                               .update = saveOption};

void openOptionForm(const QVariant &row, const CompletionHandler &done)
{
    const auto option = rowToHotelOption(row);
    FieldRules valueFieldRules{.takesWholeRow = true};
    if (option.item == u"business_accnt") // article sales are posted to this account
        valueFieldRules.check = required("settings_no_account");
    const FieldRules displayTextRules{
        .text = [](const QVariant &text) { return text == QVariant(storedEmptyText) ? QString() : text.toString(); },
        .takesWholeRow = true};
    auto *dialog = new FormDialog("settings_option", option,
                                  {{"item", "settings_item", new QLabel, displayTextRules},
                                   {LanguageUtil::descriptField(), "descript", createWrappedLabel(), displayTextRules},
                                   {"remark", "remark", createWrappedLabel(), displayTextRules},
                                   {"setValue", "setting_value", createOptionEditor(option), valueFieldRules}},
                                  optionRecordStore);
    dialog->open(done);
}

} // namespace

QWidget *createOptionsTab()
{
    // Excludes the addresses of devices, because each workstation has its own. Includes the option for the signature
    // pad, because it applies to the whole hotel.
    return new ListScreen<>(
        {.source = {optionsServerListName, " (item NOT LIKE 'fserver_%' OR item = 'fserver_use_wacom') "},
         .columns = {{"catalog", "settings_catalog", 100},
                     {"item", "settings_item", 200},
                     {"descript|descriptEn", "descript", 300},
                     {.field = "setValue", .title = "setting_value", .width = 200, .text = optionValueText}},
         .identity = [](const QVariant &row) -> QString {
             return value(row, "catalog").toString() + u'/' + value(row, "item").toString();
         },
         .search = {{.caption = "settings_find", .field = new QLineEdit, .matches = matchesOptionSearch}}},
        {createModifyAction(openOptionForm, "interface!para")}, modifyRowOnEnter);
}
