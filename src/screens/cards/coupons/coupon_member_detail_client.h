#pragma once

#include "app/records/list_screen.h"

// Lists a member's coupons, with a separate tab for invalid ones. The screen is opened with one of the member's cards.
class CouponMemberDetailClient : public TabbedScreen
{
    Q_OBJECT

public:
    CouponMemberDetailClient();
    void dealWithData(const QVariant &row) override;
    void opened() override;
    void refresh() override;

private:
    enum CouponTab { ValidCoupons, InvalidCoupons }; // the server uses the same numbers
    ListView *createCouponList(CouponTab tab);

    QVariant cardOfShownMember;
};
