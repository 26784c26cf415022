#include "hotel/price/rate_adjustment.h"

#include "base/text/language.h"

#include "moc_rate_adjustment.cpp"

RECORDS(CodeRatecodeDetailAdjust, CodeRatecodeDetailAdjustSub, CodeRatecodeDetailAdjustDto)

static const RecordField &weekday(int day, const char *suffix = "")
{
    return *RecordType::of<CodeRatecodeDetailAdjust>().field('w' + QByteArray::number(day) + suffix);
}

void CodeRatecodeDetailAdjust::setWeekday(int day, const QString &operation, const QString &value)
{
    weekday(day).writeText(this, operation);
    weekday(day, "Value").writeText(this, value);
}

QString CodeRatecodeDetailAdjust::weekdayText(int day) const
{
    const auto operation = weekday(day).value(this).toString();
    bool isNumber;
    const auto number = weekday(day, "Value").value(this).toString().toDouble(&isNumber);
    return operation.isNull() || !isNumber ? operation : operation + Num(number).toString();
}

QString CodeRatecodeDetailAdjust::auditText() const
{
    return isAudit == u'T'   ? Language::text("pass")
           : isAudit == u'F' ? Language::text("ar_weishenhe")
           : isAudit == u'X' ? Language::text("refuse")
                             : QString();
}

bool canBeAdjusted(const QVariant &ratecode)
{
    return value(ratecode, "parentCode").toString().trimmed().isEmpty() &&
           value(ratecode, "isDayuse").toString().trimmed() != u'T';
}
