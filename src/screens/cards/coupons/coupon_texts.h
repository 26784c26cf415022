#pragma once

#include "ui/fields/choice_box.h"

inline constexpr auto validCouponState = "I";
inline const ChoiceBox::Choices couponStates{
    {validCouponState, "coupon_valid"}, {"O", "coupon_posted"}, {"U", "coupon_used"}, {"X", "coupon_void"}};
