#pragma once

#include <QString>

// MasterBase::extraFlag has one character for each mark of a stay. These are the positions that this program reads. The
// server uses more of them, for example for signatures.
namespace StayMark {

// The first position has two meanings: the number of attached files and, in the reply to a check-in, "1" if the hotel
// asks for a deposit.
inline constexpr int AttachmentCountIndex = 0;
inline constexpr int DepositRequiredIndex = 0;
inline constexpr int CouponCountIndex = 21;

inline constexpr int MarksTextLength = 30;

inline bool requiresDeposit(const QString &marks) { return marks.mid(DepositRequiredIndex, 1) == u"1"; }

// Returns an empty text if the guest has no coupons, or if `marks` is incomplete.
inline QString couponCountText(const QString &marks)
{
    const bool isComplete = marks.size() == MarksTextLength;
    const auto count = isComplete ? marks.mid(CouponCountIndex, 1) : QString();
    return count == u"0" ? QString() : count;
}

} // namespace StayMark
