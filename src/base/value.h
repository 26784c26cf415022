#pragma once

#include <QMetaType>
#include <QString>
#include <cmath>
#include <compare>
#include <limits>

// A real number that can be unset, such as the id of a record that was never saved.
class Num
{
public:
    constexpr Num() = default;
    constexpr Num(double number)
        : number(number)
    {}

    constexpr bool hasValue() const { return number == number; } // NaN isn't equal to itself
    constexpr double toDouble() const { return number; }
    constexpr double orZero() const { return hasValue() ? number : 0; }
    qint64 toId() const { return hasValue() ? std::llround(number) : 0; }
    // Returns the shortest decimal form without an exponent, or an empty text if the number is unset.
    QString toString() const;

    friend constexpr bool operator==(Num a, Num b) { return a.number == b.number || (!a.hasValue() && !b.hasValue()); }
    friend constexpr std::partial_ordering operator<=>(Num a, Num b) { return a.number <=> b.number; }

private:
    double number = std::numeric_limits<double>::quiet_NaN();
};

// An amount of money in whole cents. A double is rounded as it is displayed: 1.005 becomes 1.01, and -1.005 becomes
// -1.01. An unset amount counts as zero in calculations.
class Money
{
public:
    constexpr Money() = default;
    Money(double amount);
    static constexpr Money ofCents(qint64 cents)
    {
        Money money;
        money.centsOrUnset = cents;
        return money;
    }

    constexpr bool hasValue() const { return centsOrUnset != unset; }
    constexpr qint64 cents() const { return hasValue() ? centsOrUnset : 0; }
    double toDouble() const
    {
        return hasValue() ? double(centsOrUnset) / 100 : std::numeric_limits<double>::quiet_NaN();
    }
    // Returns a text such as "1234.50", or an empty text if the amount is unset.
    QString toString() const;

    // An unset amount isn't equal to 0.00, but it is sorted like 0.00.
    friend constexpr bool operator==(Money a, Money b) = default;
    friend constexpr std::strong_ordering operator<=>(Money a, Money b) { return a.cents() <=> b.cents(); }
    friend constexpr Money operator+(Money a, Money b) { return ofCents(a.cents() + b.cents()); }
    friend constexpr Money operator-(Money a, Money b) { return ofCents(a.cents() - b.cents()); }
    constexpr Money operator-() const { return ofCents(-cents()); }
    Money &operator+=(Money other) { return *this = *this + other; }
    Money &operator-=(Money other) { return *this = *this - other; }

private:
    static constexpr qint64 unset = std::numeric_limits<qint64>::min();
    qint64 centsOrUnset = unset;
};

// A quantity with two decimals, rounded like Money. It has its own type, so that it can't be added to an amount of
// money by mistake.
class DecimalQuantity
{
public:
    constexpr DecimalQuantity() = default;
    DecimalQuantity(double number)
        : roundedNumber(number)
    {}

    double toDouble() const { return roundedNumber.toDouble(); }
    QString toString() const { return Num(toDouble()).toString(); }

    friend constexpr bool operator==(DecimalQuantity a, DecimalQuantity b) = default;
    friend constexpr std::strong_ordering operator<=>(DecimalQuantity a, DecimalQuantity b) = default;
    DecimalQuantity &operator+=(DecimalQuantity other)
    {
        roundedNumber += other.roundedNumber;
        return *this;
    }

private:
    Money roundedNumber; // Money has two decimals, too
};

// Converts "12.345" and 2 places to 1235: the number times 10^places, rounded half away from zero. Returns nullopt if
// the text isn't a number or the result is too large.
std::optional<qint64> parseScaledDecimal(QStringView text, int places);

// Registers the conversions of Num, Money and DecimalQuantity in QVariant.
void registerValueConverters();
