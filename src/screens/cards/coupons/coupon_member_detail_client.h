#pragma once

#include "app/records/list_screen.h"

// The coupons of a member, those that count still and the others. It opens with a card of the member.
class CouponMemberDetailClient : public TabScreen
{
    Q_OBJECT

public:
    CouponMemberDetailClient();
    void dealWithData(const QVariant &row) override;
    void opened() override;
    void refresh() override;

private:
    ListView *makeList(int history);

    QVariant member;
};
