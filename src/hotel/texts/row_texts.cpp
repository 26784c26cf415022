#include "hotel/texts/row_texts.h"

#include "base/constants.h"
#include "base/date_utils.h"
#include "base/record.h"
#include "base/text/language.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_marks.h"

#include <QRegularExpression>

namespace MivoUtil {

QString balanceLableFunction(const QVariant &row) { return FrontDesk::balance(row).toString(); }

// Returns "yes" or "no" for a column that shows whether a guest is a member.
QString TorFLabelFunction(const QVariant &row)
{
    const auto isMember = value(row, "isMember").toString();
    if (isMember == u'T')
        return Language::text("yesLabel");
    return isMember == u'F' ? Language::text("noLabel") : QStringLiteral("");
}

QString labelFunctionSex(const QVariant &sex)
{
    const auto code = sex.toString();
    if (code == StaticConst::SEX_MALE)
        return Language::text("male");
    return code == StaticConst::SEX_FEMALE ? Language::text("female") : QStringLiteral("");
}

QString guestProfileCategoryText(const QVariant &kind)
{
    if (kind == GuestCategory::BLACKLISTED)
        return Language::text("guest_info1_black");
    return Language::text(kind == GuestCategory::PROSPECTIVE ? "guest_info1_latent" : "guest_info1_general");
}

QString NumberlabelToFix0(const QVariant &value)
{
    // orZero() also replaces NaN. The decimals are cut off, not rounded.
    const auto wholeNumber = qint64(Num(value.toDouble()).orZero());
    return QString::number(wholeNumber);
}

QString NumberlabelToFix2(const QVariant &value)
{
    bool isNumber;
    const Money amount(value.toDouble(&isNumber));
    return isNumber ? amount.toString() : QStringLiteral("");
}

QString formatDateToWeekDate(const QDateTime &date) { return DateUtils::format(date, "M.D(EEE)"); }

double valueParseFunctionNotNaN(const QString &text) { return Num(text.toDouble()).orZero(); } // also 0 for "nan"

double valueParseFunctionNotNaNRestrict(const QString &text)
{
    static const QRegularExpression number("-?[0-9]+(\\.[0-9]+)?");
    return number.match(text).captured().toDouble();
}

QString marketplaceErrorText(const QString &message, const QString &detail)
{
    if (message.isNull())
        return Language::text("marketplace_failure");
    return detail.isNull() ? message : message + '(' + detail + ')';
}

QString marksWithAttachmentCount(QString marks, int files)
{
    const auto countMark = files > 9 ? QStringLiteral("*") : QString::number(std::max(files, 0));
    return marks.replace(StayMark::AttachmentCountIndex, 1, countMark);
}

QVariantList getChbTreeSelectedItems(const QVariantList &tree)
{
    QVariantList checkedRows;
    for (const auto &item : tree) {
        const auto children = value(item, "children").toList();
        for (const auto &row : children.isEmpty() ? QVariantList{item} : children)
            if (value(row, "checked").toString() == u"checked")
                checkedRows += row;
    }
    return checkedRows;
}

} // namespace MivoUtil
