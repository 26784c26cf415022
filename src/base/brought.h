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
class Brought
{
public:
    struct Field
    {
        QByteArray name;
        QList<QByteArray> by;  // who brings a value, the first of them wins
        bool isNeeded = false; // never ends up empty
    };
    using Values = QList<std::pair<QByteArray, QVariant>>;
    Brought(const QList<Field> &fields, std::function<QVariant(const QByteArray &field)> read,
            std::function<void(const QByteArray &field, const QVariant &value)> write)
        : fields(fields)
        , read(std::move(read))
        , write(std::move(write))
    {}

    void bring(const QByteArray &by, const Values &values);
    // An empty code is none, and leaves what stands there.
    static QVariant given(const QString &code) { return code.isEmpty() ? QVariant() : QVariant(code); }
    void takeBack(const QByteArray &by);
    // What stands there now is what was meant. Of all fields, without names.
    void forget(const QList<QByteArray> &names = {});

private:
    struct Known
    {
        QVariant before, shown;
        QHash<QByteArray, QVariant> values; // by who brings them
    };
    void settle(const Field &field, const QByteArray &by, const QVariant &value);

    const QList<Field> fields;
    const std::function<QVariant(const QByteArray &)> read;
    const std::function<void(const QByteArray &, const QVariant &)> write;
    QHash<QByteArray, Known> known;
};
