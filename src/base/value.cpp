#include "base/value.h"

#include <QLocale>
#include <QVariant>

namespace {

QString shortestDecimalText(double number) { return QString::number(number, 'f', QLocale::FloatingPointShortest); }

} // namespace

QString Num::toString() const
{
    if (!hasValue())
        return {};
    return shortestDecimalText(number == 0 ? 0 : number); // "0", also for the floating-point value -0
}

Money::Money(double amount)
{
    // 1.005 is stored as 1.00499..., which would be rounded down. Amounts close to half a cent, and huge ones, are
    // therefore rounded by their decimal digits.
    const double unroundedCents = amount * 100, wholeCents = std::nearbyint(unroundedCents);
    const bool isRoundingSafe = std::abs(unroundedCents) < 1e12 && std::abs(unroundedCents - wholeCents) < 0.49;
    if (isRoundingSafe)
        centsOrUnset = qint64(wholeCents);
    else if (std::isfinite(amount))
        centsOrUnset = parseScaledDecimal(shortestDecimalText(amount), 2).value_or(unset);
}

QString Money::toString() const
{
    if (!hasValue())
        return {};
    const auto absoluteCents = std::abs(centsOrUnset);
    return QStringLiteral("%1%2.%3")
        .arg(centsOrUnset < 0 ? "-" : "")
        .arg(absoluteCents / 100)
        .arg(absoluteCents % 100, 2, 10, QLatin1Char('0'));
}

std::optional<qint64> parseScaledDecimal(QStringView text, int places)
{
    text = text.trimmed();
    const bool isNegative = text.startsWith(u'-');
    if (isNegative || text.startsWith(u'+'))
        text = text.mid(1);
    const auto point = text.indexOf(u'.');
    const auto wholeDigits = point < 0 ? text : text.first(point);
    const auto decimals = point < 0 ? QStringView() : text.sliced(point + 1);
    const auto hasOnlyDigits = [](QStringView part) {
        return std::all_of(part.begin(), part.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
    };
    const bool hasNoDigits = wholeDigits.isEmpty() && decimals.isEmpty(); // a lone "." isn't a number
    if (hasNoDigits || !hasOnlyDigits(wholeDigits) || !hasOnlyDigits(decimals))
        return {};

    qint64 result = 0;
    const auto appendDigit = [&result](QChar digit) { // returns false if the result becomes too large
        return !__builtin_mul_overflow(result, 10, &result) &&
               !__builtin_add_overflow(result, digit.unicode() - u'0', &result);
    };
    for (const QChar digit : wholeDigits)
        if (!appendDigit(digit))
            return {};
    for (int i = 0; i < places; ++i)
        if (!appendDigit(i < decimals.size() ? decimals[i] : u'0'))
            return {};
    const bool roundsUp = decimals.size() > places && decimals[places] >= u'5';
    if (roundsUp && __builtin_add_overflow(result, 1, &result))
        return {};
    return isNegative ? -result : result;
}

void registerValueConverters()
{
    static const bool areRegistered = [] { // runs only during the first call
        QMetaType::registerConverter<Num, double>(&Num::toDouble);
        QMetaType::registerConverter<Num, qint64>(&Num::toId);
        QMetaType::registerConverter<Num, int>([](const Num &n) { return int(n.toId()); });
        QMetaType::registerConverter<Num, QString>(&Num::toString);
        QMetaType::registerConverter<Money, double>(&Money::toDouble);
        QMetaType::registerConverter<Money, QString>(&Money::toString);
        QMetaType::registerConverter<DecimalQuantity, double>(&DecimalQuantity::toDouble);
        QMetaType::registerConverter<DecimalQuantity, QString>(&DecimalQuantity::toString);
        QMetaType::registerConverter<double, DecimalQuantity>([](double d) { return DecimalQuantity(d); });
        QMetaType::registerConverter<int, DecimalQuantity>([](int i) { return DecimalQuantity(i); });
        QMetaType::registerConverter<qint64, DecimalQuantity>([](qint64 i) { return DecimalQuantity(double(i)); });
        QMetaType::registerConverter<double, Num>([](double d) { return Num(d); });
        QMetaType::registerConverter<int, Num>([](int i) { return Num(i); });
        QMetaType::registerConverter<qint64, Num>([](qint64 i) { return Num(double(i)); });
        // Some forms store a number as text, such as a company's id.
        QMetaType::registerConverter<QString, Num>([](const QString &text) {
            bool isNumber;
            const double number = text.toDouble(&isNumber);
            return isNumber ? Num(number) : Num();
        });
        QMetaType::registerConverter<double, Money>([](double d) { return Money(d); });
        QMetaType::registerConverter<int, Money>([](int i) { return Money::ofCents(qint64(i) * 100); });
        QMetaType::registerConverter<qint64, Money>([](qint64 i) { return Money::ofCents(i * 100); });
        return true;
    }();
    Q_UNUSED(areRegistered)
}
