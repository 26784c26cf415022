-- The accounts of members' cards. Each balance is the sum of its entries; see views.sql.
create table card_type(id integer primary key, code text, descript text, descript_en text, is_group_card text default 'F',
    grp_card_ctl text default 'TTTTTTTTTTTTTTTTTTTTTTTT', password_validate text default 'T', is_halt text default 'F');
-- The hotel group doesn't allow transfers between its cards at the desk.
insert into card_type(code, descript, descript_en, is_group_card, grp_card_ctl) values
('LAKE', '湖畔会员卡', 'Lakeside Card', 'F', 'TTTTTTTTTTTTTTTTTTTTTTTT'),
('GROUP', '集团会员卡', 'Group Card', 'T', 'TTTTTTTTTTTTTTTTTTFTTTTT');
alter table member_card add column card_type text default 'LAKE';
alter table member_card add column card_master text default '';
update member_card set card_type = 'GROUP' where card_no = 'V80002';
alter table card_level add column card_type text default 'LAKE';
update card_level set card_type = 'GROUP' where code = 'PLA';

insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('member', 'register_card_type_f', 'LAKE', 'MIVO', '新会员的卡类', 'Card type of new members'),
('member', 'register_card_level_f', 'SIL', 'MIVO', '新会员的卡级别', 'Card level of new members'),
('member', 'register_src_f', 'DESK', 'MIVO', '新会员的来源', 'Source of new members');

create table card_account_type(code text, tag text, descript text, descript_en text, times_allow integer default 1, charge_pt numeric);
insert into card_account_type values ('MON', 'MONEY', '餐饮储值', 'Dining Account', 1, 500),
('SPA', 'TIMES', '水疗十次', 'Ten Spa Visits', 10, 88), ('RET', 'TREAT', '返现账户', 'Cash-back', 1, 0);
create table card_account_master(id integer primary key, card_id integer, tag text, name text, remark text default '', sta text default 'I',
    credit numeric default 0, charge_limit numeric default 0, charge_pt numeric default 0, create_user text, create_datetime text);
create table card_account(id integer primary key, hotel_group_id default 2, hotel_id default 9, accnt integer, card_no text,
    biz_date text, ta_code text default '', ta_descript text default '', ta_descript_en text default '', pay numeric default 0,
    charge numeric default 0, times_pay integer default 0, times_charge integer default 0, ta_no text default '',
    ta_remark text default '', scan_no text default '', struck integer default 0, cashier integer, for_bill integer default 0, twin integer default 0, gen_date text, create_user text, create_datetime text);
create table card_freeze(id integer primary key, hotel_id default 9, accnt integer, amount numeric, expiry_date text, bill_no text,
    remark text, tag text default 'R', create_user text, create_datetime text);
-- Payments by phone, whether or not they are posted yet.
create table card_scan(id integer primary key, card_id integer, channel text, amount numeric, ta_code text, accnt integer, posted integer default 0,
    create_user text, gen_date text, paid_at text);
create table card_point(id integer primary key, hotel_group_id default 2, hotel_id default 9, card_no integer, biz_date text,
    produce numeric default 0, apply numeric default 0, src text default '', descript text, descript_en text, exchange_no text default '',
    remark text default '', create_user text, create_datetime text);
create table exchange_item(code text, descript text, descript_en text, point numeric);
insert into exchange_item values ('NIGHT', '免费房一晚', 'A Free Night', 6000), ('MUG', '湖畔马克杯', 'Lakeside Mug', 450.5);
insert into code_base(parent_code, code, descript, descript_en) values
('card_src', 'DESK', '总台', 'Front Desk'), ('card_src', 'WEB', '官网', 'Website'),
('exchangeChannel', 'DESK', '总台', 'Front Desk'), ('exchangeChannel', 'POST', '邮寄', 'By Post'),
('coupon_sales_type', 'SALE', '销售', 'Sale'), ('coupon_sales_type', 'GIFT', '赠送', 'Gift');

insert into card_account_master(card_id, tag, name) select inner_card_no, 'BASE', '主账户 Main Account' from member_card;
insert into card_account_master(card_id, tag, name, charge_pt)
select inner_card_no, 'TIMES', '水疗 Spa', 88
from member_card
where card_no = 'V80001';
insert into card_account(accnt, card_no, biz_date, ta_code, ta_descript, ta_descript_en, pay, gen_date, create_user,
                         create_datetime)
select a.id, c.card_no, datetime(biz_date, '-9 days'), '9000', '人民币现金', 'Cash', 800,
    datetime(biz_date, '-9 days', '+11 hours'), 'ZHOU', datetime(biz_date, '-9 days', '+11 hours')
from card_account_master a
join member_card c on c.inner_card_no = a.card_id, business_day
where a.tag = 'BASE' and c.is_account = 'T';
insert into card_account(accnt, card_no, biz_date, ta_code, ta_descript, ta_descript_en, times_pay, gen_date,
                         create_user, create_datetime)
select a.id, c.card_no, datetime(biz_date, '-9 days'), '9100', '银行卡', 'Bank Card', 10,
    datetime(biz_date, '-9 days', '+12 hours'), 'ZHOU', datetime(biz_date, '-9 days', '+12 hours')
from card_account_master a
join member_card c on c.inner_card_no = a.card_id, business_day
where a.tag = 'TIMES';
insert into card_point(card_no, biz_date, produce, src, descript, descript_en, create_user, create_datetime)
select inner_card_no, datetime(biz_date, '-20 days'), iif(card_no like 'M%', 900000, 9000), 'STAY', '住店积分', 'Stay',
    'ZHOU', datetime(biz_date, '-20 days', '+13 hours')
from member_card, business_day
where card_no like 'V8%' or card_no like 'M%';

create table coupon_type(id integer primary key, code text, descript text, descript_en text, kind text, days integer default 365, is_halt text default 'F');
insert into coupon_type(code, descript, descript_en, kind, is_halt) values ('BRK', '早餐券', 'Breakfast Coupon', 'MEAL', 'F'),
('SWIM', '泳池券', 'Pool Coupon', 'LEISURE', 'F'), ('OLD', '旧版早餐券', 'Former Breakfast Coupon', 'MEAL', 'T');
create table coupon_pack(id integer primary key, code text, descript text, descript_en text, price numeric, is_halt text default 'F');
create table coupon_pack_detail(id integer primary key, coupon_pack_code text, coupon_code text, quantity integer default 1,
    is_variable text default 'F', is_halt text default 'F');
insert into coupon_pack(code, descript, descript_en, price, is_halt) values ('WEEKEND', '周末礼包', 'Weekend Package', 168, 'F'),
('SPRING', '春季礼包', 'Spring Package', 99, 'T'), ('EMPTY', '新礼包', 'New Package', 50, 'F');
insert into coupon_pack_detail(coupon_pack_code, coupon_code, quantity) values ('WEEKEND', 'BRK', 2), ('WEEKEND', 'SWIM', 1), ('SPRING', 'SWIM', 1);
create table coupon(id integer primary key, card_id integer, coupon_code text, coupon_name text, coupon_no text, e_date text, used text,
    sta text default 'I', sale_card_no text default '', sale_card_mobile text default '', sale_card_email text default '',
    sale_hotel_id default 9, suit_cashier_point text default '', use_hotel_code text, use_master_id integer);
insert into coupon(card_id, coupon_code, coupon_name, coupon_no, e_date, sale_card_no)
select inner_card_no, 'BRK', '早餐券', 'C' || (7000 + inner_card_no), date_end, card_no
from member_card
where level = 'GLD';
