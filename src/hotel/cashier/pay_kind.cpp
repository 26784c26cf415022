#include "hotel/cashier/pay_kind.h"

#include "hotel/cashier/pos_util.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"

PayKind kindOf(const CodeTransaction &code)
{
    using enum PayKind;
    static const QHash<QString, PayKind> kinds{
        {"RCV", StoredValue}, {"KYK", CardValue}, {"RCP", Points}, {"TA", Account}, {"RF", Refund}};
    if (!code.code.isEmpty() && PosUtil::posCodeTransaction(code.code))
        return Terminal;
    return ScanPayUtils::isScanPay(code.code) ? Phone : kinds.value(code.catPosting, Other);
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
