#pragma once

#include "hotel/report/report_definition.h"
#include "ui/forms/form_dialog.h"

// A parameter of a report, and the field in which the user enters it.
struct ParamField
{
    QByteArray key; // the parameter's name; if it starts with "_", the value isn't sent to the report
    const char *caption = nullptr;
    std::function<QWidget *()> createControl{}; // unset if the parameter has no field; `initialValue` is sent then
    std::function<QVariant()> initialValue{};
    std::function<QVariant(const QVariant &value)> toReportValue{}; // converts the value for the report
    FieldRules rules{};
    const char *descriptionParamKey = nullptr; // another parameter, which receives the selected code's description
    std::function<QString()> initialCodeDescription{}; // description that is sent until the codes have loaded
    bool omitsIfEmpty = false;                         // if the value is empty, the parameter isn't sent
};

// Defines a dialog in which the user enters the parameters of a report. The report's definition on the server contains
// the name of its dialog.
struct ParamDialogSpec
{
    QList<ParamField> params;
    const char *title = "arg_input_win";
    int fieldsPerLine = 1;
    const char *initialFocusField = nullptr; // gets the focus unless all initial values are valid
    std::function<void(FormDialog *dialog)> onOpened{};
    // Adds values that depend on the fields or on the server. The dialog stays open until `ready` is called.
    std::function<void(const FieldTable &fields, QVariantMap values, const Callback<QVariantMap> &ready)>
        completeValues{};
};

// Opens the dialog. `answer` receives the parameters after the user has confirmed the dialog, and isn't called after
// Cancel or Esc.
void promptForParams(const ParamDialogSpec &spec, const Callback<QVariantMap> &answer);
