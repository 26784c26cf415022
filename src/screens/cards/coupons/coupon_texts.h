#pragma once

#include "ui/fields/choice_box.h"

// What became of a coupon.
inline const ChoiceBox::Choices couponStates{
    {"I", "coupon_valid"}, {"O", "coupon_posted"}, {"U", "coupon_used"}, {"X", "coupon_void"}};
