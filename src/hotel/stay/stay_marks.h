#pragma once

#include <QString>

// The places of MasterBase::extraFlag that the program reads. The hotel has others of its own, such as those of the
// signatures.
namespace StayMark {

inline constexpr int Files = 0;    // how many are attached
inline constexpr int Deposit = 0;  // "1" after a check-in: the hotel asks for one
inline constexpr int Coupons = 21; // how many there are

inline constexpr int Places = 30;

inline bool asksForDeposit(const QString &marks) { return marks.mid(Deposit, 1) == u"1"; }

inline QString coupons(const QString &marks)
{
    const auto count = marks.size() == Places ? marks.mid(Coupons, 1) : QString();
    return count == u"0" ? QString() : count;
}

} // namespace StayMark
