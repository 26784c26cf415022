#pragma once

#include <QString>

// The places of MasterBase::extraFlag that the program reads. The hotel has others of its own, such as those of the
// signatures.
namespace StayMark {

inline constexpr int AttachmentCount = 0; // how many are attached
inline constexpr int DepositRequired = 0; // "1" after a check-in: the hotel asks for one
inline constexpr int CouponCount = 21;    // how many there are

inline constexpr int Length = 30;

inline bool requiresDeposit(const QString &marks) { return marks.mid(DepositRequired, 1) == u"1"; }

inline QString couponCountText(const QString &marks)
{
    const auto count = marks.size() == Length ? marks.mid(CouponCount, 1) : QString();
    return count == u"0" ? QString() : count;
}

} // namespace StayMark
