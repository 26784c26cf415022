#pragma once

#include <QHash>
#include <QVariant>
#include <functional>

// Fills form fields that depend on the choice in another field. For example, choosing a company also fills in its sales
// person. If several choices fill the same field, the one with the highest priority counts. If that choice is cleared,
// the field gets the value of the next one, or its original value. Values that the user has edited aren't changed:
//
//     AutoFill autoFill({{"market", {"company", "ratecode"}}, {"salesman", {"company"}}}, read, write);
//     autoFill.apply("company", {{"salesman", "S01"}, {"market", {}}}); // this company has no market
//     autoFill.revertFieldsFilledBy("company");
class AutoFill
{
public:
    struct Field
    {
        QByteArray name;
        QList<QByteArray> sourceFields;  // choices that fill this field, by descending priority
        bool ignoresEmptyValues = false; // an empty value never replaces the current one
    };
    using Values = QList<std::pair<QByteArray, QVariant>>;
    AutoFill(const QList<Field> &fields, std::function<QVariant(const QByteArray &field)> read,
             std::function<void(const QByteArray &field, const QVariant &value)> write)
        : fields(fields)
        , readFormField(std::move(read))
        , writeFormField(std::move(write))
    {}

    // `source` is the field in which the user has chosen something, and `values` belong to this choice. An invalid
    // QVariant means that the choice has no value for a field.
    void apply(const QByteArray &source, const Values &values);
    // An empty code becomes an invalid QVariant, so that apply() doesn't clear the field.
    static QVariant emptyCodeToNull(const QString &code) { return code.isEmpty() ? QVariant() : QVariant(code); }
    void revertFieldsFilledBy(const QByteArray &source);
    // From now on, revertFieldsFilledBy() restores the current values. Without names, this applies to all fields.
    void treatCurrentValuesAsOriginal(const QList<QByteArray> &names = {});

private:
    struct FieldState
    {
        QVariant valueBeforeAutoFill, displayedValue;
        QHash<QByteArray, QVariant> valuesBySourceFieldName;

        QVariant valueToDisplay(const Field &field) const;
    };
    // An invalid `value` removes the one that `source` has suggested before.
    void applyValueSuggestedBySource(const Field &field, const QByteArray &source, const QVariant &value);

    const QList<Field> fields;
    const std::function<QVariant(const QByteArray &)> readFormField;
    const std::function<void(const QByteArray &, const QVariant &)> writeFormField;
    QHash<QByteArray, FieldState> fieldStates; // only of the fields that a choice has filled
};
