-- The salespeople. S03 works for another hotel of the group.
insert into sales_group(code, parent_code, descript, descript_en, leader, is_halt, is_group, list_order) values
('CORP', '', '企业组', 'Companies', '何静', 'F', 'F', 1), ('TRADE', '', '旅行社组', 'Travel Trade', '罗威', 'F', 'F', 2),
('LOCAL', 'CORP', '本地企业组', 'Local Companies', '何静', 'F', 'F', 3);
insert into sales_man(code, name, name2, sex, territory, mobile, phone, is_fulltime) values
('S01', '何静', 'He Jing', '2', 'L', '00000000301', '8301', 'T'), ('S02', '罗威', 'Luo Wei', '1', 'N', '00000000302', '8302', 'T'),
('S03', '姚远', 'Yao Yuan', '1', 'N', '00000000303', '8303', 'T');
insert into translate_table(catalog, code, descript, descript_en, is_halt)
select 'sales_man', code, name, name2, 'F'
from sales_man;
insert into sales_man_business(sales_man, sta, dept, sales_group) values ('S01', 'I', 'FO', 'CORP'), ('S02', 'I', 'FO', 'TRADE');
insert into sales_man_business(hotel_id, sales_man, sta, dept, sales_group) values (8, 'S03', 'I', 'FO', 'TRADE');

-- The budget: the items of the daily report and some more.
create table budget_item as
select code, descript, descript_en, iif(code = '2000', 'D', 'M') as target_code
from code_transaction
where arrange_code < '39';
insert into budget_enter(code, descript, descript_en, input_type, budget_date, parent_id, is_halt, level)
select 'VISITS', '拜访客户', 'Visits to Companies', 'M', strftime('%Y', biz_date), 0, 'F', 1 from business_day union all
select 'WALKS', '湖边导览人数', 'Guests on Lake Walks', 'D', strftime('%Y', biz_date), 0, 'F', 1 from business_day;
insert into budget(budget_date, category, item, target_code, value)
select (strftime('%Y', biz_date) + y.column1) || printf('%02d', m.column1), 'rep_jour', '1000', 'M',
    printf('%.2f', m.column2)
from business_day, (values (0), (1)) y,
    (values (1, 410000), (2, 380000), (3, 450000), (4, 470000), (5, 520000), (6, 560000), (7, 640000), (8, 660000),
     (9, 580000), (10, 620000), (11, 540000), (12, 650000)) m;

-- The marketing activities of the hotel group. The tag is the minimum number of nights.
insert into code_base(parent_code, code, descript, descript_en, list_order) values
('mktact_group', 'NIGHTS', '连住', 'More Nights', 1), ('mktact_group', 'SEASON', '四季', 'Seasons', 2);
insert into market_activity(code, code_group, descript, category, remark, begin_datetime, end_datetime,
                            hotel_lower_limit_per, hotel_upper_limit_per, sta, can_sign_up, can_edit_limit, tag)
select a.column1, a.column2, a.column3, a.column4, a.column5, datetime(biz_date, a.column6 || ' days'),
    datetime(biz_date, a.column7 || ' days'), a.column8, a.column9, a.column10, a.column11, a.column12, a.column13
from business_day,
    (values ('LONGER', 'NIGHTS', '连住优惠', '2', '住两晚以上享受优惠', -60, 300, '0.1', '0.5', 'I', 'T', 'T', '2'),
     ('WEEK', 'NIGHTS', '一周长住', '0', '住满七晚', -60, 300, '0.1', '0.29', 'I', 'T', 'T', '7'),
     ('LAKE', '', '湖畔周末', '1', '周末湖景房', -7, 60, '0.05', '0.3', 'I', 'T', 'T', '1'),
     ('SNOW', 'SEASON', '冬日赏雪', '2', '', -7, 45, '0.1', '0.3', 'I', 'F', 'F', '1'),
     ('BLOOM', 'SEASON', '春日花开', '2', '', 60, 120, '0.1', '0.3', 'R', 'T', 'T', '1'),
     ('LEAVES', 'SEASON', '秋叶', '1', '', -120, -30, '0.1', '0.3', 'I', 'F', 'T', '1')) a;
create table mktact_signup(id integer primary key, activity_code text, descript text, sign_up text, is_group text, create_user text,
    create_datetime text);
insert into mktact_signup(activity_code, descript, sign_up, is_group, create_user, create_datetime)
select 'LONGER', '连住优惠', 'T', 'F', 'ADMIN', datetime(biz_date, '-50 days') from business_day;
-- The log of all quota changes.
create table mktact_limit_log(id integer primary key);

-- Products on online platforms, and their settings for single days.
create table online_product as
select row_number() over (order by t.id, p.column1) as id, t.code || p.column1 as product_code,
    p.column2 as product_name, 'ROOM' as product_type, t.code as room_type, t.descript as room_descript, 'OTA' as ota,
    p.column4 as otas_text, p.column5 as pay_method, cast(strftime('%s', b.biz_date) as integer) * 1000 as modify_date
from room_type t, business_day b,
    (values ('A', '标准价', '', 'OTA,WEB,OTA', 'PRE'), ('B', '含双早', '', 'OTA', 'PRE'),
     ('C', '提前预订', '', 'OTA,WEB', 'CASH'), ('D', '不可取消', '', '', 'PRE')) p;
create table online_day(product_code text, day text, rooms integer, is_closed text, primary key(product_code, day));
insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('house', 'open_wechat_rmsum', 'T', 'MIVO', '网络渠道产品', 'Products of online channels'),
('hotel', 'websales_derby', 'on', 'MIVO', '网络销售', 'Online sales');
