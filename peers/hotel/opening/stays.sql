-- Stays and reservations, relative to the business date.
-- sta: R reserved, I in house, S or T left with an open account, O checked out, X cancelled, N no-show, D deleted.
-- rsv_class: F ordinary, D day use, G group, H house account.
create table master_base(id integer primary key, hotel_group_id default 2, hotel_id default 9, rsv_id integer default 0,
    master_id integer default 0, rsv_src_id integer default 0, grp_accnt integer default 0, link_id integer default 0,
    is_resrv text default 'F', is_walkin text default 'F', rsv_class text default 'F', biz_date text, sta text, rmtype text,
    rmno text default '', rmnum integer default 1, arr text, dep text, cutoff_date text, adult integer default 1,
    children integer default 0, rack_rate numeric default 0, nego_rate numeric default 0, real_rate numeric default 0,
    ratecode text, ratecode_category text, market text, src text, channel text, packages text default '',
    rsv_type text default '', member_no text default '', inner_card_id integer, promotion text default '', company_id integer default 0, agent_id integer default 0, source_id integer default 0,
    charge numeric default 0, pay numeric default 0, credit numeric default 0, rsv_no text default '', rsv_man text default '',
    mobile text default '', remark text default '', is_secret text default '0',
    extra_flag text default '000000000000000000000000000000', create_user text default '', create_datetime text,
    modify_user text default '', modify_datetime text, crs_no text default '', tour_no text default '', locked text default 'F',
    due_arr text, -- the date for which an arrived guest was expected
    master_rsv_src_id integer default 0);
create index stay_in on master_base(rmno, sta);
create index stay_with on master_base(master_id);
create index stay_of on master_base(rsv_id);
create index stay_linked on master_base(link_id);
create table master_guest(id integer primary key, hotel_group_id default 2, hotel_id default 9, profile_type text
    default 'GUEST', profile_id integer default 0, name text, name2 text default '', name_combine text default '', sex text,
    birth text, race text default 'HA', nation text default 'CN', country text default 'CN', id_code text default '01',
    id_no text default '', mobile text default '', vip text default '0', remark text default '');
-- close_flag: B settled, C cancelled out. act_flag: C reversal, CO reversed, LT transferred. trans_flag: TO or FM another
-- account.
create table account(id integer primary key, hotel_group_id default 2, hotel_id default 9, accnt integer, subaccnt integer
    default 0, rmno text, biz_date text, gen_date text, ta_code text, ta_descript text, ta_descript_en text, arrange_code text,
    quantity integer default 1, charge numeric default 0, pay numeric default 0, cashier integer default 1, ta_no text
    default '', ta_remark text default '', close_flag text default '', close_id integer, act_flag text default '',
    trans_flag text default '', trans_accnt integer, create_user text default '', create_datetime text, modify_datetime text,
    article_code text default '');
create index account_of on account(accnt);
-- tag: R reserved, O charged, X released.
create table accredit(id integer primary key, hotel_group_id default 2, hotel_id default 9, accnt integer,
    accnt_type text default 'F', ta_code text, card_no text, amount numeric default 0, amount_use numeric default 0, tag text default 'R');
create table fixed_charge(id integer primary key, hotel_group_id default 2, hotel_id default 9, accnt_type text, accnt integer,
    ta_code text, amount numeric, quantity numeric default 1, begin_datetime text, end_datetime text, charged_on text);
create table master_stalog(id integer primary key);
create table master_sub(id integer primary key, web_from text, web_class text);
create table rsv_rate(id integer primary key, hotel_group_id default 2, hotel_id default 9, master_id integer, rsv_src_id integer,
    rmtype text, rmno text, rsv_date text, rmnum text default '1', ratecode text, nego_rate text, real_rate text,
    type text default 'RMFEE');

create temp table family_name(i integer primary key, zh, en);
insert into family_name values (0, '王', 'Wang'), (1, '李', 'Li'), (2, '张', 'Zhang'), (3, '刘', 'Liu'), (4, '杨', 'Yang'),
(5, '赵', 'Zhao'), (6, '黄', 'Huang'), (7, '徐', 'Xu'), (8, '孙', 'Sun'), (9, '胡', 'Hu'), (10, '郭', 'Guo');
create temp table first_name(i integer primary key, zh, en, sex);
insert into first_name values (0, '小雨', 'Xiaoyu', '2'), (1, '建国', 'Jianguo', '1'), (2, '思远', 'Siyuan', '1'),
(3, '佳怡', 'Jiayi', '2'), (4, '明', 'Ming', '1'), (5, '秋月', 'Qiuyue', '2'), (6, '子轩', 'Zixuan', '1');
create temp table foreign_guest(i integer primary key, name, sex, nation);
insert into foreign_guest values (5, 'Anna Lindqvist', '2', 'SE'), (11, 'Patrick O''Brien', '1', 'GB'),
(23, 'Sandra Taylor', '2', 'US'), (31, 'Kim Minji', '2', 'KR'), (52, 'Marc Dubois', '1', 'FR');

-- Plans the state of each of the sixty rooms. 34 are occupied, and the guests of 8 have left today. 2 are out of order,
-- 1 is out of service, and 4 are reserved for today.
create temp table room_plan as
with room as (select r.*, row_number() over (order by r.code) - 1 as n from room_no r)
select n, code, rmtype, (n * 7) % 60 as k, (n * 7) % 4 as past, (n * 7) % 3 + iif((n * 7) % 4, 0, 1) as left from room;
update room_no set room_sta = case when k in (42, 43) then 'O' when k = 44 then 'S'
    when k between 34 and 41 or k % 5 = 1 then 'D' else 'R' end
from room_plan
where room_plan.code = room_no.code;

insert into master_base(id, master_id, sta, rmtype, rmno, arr, dep, ratecode, is_walkin, is_resrv)
select 10001 + n, 10001 + n, case when k < 34 then 'I' when k = 41 then 'S' when k < 41 then 'O' else 'R' end, rmtype,
    code,
    case when k >= 45 then datetime(biz_date, '+' || (14 + k % 6) || ' hours')
        when k < 34 and past = 0
            then max(datetime(biz_date, '+1 minute'), datetime('now', 'localtime', (-9 * k) || ' minutes'))
        else datetime(biz_date, -max(past, 1) || ' days', '+' || (13 + k % 8) || ' hours') end,
    case when k >= 45 then datetime(biz_date, (1 + k % 3) || ' days', '+12 hours')
        when k >= 34 then datetime(biz_date, '+' || (7 + k % 5) || ' hours')
        else datetime(biz_date, left || ' days', '+12 hours') end,
    case when k % 6 = 1 then 'CORP' when k % 6 = 2 then 'AGENT' when k % 6 = 3 then 'MEMB' when k % 6 = 4 then 'PROMO'
        else 'RACK' end,
    iif(k < 20, 'T', 'F'), iif(k < 20, 'F', 'T')
from room_plan, business_day
where k < 42 or k between 45 and 48;

-- Reservations without a room: some for today, one for a group of five, and others for the next weeks.
with recursive later(n) as (select 0 union all select n + 1 from later where n < 23)
insert into master_base(id, sta, rmtype, rmnum, arr, dep, ratecode, rsv_class, is_resrv, rsv_man, mobile, cutoff_date)
select 10101 + n, 'R', case n % 5 when 0 then 'ST' when 1 then 'DK' when 2 then 'FA' else 'SK' end, iif(n = 7, 5, 1),
    datetime(biz_date, iif(n < 8, 0, n - 7) || ' days', '+' || (14 + n % 5) || ' hours'),
    datetime(biz_date, (iif(n < 8, 0, n - 7) + 1 + n % 4) || ' days', '+12 hours'),
    iif(n = 7, 'GROUP', iif(n % 3, 'RACK', 'AGENT')), iif(n = 7, 'G', 'F'), 'T', '', '',
    datetime(biz_date, iif(n < 8, 0, n - 7) || ' days', '+20 hours')
from later, business_day;
update master_base set rsv_id = id, master_id = id where sta = RESERVED and rmno = '';

update master_base set biz_date = date(arr) || ' 00:00:00', create_datetime = arr, create_user = 'LIN',
    rsv_type = iif(is_resrv = 'T', 'A', ''), channel = iif(is_resrv = 'T', 'PHO', 'FO'),
    rsv_no = iif(is_resrv = 'T', 'R' || id, '');
update master_base set ratecode_category = c.category, market = c.market, packages = c.packages,
    src = case when c.category in ('G', 'A') then 'AGT' when c.category = 'C' then 'SAL' when is_resrv = 'T' then 'TEL'
        else 'WI' end,
    company_id = iif(c.category = 'C', 1 + master_base.id % 2, 0), agent_id = iif(c.category = 'G', 3, 0),
    source_id = iif(c.category = 'A', 5, 0), member_no = iif(c.category = 'M', 'M' || master_base.id, ''),
    promotion = iif(c.category = 'P', 'LAKE', ''), rack_rate = t.rate, nego_rate = round(t.rate * c.share),
    real_rate = round(t.rate * c.share)
from code_ratecode c, room_type t
where c.code = master_base.ratecode and t.code = master_base.rmtype;

-- Reservations with external data: of the booking centre, a marketplace and a travel portal. One is locked; two belong to a tour.
update master_base set crs_no = 'C' || id where id = 10109;
insert into master_sub(id, web_from, web_class) values (10110, 'MARKET', 'TAOBAO_FACE'), (10111, 'HRS', '8TP');
update master_base set locked = 'T' where id = 10112;
update master_base set tour_no = 'LAKES' where id in (10113, 10114);

-- Each stay that is expected in a room also has a reservation, which has no room left to assign.
create temp table room_reservation as select * from master_base where sta = RESERVED and rmno <> '';
update room_reservation set rsv_id = id, id = 10091 + rowid, rmno = '';
insert into master_base select * from room_reservation;
update master_base set rsv_id = b.id, master_rsv_src_id = 500000 + b.id
from room_reservation b
where b.rsv_id = master_base.id;
update master_base set rsv_id = id, master_id = id where id in (select id from room_reservation);

-- The blocks of reservations: rooms of a type for the same dates. Their ids differ from those of all stays.
create table rsv_src(id integer primary key, hotel_group_id default 2, hotel_id default 9, accnt integer, rmtype text,
    up_rmtype text default '', rmnum integer, arr_date text, dep_date text, rsv_arr_date text, rsv_dep_date text, adult integer
    default 1, rack_rate numeric, nego_rate numeric, real_rate numeric, ratecode text, ratecode_category text, packages text);
insert into rsv_src(id, accnt, rmtype, rmnum, arr_date, dep_date, rsv_arr_date, rsv_dep_date, rack_rate, nego_rate,
                    real_rate, ratecode, ratecode_category, packages)
select 500000 + id, id, rmtype, iif(id in (select id from room_reservation), 0, rmnum), date(arr) || ' 00:00:00',
    date(dep) || ' 00:00:00', arr, dep, rack_rate, nego_rate, real_rate, ratecode, ratecode_category, packages
from master_base
where rsv_id = id;

-- The prices of each night, for stays with a room and for blocks.
update master_base set rsv_src_id = id where rsv_id <> id;
create temp table price as select code, rmtype, date, rate1 from code_ratecode_detail;
create index temp.price_day on price(code, rmtype, date);
insert into rsv_rate(master_id, rsv_src_id, rmtype, rmno, rsv_date, ratecode, nego_rate, real_rate)
select b.master_id, b.id, b.rmtype, b.rmno, p.date, b.ratecode, printf('%.14g', p.rate1), printf('%.14g', p.rate1)
from (select id as master_id, id, rmtype, rmno, ratecode, arr, dep
      from master_base
      where sta in (IN_HOUSE, RESERVED) and rsv_id <> id
      union all select accnt, id, rmtype, '', ratecode, rsv_arr_date, rsv_dep_date from rsv_src) b
join price p on p.code = b.ratecode and p.rmtype = b.rmtype and p.date >= date(b.arr) and p.date < date(b.dep);

-- ID numbers begin with a region that doesn't exist, and end with the correct check digit.
insert into master_guest(id, name, name2, name_combine, sex, birth, nation, country, id_code, id_no, mobile, vip)
select m.account, coalesce(a.name, f.zh || g.zh), iif(a.name is null, f.en || ' ' || g.en, ''),
    coalesce(a.name, f.zh || g.zh), coalesce(a.sex, g.sex),
    date('1960-01-15', (m.id % 45) || ' years', (m.id * 13 % 340) || ' days') || ' 00:00:00', coalesce(a.nation, 'CN'),
    coalesce(a.nation, 'CN'), iif(a.name is null, '01', '02'),
    iif(a.name is null,
        '990101' || strftime('%Y%m%d', '1960-01-15', (m.id % 45) || ' years', (m.id * 13 % 340) || ' days') ||
            printf('%02d', m.id % 100) || iif(g.sex = '1', '1', '2'),
        'P' || (5000000 + m.id)),
    '139' || printf('%08d', m.id), iif(m.id % 17 = 0, '2', '0')
from (select m.id as account, coalesce(b.rsv_id, m.id) as id
      from master_base m
      left join room_reservation b on b.id = m.id) m
left join foreign_guest a on a.i = m.id % 100, family_name f, first_name g
where f.i = m.id % 11 and g.i = m.id % 7;
update master_guest set id_no = id_no ||
    substr('10X98765432',
           (substr(id_no, 1, 1) * 7 + substr(id_no, 2, 1) * 9 + substr(id_no, 3, 1) * 10 + substr(id_no, 4, 1) * 5 +
            substr(id_no, 5, 1) * 8 + substr(id_no, 6, 1) * 4 + substr(id_no, 7, 1) * 2 + substr(id_no, 8, 1) +
            substr(id_no, 9, 1) * 6 + substr(id_no, 10, 1) * 3 + substr(id_no, 11, 1) * 7 + substr(id_no, 12, 1) * 9 +
            substr(id_no, 13, 1) * 10 + substr(id_no, 14, 1) * 5 + substr(id_no, 15, 1) * 8 + substr(id_no, 16, 1) * 4 +
            substr(id_no, 17, 1) * 2) % 11 + 1,
           1)
where id_code = '01';
update master_base set rsv_man = g.name, mobile = g.mobile
from master_guest g
where g.id = master_base.id and is_resrv = 'T';

-- A company that pays for its guests' rooms once a month.
insert into master_base(id, master_id, sta, rsv_class, arr, dep, biz_date, create_user)
select 10090, 10090, 'I', 'H', datetime(biz_date, '-30 days'), datetime(biz_date, '300 days'), biz_date, 'LIN'
from business_day;
insert into master_guest(id, name, name_combine, sex) values (10090, '晨光科技', 'Morning Light Technology', '0');

-- A deposit on arrival, the room charge of each past night, and the minibar.
insert into account(accnt, gen_date, ta_code, pay, create_user)
select id, arr, iif(id % 3, '9000', '9100'), 500 * (1 + id % 2), 'LIN'
from master_base
where sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN) and rsv_class <> HOUSE_ACCOUNT;
with recursive night(n) as (select 0 union all select n + 1 from night where n < 6)
insert into account(accnt, gen_date, ta_code, charge, create_user)
select id, datetime(date(arr), n || ' days', '+23 hours', '+50 minutes'), '1000', real_rate, 'CHEN'
from master_base, night, business_day
where sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN) and rsv_class <> HOUSE_ACCOUNT and datetime(date(arr), n || ' days') < business_day.biz_date;
insert into account(accnt, gen_date, ta_code, charge, create_user)
select id, datetime(arr, '+3 hours'), '2020', 8 + id % 5 * 5, 'LIN'
from master_base
where sta in (IN_HOUSE, CHECKED_OUT) and id % 4 = 0 and rsv_class <> HOUSE_ACCOUNT;
-- Two linked rooms, of which the first pays for the other's minibar. Soon after midnight many guests have the same arrival time.
create temp table linked_pair as
select min(id) as payer, max(id) as other
from (select id from master_base
      join room_plan on code = rmno
      where sta = IN_HOUSE and master_id = id
      order by arr desc, k limit 2);
update master_base set link_id = payer from linked_pair where id in (payer, other);
-- A third room is linked with them.
update master_base set link_id = payer
from linked_pair
where id = (select id from master_base
            join room_plan on code = rmno
            where sta = IN_HOUSE and master_id = id and link_id = 0
            order by arr desc, k limit 1);
insert into account(accnt, gen_date, ta_code, charge, act_flag, trans_flag, trans_accnt, close_flag, create_user)
select other, arr, '2020', 45, 'LT', 'TO', payer, 'C', 'LIN' from linked_pair, master_base where id = other union all
select other, arr, '2020', -45, 'LT', 'TO', payer, 'C', 'LIN' from linked_pair, master_base where id = other union all
select payer, arr, '2020', 45, 'LT', 'FM', other, '', 'LIN' from linked_pair, master_base where id = other;
-- All guests who have left have settled their folios, except for one.
insert into account(accnt, gen_date, ta_code, pay, create_user)
select m.id, m.dep, iif(sum(a.charge) > sum(a.pay), '9000', '9001'), sum(a.charge) - sum(a.pay), 'CHEN'
from master_base m
join account a on a.accnt = m.id
where m.sta = CHECKED_OUT
group by m.id;
update account set rmno = m.rmno from master_base m where m.id = account.accnt;
update account set biz_date = date(gen_date) || ' 00:00:00', create_datetime = gen_date,
    cashier = iif(strftime('%H', gen_date) < '06', 4, (strftime('%H', gen_date) + 2) / 8), ta_descript = t.descript,
    ta_descript_en = t.descript_en, arrange_code = t.arrange_code
from code_transaction t
where t.code = account.ta_code;
update master_base set charge = a.charge, pay = a.pay
from (select accnt, sum(charge) as charge, sum(pay) as pay from account group by accnt) a
where a.accnt = master_base.id;
-- The check-outs: `close_id` is the number of the settlement, or 0 if the guest left without paying. `sta` and `dep`
-- are the status and the departure date before the check-out.
create table departure(close_id integer, accnt integer, sta text, dep text);
insert into departure
select row_number() over (order by dep), id, 'I', date(dep) || ' 12:00:00'
from master_base
where sta = CHECKED_OUT;
update account set close_flag = SETTLED, close_id = d.close_id, modify_datetime = m.dep
from departure d
join master_base m on m.id = d.accnt
where d.accnt = account.accnt;
-- Rooms that were cancelled or marked as no-shows together with their reservation.
create table cancelled_room(rsv_id integer, id integer);

-- A marketplace guarantees the payment of one guest.
insert into master_sub(id, web_class) select id, 'TAOBAO_FACE' from master_base where sta = IN_HOUSE and master_id = id and
    link_id = 0 and rsv_class = ORDINARY order by dep desc, id limit 1;

create table card_slip(sign text, close_id integer, line integer);
create table cancelled_card_payment(id text);

-- Users with an open shift, and its number.
create table open_cashier(user_code text primary key, cashier text);
insert into open_cashier values ('LIN', '1'), ('CHEN', '2'), ('ZHOU', '1');
create table checked_in_police_record(id integer primary key);
create table police_report(id integer primary key, bizpoint text, accnt integer, create_datetime text);

-- Requests to housekeeping: rooms of departing guests, one for an arrival, and one for a waiting guest.
insert into room_check(check_type, sta, rmno, accnt, create_user, create_datetime)
select 'CO', '0', rmno, id, 'LIN', datetime('now', 'localtime', (-4 * (row_number() over (order by id))) || ' minutes')
from master_base where sta = IN_HOUSE and date(dep) <= date('now', 'localtime') order by id limit 3;
insert into room_check(check_type, sta, rmno, accnt, create_user, create_datetime, remark_ask)
select iif(n = 1, 'CI', 'QR'), iif(n = 1, '0', 'I'), rmno, id, 'LIN', datetime('now', 'localtime', '-2 minutes'),
    iif(n = 1, '贵宾', '客人在等')
from (select rmno, id, row_number() over (order by id) as n from master_base where sta = RESERVED and rmno <> '')
where n <= 2;
update room_check set create_datetime2 = create_datetime;
