#include "app/records/record_form.h"

#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QScrollArea>

QString createdByText(const QVariant &record) { return toRecord<OperationInfo>(record).createdText(); }

QString modifiedByText(const QVariant &record) { return toRecord<OperationInfo>(record).modifiedText(); }

QList<FormField> createdAndModifiedFields(const QVariant &record, const QByteArray &nestedRecordName)
{
    const auto changeInfo = nestedRecordName.isEmpty() ? record : value(record, nestedRecordName);
    const bool hasChangeInfo = value(changeInfo, "createUser").isValid();
    if (!hasChangeInfo)
        return {};
    return {{nestedRecordName, "create_colon", new ElidedLabel, {.text = createdByText}},
            {nestedRecordName, "modify_colon", new ElidedLabel, {.text = modifiedByText}}};
}

QWidget *createRecordFormPage(const FieldTable *fields, ActionList *actions, int pairsPerRow)
{
    auto *form = new QWidget, *page = new QWidget;
    fields->form(pairsPerRow).attachTo(form);
    auto *bar = new ActionBar(actions);
    for (auto *button : bar->findChildren<QPushButton *>()) {
        const bool isSaveButton = button->text() == Language::text("save");
        if (!isSaveButton)
            continue;
        setStyleClass(button, "primary");
        button->setIcon(icon("save", Theme::OnAccent)); // the same icon in the colour for a primary button
    }
    // The stretch at the end keeps the bar directly below a short form.
    Column{noMargin, {makeFittingScrollArea(form), 1}, bar, {stretch, 0}}.attachTo(page);
    return page;
}
