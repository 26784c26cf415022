#pragma once

#include "hotel/report/report_definition.h"
#include "ui/forms/form_dialog.h"

// One of the values that a report gets.
struct ParamField
{
    QByteArray key; // its name there; one that begins with "_" only serves the others
    const char *caption = nullptr;
    std::function<QWidget *()> createControl{};                     // none for what nobody is asked for
    std::function<QVariant()> initialValue{};                       // what it holds at first
    std::function<QVariant(const QVariant &value)> toReportValue{}; // as the report wants it
    FieldRules rules{};
    const char *descriptionKey = nullptr;          // the description beside a code goes there
    std::function<QString()> initialDescription{}; // the description of what it holds at first, before the list came
    bool omitsIfEmpty = false;                     // an empty one isn't mentioned
};

// What a report is asked with, as a table: the dialogs that definitions name are no more than this.
struct ParamDialogSpec
{
    QList<ParamField> params;
    const char *title = "arg_input_win";
    int fieldsPerLine = 1;
    const char *firstField = nullptr; // begins there, unless Enter is enough
    std::function<void(FormDialog *dialog)> onOpened{};
    // Adds what follows from the fields or from the server. Without an answer the dialog stays open.
    std::function<void(const FieldTable &fields, QVariantMap values, const Callback<QVariantMap> &ready)>
        completeValues{};
};

// Asks for the values. Cancel and Esc answer nothing.
void promptForParams(const ParamDialogSpec &spec, const Callback<QVariantMap> &values);
