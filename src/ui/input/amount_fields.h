#pragma once

#include <QElapsedTimer>
#include <QPointer>
#include <QSet>
#include <QWidget>

class QKeyEvent;

// The fields in which Enter confirms an amount. They accept only numbers that the user has typed there from the first
// digit: neither the rest of a text that they began in another field, nor scanned codes.
class AmountFields
{
public:
    void add(QWidget *field);
    bool contains(const QObject *field) const { return fields.contains(field); }
    // Must be called for each key press. Returns true if the key must be refused, because the user began to type the
    // text in another field.
    bool handleKeyPress(QObject *field, const QKeyEvent &key);
    void beginNewText() { fieldWhereTextBegan = nullptr; } // called after a click, for example
    // Called if a shortcut was refused while the user was typing the amount. They may go on typing digits, which must
    // not become a part of the amount. So this adds a blank: "35 706" isn't a number.
    void invalidateAmount(QWidget *field) const;

private:
    QSet<const QObject *> fields;
    QPointer<QObject> fieldWhereTextBegan;
    QElapsedTimer timeSinceLastTextKey;
};
