/*
 * Lists the settings stored on this workstation and edits one at a time in a dialog. Rows travel
 * as QVariant and are converted back to LocalSetting, whose key decides how the value is
 * displayed, which field edits it and how the input is checked. An accepted value is stored here
 * first and then sent to the chosen receivers, if there are any. The printer field is also offered
 * to other code through the shared header.
 */
#include "app/records/list_screen.h"
#include "hotel/message/workstation_messages.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/local_settings.h"
#include "local/store/key_value_store.h"
#include "local/store/storage.h"
#include "screens/settings/settings_tabs.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/form_dialog.h"
#include "ui/report/printer_util.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QPrinterInfo>

SuggestDataInput *createPrinterInput(const QStringList &otherNames)
{
    static constexpr CodeListDefinition printerList{.key = "name",
                                                    .descript = "", // printers only have a name
                                                    .searchedFields = {"name"},
                                                    .columns = {{{"name", "ar_client_name", 260}}},
                                                    .acceptsUnlistedCodes = true};
    // Printer names are queried when the field calls this function, not when the field is created.
    // `otherNames` is captured by value, because the function is still needed after this call has
    // returned.
    return new SuggestDataInput(printerList, [otherNames] {
        QVariantList rows;
        for (const auto &name : QPrinterInfo::availablePrinterNames() + otherNames)
            rows << QVariantMap{{"name", name}};
        return SuggestedRecords(rows);
    });
}

namespace {

// Pages are printed by this program, or by the gateway that connects the hotel's devices.
const ChoiceBox::Choices printMethodChoices{{"", "setting_by_gateway"}, {"N", "setting_by_program"}};

// For FLASHPRINT, only "N" is displayed as printing by the program, and any other value as the
// gateway. The remaining settings display their stored value or, if that's empty, the default:
// with `given` "A", an empty value is listed as "A" and a stored "B" as "B".
QString settingValueText(const QVariant &row)
{
    const auto setting = toRecord<LocalSetting>(row);
    if (setting.key == EncryptedLocalStoreUtil::FLASHPRINT) {
        const bool printsWithoutGateway = setting.value == u"N";
        return Language::text(printsWithoutGateway ? "setting_by_program" : "setting_by_gateway");
    }
    const auto &defaultValue = setting.given;
    return setting.value.isEmpty() ? defaultValue : setting.value;
}

QWidget *createSettingEditor(const LocalSetting &setting)
{
    if (setting.key == EncryptedLocalStoreUtil::FLASHPRINT)
        return new ChoiceBox(printMethodChoices);
    if (setting.key == EncryptedLocalStoreUtil::PRINTER)
        return createPrinterInput({PrinterUtil::pdfPrinterName});
    auto *field = new QLineEdit;
    const auto &defaultValue = setting.given;
    // A placeholder isn't part of the field's text. If the user types nothing, the value stays
    // empty and the default isn't stored as if it had been chosen.
    field->setPlaceholderText(defaultValue);
    return field;
}

// Stores the value before sending it, so a failed message leaves the new value on this
// workstation. openSettingForm relies on this order when it updates the list after a cancel.
void saveAndShareSetting(const LocalSetting &input, const CompletionHandler &saved)
{
    LocalSettings::storeIfValid(input.key, input.value); // the form has already checked the value
    if (input.receivers.isEmpty())
        return saved();
    // `saved` is handed to the call instead of being run here, so the form doesn't report success
    // before the message has been dealt with.
    AsyncMessageUtil::saveAsyncMessage(
        input.receivers, {UserManager::getWorkStationIp(), input.key, Language::text(input.caption), input.value},
        saved);
}

void openSettingForm(const QVariant &row, const CompletionHandler &done)
{
    const auto setting = toRecord<LocalSetting>(row);
    const auto &allowedValuesTextKey = setting.range;
    // Returns the error text, or an empty string if the value is accepted. The explanation of the
    // allowed values doubles as the error.
    const auto validateSettingValue = [setting, allowedValuesTextKey](const QVariant &value) {
        const auto text = value.toString();
        // The printer field accepts names that aren't in its list, so a printer that this
        // workstation lacks has to be caught here.
        const bool isMissingPrinter =
            setting.key == EncryptedLocalStoreUtil::PRINTER && !PrinterUtil::isPrinterAvailable(text);
        if (isMissingPrinter || !LocalSettings::isValidValue(setting.key, text))
            return Language::text(allowedValuesTextKey);
        return QString();
    };
    auto *allowedValuesLabel = new QLabel;
    setStyleClass(allowedValuesLabel, "muted");
    allowedValuesLabel->setWordWrap(true);
    QList<FormField> fields{{"value", "setting_value", createSettingEditor(setting),
                             FieldRules{.check = validateSettingValue, .takesWholeRow = true}}};
    if (!allowedValuesTextKey.isEmpty())
        fields << FormField{"range", noCaption, allowedValuesLabel,
                            FieldRules{.text = [](const QVariant &key) { return Language::text(key.toString()); }}};
    // Without the receivers field the user can't choose any workstations, so a setting that
    // doesn't travel is only stored locally.
    const bool canBeSentToOtherWorkstations = setting.travels;
    if (canBeSentToOtherWorkstations)
        fields << FormField{
            "receivers", "setting_receivers",
            new SuggestDataInput(SuggestMultWorkStations, createServerListSource("list_work_station_f")),
            FieldRules{.unknownCodeError = "catalogue_not_valid", .takesWholeRow = true}};
    auto *dialog = new FormDialog(setting.caption, setting, fields, saveAndShareSetting);
    // Updates the list even if the user cancels. An earlier attempt may have stored the setting on this workstation,
    // and only failed to send it to others.
    QObject::connect(dialog, &FormDialog::cancelled, qApp, [done] { done(); });
    dialog->open(done);
}

// The path is requested at each click, not when the action is created. The folder is created
// first, since it may not exist before something has been written to it; mkpath also succeeds if
// it's already there.
Action<QVariant> createOpenFolderAction(const char *caption, const char *icon, QString (*folder)())
{
    return {.caption = caption, .icon = icon, .execute = [folder] {
                QDir().mkpath(folder());
                QDesktopServices::openUrl(QUrl::fromLocalFile(folder()));
            }};
}

class WorkstationSettingListScreen : public ListScreen<>
{
public:
    WorkstationSettingListScreen()
        : ListScreen(
              {.source = [](const ListCallback &answer) { answer(toVariantRows(LocalSettings::allSettings())); },
               .columns = {{.title = "setting_name",
                            .width = 260,
                            .text =
                                [](const QVariant &row) { return Language::text(value(row, "caption").toString()); }},
                           {.title = "setting_value", .width = 320, .text = settingValueText}},
               .identity = "key"},
              {createModifyAction(openSettingForm, "interface!para"),
               createOpenFolderAction("setting_logs", "list", [] { return storageFolder() + "/log"; }),
               createOpenFolderAction("setting_printed", "print", PrinterUtil::pdfOutputFolder)},
              modifyRowOnEnter)
        , workstationLabel(new QLabel)
    {
        // The base constructor has already built the layout, so the label can be inserted above
        // its contents. The cast requires that ListScreen keeps using a box layout.
        constexpr int aboveList = 0;
        static_cast<QBoxLayout *>(layout())->insertWidget(aboveList, workstationLabel);
    }

    // The label is filled here and not in the constructor, so each opening displays the current
    // workstation code and language.
    void opened() override
    {
        workstationLabel->setText(Language::text("the_native_site") + UserManager::getWorkStationCode());
        ListScreen::opened();
    }

private:
    // Owned by this screen, which becomes its parent when the label is inserted into the layout.
    QLabel *workstationLabel;
};

} // namespace

QWidget *createWorkstationTab() { return new WorkstationSettingListScreen; }
