#pragma once

#include "ui/fields/choice_box.h"

inline const ChoiceBox::Choices couponStates{
    {"I", "coupon_valid"}, {"O", "coupon_posted"}, {"U", "coupon_used"}, {"X", "coupon_void"}};
