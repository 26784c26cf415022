#pragma once

#include <QHash>
#include <QVariant>
#include <functional>

// What a choice brings into other fields, such as a company its sales person. When something else is chosen, or
// nothing, what it brought gives way to what another choice brings there, or else to what stood there before. What was
// typed since stays:
//
//     Brought brought({{"market", {"company", "ratecode"}}, {"salesman", {"company"}}}, read, write);
//     brought.bring("company", {{"salesman", "S01"}, {"market", {}}}); // it has no market
//     brought.takeBack("company");
class AutoFill
{
public:
    struct Field
    {
        QByteArray name;
        QList<QByteArray> sources; // who brings a value, the first of them wins
        bool isRequired = false;   // never ends up empty
    };
    using Values = QList<std::pair<QByteArray, QVariant>>;
    AutoFill(const QList<Field> &fields, std::function<QVariant(const QByteArray &field)> read,
             std::function<void(const QByteArray &field, const QVariant &value)> write)
        : fields(fields)
        , read(std::move(read))
        , write(std::move(write))
    {}

    void apply(const QByteArray &by, const Values &values);
    // An empty code is none, and leaves what stands there.
    static QVariant codeOrNull(const QString &code) { return code.isEmpty() ? QVariant() : QVariant(code); }
    void revert(const QByteArray &by);
    // What stands there now is what was meant. Of all fields, without names.
    void keepCurrentValues(const QList<QByteArray> &names = {});

private:
    struct FieldState
    {
        QVariant originalValue, displayedValue;
        QHash<QByteArray, QVariant> valuesBySource; // by who brings them
    };
    void updateField(const Field &field, const QByteArray &by, const QVariant &value);

    const QList<Field> fields;
    const std::function<QVariant(const QByteArray &)> read;
    const std::function<void(const QByteArray &, const QVariant &)> write;
    QHash<QByteArray, FieldState> states;
};
