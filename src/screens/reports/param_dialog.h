#pragma once

#include "hotel/report/report_definition.h"
#include "ui/forms/form_dialog.h"

// One of the values that a report gets.
struct Param
{
    QByteArray key; // its name there; one that begins with "_" only serves the others
    const char *caption = nullptr;
    std::function<QWidget *()> control{};                  // none for what nobody is asked for
    std::function<QVariant()> begin{};                     // what it holds at first
    std::function<QVariant(const QVariant &value)> give{}; // as the report wants it
    FieldRules rules{};
    const char *nameKey = nullptr;      // the description beside a code goes there
    std::function<QString()> ownName{}; // the description of what it holds at first, before the list came
    bool onlyFilled = false;            // an empty one isn't mentioned
};

// What a report is asked with, as a table: the dialogs that definitions name are no more than this.
struct ParamSpec
{
    QList<Param> params;
    const char *title = "arg_input_win";
    int pairsALine = 1;
    const char *first = nullptr; // begins there, unless Enter is enough
    std::function<void(FormDialog *dialog)> opened{};
    // Adds what follows from the fields or from the server. Without an answer the dialog stays open.
    std::function<void(const FieldTable &fields, QVariantMap values, const Reply<QVariantMap> &ready)> finish{};
};

// Asks for the values. Cancel and Esc answer nothing.
void askParams(const ParamSpec &spec, const Reply<QVariantMap> &values);
