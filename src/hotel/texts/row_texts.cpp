#include "hotel/texts/row_texts.h"

#include "base/date_utils.h"
#include "base/record.h"
#include "base/text/language.h"
#include "hotel/stay/stay_marks.h"

namespace MivoUtil {

QString labelFunctionSex(const QVariant &sex)
{
    const auto code = sex.toString();
    return code == u'1' ? Language::text("male") : code == u'2' ? Language::text("female") : QStringLiteral("");
}

QString guestKind(const QVariant &kind)
{
    return Language::text(kind == QVariant("B")   ? "guest_info1_black"
                          : kind == QVariant("P") ? "guest_info1_latent"
                                                  : "guest_info1_general");
}

QString formatDateToWeekDate(const QDateTime &date) { return DateUtils::format(date, "M.D(EEE)"); }

QString marketplaceFailure(const QString &message, const QString &detail)
{
    if (message.isNull())
        return Language::text("marketplace_failure");
    return detail.isNull() ? message : message + '(' + detail + ')';
}

QString withAttachments(QString marks, int files)
{
    return marks.replace(StayMark::Files, 1, files > 9 ? QStringLiteral("*") : QString::number(std::max(files, 0)));
}

} // namespace MivoUtil
