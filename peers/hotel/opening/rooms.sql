-- Sixty rooms on six floors, their rates, and the companies that send guests.
create table business_day(biz_date text);
insert into business_day values (strftime('%Y-%m-%d 00:00:00', 'now', 'localtime'));

insert into room_type(code, descript, descript_en, descript_short, descript_short_en, rate) values
('SK', '标准大床房', 'Standard King', '标大', 'Std King', 388), ('ST', '标准双床房', 'Standard Twin', '标双', 'Std Twin', 388),
('DK', '湖景大床房', 'Lake View King', '湖景', 'Lake King', 488), ('FA', '家庭房', 'Family Room', '家庭', 'Family', 588),
('SU', '湖景套房', 'Lake View Suite', '套房', 'Suite', 888), ('AC', '无障碍房', 'Accessible Room', '无障碍', 'Accessible', 388);

create table code_room_class(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    descript_en text, is_halt text default 'F', list_order integer default 0);
insert into code_room_class(code, descript, descript_en) values ('N', '普通客房', 'Rooms'), ('S', '套房', 'Suites');
update room_type set rmclass = iif(code = 'SU', 'S', 'N'), code_type = '1', tag = 'K', is_group = 'F';

create table room_floor(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    descript_en text, is_halt text default 'F', list_order integer default 0);
insert into room_floor(code, descript, descript_en) values ('2', '2楼', 'Floor 2'), ('3', '3楼', 'Floor 3'),
('5', '5楼', 'Floor 5'), ('6', '6楼', 'Floor 6'), ('7', '7楼', 'Floor 7'), ('8', '8楼', 'Floor 8');

-- room_sta: R clean, D dirty, O out of order, S out of service.
create table room_no(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, code_inner text,
    building text, floor text, rmtype text, rmclass text default 'N', feature text default '', room_sta text default 'R',
    remark text default '', list_order integer default 0);
create unique index room_code on room_no(code);
with recursive door(n) as (select 1 union all select n + 1 from door where n < 10)
insert into room_no(code, code_inner, building, floor, rmtype, feature)
select f.code || printf('%02d', n), f.code || printf('%02d', n), iif(n > 6, 'B', 'A'), f.code,
    case when n < 4 then 'SK' when n < 7 then 'ST' when n < 9 then 'DK' when n = 9 then 'FA' when f.code = '2' then 'AC'
        else 'SU' end,
    case when n in (7, 8) then 'LAK,WIN' when n = 10 then iif(f.code = '2', 'ACC', 'LAK,BAL') else 'WIN' end
from room_floor f, door
order by f.code, n;
update room_type set quantity = (select count(*) from room_no r where r.rmtype = room_type.code);
insert into phone_extno(rmno, extno, extno_type) select code, '8' || code, 'A' from room_no;

-- The price of a rate code is a share of the room type's rate, and ten percent more on Friday and Saturday nights.
create table code_ratecode(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, category text,
    descript text, descript_en text, parent_code text default '', src text default '', market text default '',
    cms_code text default '', packages text default '', date_begin text, date_end text, share numeric,
    is_nego text default 'F', is_dayuse text default 'F', is_secret text default 'F', is_group text default 'F',
    remark text default '', is_halt text default 'F', list_order integer default 100, code_type text default '1');
insert into code_ratecode(code, category, descript, descript_en, market, packages, share) values
('RACK', 'R', '门市价', 'Rack Rate', 'WLK', '', 1), ('RACKB', 'R', '门市价含早', 'Rack Rate with Breakfast', 'WLK', 'BF1', 1.1),
('GROUP', 'G', '团队价', 'Group Rate', 'TOU', '', 0.7), ('CORP', 'C', '协议价', 'Company Rate', 'COR', 'BF1', 0.85),
('AGENT', 'A', '中介价', 'Agent Rate', 'OTA', '', 0.9), ('MEMB', 'M', '会员价', 'Member Rate', 'MEM', 'BF1', 0.88),
('MEMBB', 'M', '会员价含双早', 'Member Rate with Breakfasts', 'MEM', 'BF2', 0.95),
('PROMO', 'P', '湖畔特惠', 'Lakeside Special', 'WLK', '', 0.75), ('LONG', 'L', '长包价', 'Long-stay Rate', 'LON', '', 0.6),
('FREE', 'O', '免费房', 'Complimentary', 'FRE', '', 0), ('DAY', 'T', '钟点房', 'Day Use', 'DAY', '', 0.35);
update code_ratecode set is_dayuse = iif(category = 'T', 'T', 'F'), list_order = id * 10;
update code_ratecode set date_begin = (select datetime(biz_date, '-1 year') from business_day),
    date_end = (select datetime(biz_date, '+2 years') from business_day);

-- Prices that a user has entered. They replace the calculated prices.
create table set_price(code text, rmtype text, date text, rate1 numeric);
create index set_price_day on set_price(code, rmtype, date);

create view code_ratecode_detail as
with recursive day(date) as (
    select datetime(biz_date, '-60 days') from business_day
    union all
    select datetime(date, '+1 day') from day
    where date < (select datetime(biz_date, '+400 days') from business_day))
select c.hotel_group_id, c.hotel_id, c.code, c.category, t.code as rmtype, day.date,
    coalesce(p.rate1, round(t.rate * c.share * iif(find_in_set(strftime('%w', day.date), '5,6'), 1.1, 1))) as rate1,
    iif(p.rate1 is null, '', '0x2B69D2') as rate_color, c.market, c.src, c.packages
from code_ratecode c, room_type t, day
left join set_price p on p.code = c.code and p.rmtype = t.code and p.date = day.date
where p.rate1 is not null or c.share is not null;

-- Day use: the rate code's share of the price for four hours, then a fifth of it for each further hour.
insert into room_dayuse_define(rate_code, rm_type, base_hour, base_rate, unit_hour, unit_rate, max_hour, open_time,
                               is_halt)
select c.code, t.code, 4, round(t.rate * c.share), 1, round(t.rate * c.share / 5), 8, '00:00-23:59', 'F'
from code_ratecode c, room_type t
where c.is_dayuse = 'T';

-- These rate codes belong to the hotel group. The hotel can't change the rate codes for members.
create table group_ratecode as select 'AGENT' as code union select 'MEMB' union select 'MEMBB';
update code_ratecode set is_group = 'T' where code in ('MEMB', 'MEMBB');

insert into code_ratecode_detail_adjust(name, hotel_range, ratecodes, rmtypes, begin_date, end_date, w5, w5_value, w6,
                                        w6_value, is_group, is_audit, create_user, create_datetime)
select '集团暑期', '', 'MEMB,MEMBB', 'SK,ST', datetime(biz_date, '+20 days'), datetime(biz_date, '+50 days'), 'x', '0.90',
    'x', '0.90', 'T', 'F', 'GROUP', biz_date
from business_day;

insert into code_package(code, descript, descript_en, ta_code, amount, is_halt) values
('BF1', '单早', 'One Breakfast', '2000', '38', 'F'), ('BF2', '双早', 'Two Breakfasts', '2000', '76', 'F'),
('PKG', '停车', 'Parking', '3030', '20', 'F');

create table code_rsv_type(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    descript_en text, is_halt text default 'F', list_order integer default 0);
insert into code_rsv_type(code, descript, descript_en) values
('A', '非担保', 'Not Guaranteed'), ('G', '担保', 'Guaranteed'), ('D', '已付押金', 'Deposit Paid'), ('T', '待定', 'Tentative');

insert into code_cms(code, descript, descript_en, period_mode, rmtype_mode, date_begin, date_end, is_nego, is_halt)
select c.column1, c.column2, c.column3, 'N', 'T', datetime(biz_date, '-100 days'), datetime(biz_date, '+265 days'), 'F',
    'F'
from business_day, (values ('C10', '一成佣金', 'Ten per Cent'), ('C15', '一成半佣金', 'Fifteen per Cent')) c;
insert into code_cms_detail(cmscode, rmtype, inhse_mode, rmrate_mode, dayuse_mode, is_inc_srv, is_inc_pkg, rate,
                            is_halt)
select c.code, t.code, '0', '0', 'TF', 'F', 'F', iif(c.code = 'C10', 0.1, 0.15), 'F'
from code_cms c, room_type t;

-- sys_cat: C company, A travel agent, S booking centre.
insert into company_base(id, name, name2, phone, linkman1) values
(1, '青禾软件', 'Green Grain Software', '000-5550201', '马晨'), (2, '北岸机械', 'North Shore Machinery', '000-5550202', '高原'),
(3, '白鹭旅行社', 'White Egret Travel', '000-5550203', '宋雨'), (4, '四季旅行社', 'All Seasons Travel', '000-5550204', '唐宁'),
(5, '好眠订房网', 'Sleep Well Booking', '000-5550205', ''), (6, '半岛会展', 'Peninsula Events', '000-5550206', '方圆');
insert into company_type(id, company_id, sys_cat, saleman, code1, code3, market, src)
select id, id, substr('CCAASC', id, 1), iif(id % 2, 'S01', 'S02'),
    case substr('CCAASC', id, 1) when 'C' then 'CORP' when 'A' then 'GROUP' else 'AGENT' end, '',
    case substr('CCAASC', id, 1) when 'C' then 'COR' when 'A' then 'TOU' else 'OTA' end,
    case substr('CCAASC', id, 1) when 'C' then 'SAL' else 'AGT' end
from company_base;
-- A company that only the hotel group knows.
insert into company_base(id, hotel_id, name, name2, phone, linkman1) values (7, 0, '云岭航空', 'Cloud Ridge Airlines', '000-5550207', '叶青');
insert into company_type(id, hotel_id, company_id, sys_cat, saleman, code1, code3, market, src) values (7, 0, 7, 'C', 'S01', 'CORP', '', 'COR', 'SAL');
insert into sys_help(code, translate_sql)
values ('searchCompanyProfile', 'select name from company_base where id in (#TRANSLATE_CODE#)');
create table code_hotel_select_detail(hotel_group_id, hotel_id, code text, hotel_value text);

insert into translate_table(catalog, code, descript, descript_en, is_halt)
select 'room_type', code, descript, descript_en, 'F' from room_type union all
select 'rate_code', code, descript, descript_en, 'F' from code_ratecode union all
select 'code_rsv_type', code, descript, descript_en, 'F' from code_rsv_type union all
select 'code_cms', code, descript, descript_en, 'F' from code_cms union all
select 'company_base', id, name, name2, 'F' from company_base;

-- The colours and names of the room states on the room board.
create table room_sta_class as select 1 as id, 2 as hotel_group_id, 9 as hotel_id, '标准' as room_sta_name,
    '0x5E9A3A' as clean_top, '0x5E9A3A' as clean_bottom, '空净' as clean_name,
    '0xD9A441' as dirty_top, '0xD9A441' as dirty_bottom, '空脏' as dirty_name,
    '0x2F6FDB' as in_clean_room_top, '0x2F6FDB' as in_clean_room_bottom, '住净' as in_clean_name,
    '0x7A5CC2' as in_dirty_top, '0x7A5CC2' as in_dirty_bottom, '住脏' as in_dirty_name,
    '0x9AA3AE' as maintenance_top, '0x9AA3AE' as maintenance_bottom, '维修' as maintenance_name,
    '0x5F6B7A' as lock_top, '0x5F6B7A' as lock_bottom, '锁房' as lock_name,
    'T' as is_floor, 'T' as is_name, 'F' as is_column, 'code' as order_by_sql, 'code' as order_by_column,
    80 as width, 56 as height, '13' as l_lbl_size, '13' as r_lbl_size, 0 as floor_vgap;

-- Rooms that are out of use for some days, and rooms that are blocked for a short time.
-- kind: OOO out of order, OS out of service.
create table room_out(id integer primary key, rmno text, begin_date text, end_date text, kind text, reason text, remark text);
create table room_tmp(rmno text primary key, reason text, remark text);
create table code_room_tmp(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    descript_en text, belong_dept text);
insert into code_room_tmp(code, descript, descript_en, belong_dept) values ('01', '留给贵宾', 'Kept for a VIP', 'F'),
('02', '看房', 'Shown to Guests', 'G'), ('11', '深度清洁', 'Deep Cleaning', 'H');
