#include "sql_codes.h"

#include "hotel/cashier/accredit.h"
#include "hotel/company/company.h"
#include "hotel/folio/folio.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/invoice/receipt.h"
#include "hotel/message/message.h"
#include "hotel/room/room.h"
#include "hotel/shared/constants.h"

#include <QRegularExpression>

static QString quoteCode(const QString &code) { return u'\'' + code + u'\''; }

static const QHash<QString, QString> &codesByName()
{
    static const QHash<QString, QString> codes{
        // master_base.sta: the status of a stay
        {"RESERVED", quoteCode(StaySta::RESERVED)},
        {"IN_HOUSE", quoteCode(StaySta::IN_HOUSE)},
        {"CHECKED_OUT", quoteCode(StaySta::CHECKED_OUT)},
        {"LEFT_ACCOUNT_OPEN", quoteCode(StaySta::LEFT_ACCOUNT_OPEN)},
        {"LEFT_ACCOUNT_OPEN_ALIAS", quoteCode(StaySta::LEFT_ACCOUNT_OPEN_ALIAS)}, // another code for the same status
        {"CANCELLED", quoteCode(StaySta::CANCELLED)},
        {"NO_SHOW", quoteCode(StaySta::NO_SHOW)},
        {"DELETED", quoteCode(StaySta::DELETED)},
        // The guest has left, whether the account is settled or not: `sta in DEPARTED`.
        {"DEPARTED", u'(' +
                         QStringList{quoteCode(StaySta::CHECKED_OUT), quoteCode(StaySta::LEFT_ACCOUNT_OPEN),
                                     quoteCode(StaySta::LEFT_ACCOUNT_OPEN_ALIAS)}
                             .join(", ") +
                         u')'},
        // master_base.rsv_class
        {"ORDINARY", quoteCode(StayClass::ORDINARY)},
        {"DAY_USE", quoteCode(StayClass::DAY_USE)},
        {"HOUSE_ACCOUNT", quoteCode(StayClass::HOUSE_ACCOUNT)},
        {"GROUP_RESERVATION", quoteCode(StayClass::GROUP)},
        // room_no.room_sta
        {"CLEAN", quoteCode(RoomSta::CLEAN)},
        {"DIRTY", quoteCode(RoomSta::DIRTY)},
        {"OUT_OF_ORDER", quoteCode(RoomSta::OUT_OF_ORDER)},
        {"OUT_OF_SERVICE", quoteCode(RoomSta::OUT_OF_SERVICE)},
        // room_now.occ_sta
        {"VACANT", quoteCode(RoomOccupancy::VACANT)},
        {"OCCUPIED", quoteCode(RoomOccupancy::OCCUPIED)},
        // rsv_rate.type: the price of a night, a price that replaces it, or an amount to subtract from it
        {"NIGHT_PRICE", quoteCode(MarketActivityConstant::DIS_RMFEE)},
        {"FIXED_PRICE", quoteCode(MarketActivityConstant::DIS_RMFEE_FIX)},
        {"DISCOUNT", quoteCode(MarketActivityConstant::DIS_RMFEE_AD)},
        // account.close_flag, which is empty while the line is open
        {"SETTLED", quoteCode(Account::Settled)},
        {"CANCELLED_OUT", quoteCode(Account::CancelledOut)}, // another line has the opposite amount
        // account.act_flag of a line that a user has reversed
        {"REVERSED", quoteCode(Account::Reversed)},
        // account.trans_flag of a line that was transferred from another account
        {"TRANSFERRED_HERE", "'FM'"},
        // account.rmpost_mode: a user has charged a whole or a half day, or the guest arrived after the night audit.
        {"WHOLE_DAY", "'D'"},
        {"HALF_DAY", "'H'"},
        {"LATE_NIGHT", "'L'"},
        // account.ta_code
        {"ROOM_CHARGE", "'1000'"},
        {"HALF_DAY_CHARGE", "'1010'"},
        {"DAY_USE_CHARGE", "'1030'"},
        // account.arrange_code: the codes of payments begin with 9, those of charges with a lower digit.
        {"PAYMENT_CODES", "'9'"},
        {"SALE_PAYMENT", "'99'"}, // pays for articles at once
        // accredit.tag: the state of an amount that is held on a guest's card. A frozen amount in card_freeze is also
        // HELD.
        {"HELD", quoteCode(Accredit::Reserved)},
        {"CAPTURED", quoteCode(Accredit::Captured)},
        {"RELEASED", quoteCode(Accredit::Released)},
        // receipt.sta
        {"VOIDED", quoteCode(Receipt::Voided)},
        // message_locator.sta: the guest hasn't got the message yet.
        {"PENDING", quoteCode(MessageLocator::Pending)},
        // rental.sta
        {"WITH_GUEST", quoteCode(Rental::WithGuest)},
        {"RETURNED", quoteCode(Rental::Returned)},
        // `sta` of profiles, members' cards, coupons and receivable accounts
        {"ACTIVE", quoteCode(CompanyType::Active)},
        {"DELETED_PROFILE", quoteCode(CompanyType::Deleted)},
        // audit_process.exec_type: closes the business day, or creates one of its reports.
        {"CLOSING_PROCESS", "'A'"},
        {"REPORT_PROCESS", "'R'"},
    };
    return codes;
}

QString replaceCodeNames(const QString &sql)
{
    // A quoted text or a comment matches as a whole, so that the names in it aren't replaced.
    static const QRegularExpression quotedTextOrCommentOrName("'[^']*'|--[^\\n]*|\\b[A-Z]+(?:_[A-Z]+)*\\b");
    QString result;
    qsizetype position = 0;
    for (auto matches = quotedTextOrCommentOrName.globalMatch(sql); matches.hasNext();) {
        const auto match = matches.next();
        const auto code = codesByName().constFind(match.captured());
        if (code == codesByName().constEnd())
            continue;
        result += QStringView(sql).mid(position, match.capturedStart() - position);
        result += *code;
        position = match.capturedEnd();
    }
    result += QStringView(sql).mid(position);
    return result;
}
