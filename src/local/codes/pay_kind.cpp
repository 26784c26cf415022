#include "local/codes/pay_kind.h"

#include "local/codes/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"

PayKind postedAs(const CodeTransaction &code)
{
    using enum PayKind;
    static const QHash<QString, PayKind> kinds{
        {"RCV", StoredValue}, {"KYK", CardValue},   {"RCP", Points}, {"LCV", OtherCard}, {"LCP", OtherCard},
        {"TA", Account},      {"TG", OtherAccount}, {"TF", Folio},   {"TBA", Tba},       {"RF", Refund}};
    return kinds.value(code.catPosting, Other);
}

PayKind kindOf(const CodeTransaction &code)
{
    if (!code.code.isEmpty() && PosUtil::posCodeTransaction(code.code))
        return PayKind::Terminal;
    return ScanPayUtils::isScanPay(code.code) ? PayKind::Phone : postedAs(code);
}

PayKind kindOf(const QString &taCode)
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    return code ? kindOf(*code) : PayKind::Other;
}

bool isByMember(PayKind kind)
{
    return kind == PayKind::StoredValue || kind == PayKind::CardValue || kind == PayKind::Points;
}
