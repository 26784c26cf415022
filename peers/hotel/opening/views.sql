-- The views are created again at each start, so that they match the program and not the database file.

-- The calendar day and the business date. They differ between midnight and the night audit.
drop view if exists today;
create view today as select strftime('%Y-%m-%d 00:00:00', 'now', 'localtime') as day, biz_date from business_day;

-- The transaction codes for nights and breakfasts.
drop view if exists usual_code;
create view usual_code as
select set_value as room, (select min(code) from code_transaction where category_code = 'FB') as breakfast
from sys_option
where catalog = 'audit' and item = 'ta_code_for_room_fee';

-- The rows of the front-desk lists: a row for each stay, and one for each reservation with rooms that have neither a
-- number nor a guest yet. The latter has the date of the next arrival. A group always has a row. If all guests of a
-- reservation have left, but its balance isn't settled, it has a row, too.
drop view if exists front_desk;
create view front_desk as
select m.id as accnt, m.rsv_id, iif(m.rsv_id = m.id, r.id, m.rsv_src_id) as rsv_src_id, m.rsv_no,
    iif(unsettled.id is null, m.sta, LEFT_ACCOUNT_OPEN) as sta, m.rsv_class,
    iif(m.rsv_id = m.id, 'reserve', 'master') as rsv_type,
    coalesce(r.arr, m.arr) as arr, m.dep, m.cutoff_date as keep_time, m.rmno,
    iif(m.rsv_id = m.id, coalesce(r.rmnum, 0), m.rmnum) as rmnum, m.rmnum as rooms, m.rmtype, m.rmtype as rm_type,
    m.adult, m.real_rate, m.charge, m.pay, g.name as username, g.name, g.name2, g.sex, g.vip, g.id_no,
    -- The name and the telephone number of the person who has made the reservation may only be stored there.
    coalesce(nullif(m.rsv_man, ''), (select name from master_guest where id = m.rsv_id), '') as rsv_man,
    coalesce(nullif(m.mobile, ''), nullif(g.mobile, ''), (select mobile from master_guest where id = m.rsv_id),
             '') as mobile,
    m.market, m.src, m.channel, m.ratecode as rate_code, m.ratecode_category, m.crs_no, m.remark, m.company_id,
    b.name as company_name, iif(m.is_secret in ('', 'F'), '0', m.is_secret) as is_secret,
    iif(m.link_id > 0, (select count(*) from master_base l where l.link_id = m.link_id), 0) as link_count
from master_base m
left join master_guest g on g.id = m.id
left join company_base b on b.id = max(m.company_id, m.agent_id, m.source_id)
left join (select accnt, min(id) as id, sum(rmnum) as rmnum, min(rsv_arr_date) as arr
           from rsv_src
           where rmnum > 0
           group by accnt) r
    on r.accnt = m.id and m.rsv_id = m.id
left join (select id from master_base b
           where sta = RESERVED and rsv_id = id and charge <> pay and
               not exists (select 1 from rsv_src where accnt = b.id and rmnum > 0) and
               exists (select 1 from master_base where rsv_id = b.id and sta in DEPARTED) and
               not exists (select 1 from master_base
                           where rsv_id = b.id and id <> b.id and sta in (RESERVED, IN_HOUSE))) unsettled
    on unsettled.id = m.id
where m.rsv_id <> m.id or m.sta <> RESERVED or r.id > 0 or unsettled.id > 0 or m.rsv_class = GROUP_RESERVATION;

-- The folios that are displayed with that of an account: the rooms of a reservation, the current members of a group, or
-- linked rooms.
drop view if exists party;
create view party as
select m.id as accnt, l.id, m.rsv_id <> m.id and l.id <> m.id as is_linked
from master_base m
join master_base l on l.id = m.id or
    iif(m.rsv_id = m.id, l.grp_accnt = m.id or (l.rsv_id = m.id and m.rsv_class <> GROUP_RESERVATION),
        l.link_id > 0 and l.link_id = m.link_id);

-- Each room with its state, its main guest, and its slice in the charts of room states: 0 out of order, 1 occupied and
-- dirty, 2 occupied and clean, 3 vacant and dirty, 4 vacant and clean.
drop view if exists room_now;
create view room_now as
select *,
    case when room_sta in (OUT_OF_ORDER, OUT_OF_SERVICE) then 0 when occ_sta = OCCUPIED then iif(room_sta = DIRTY, 1, 2)
        else iif(room_sta = DIRTY, 3, 4) end as slice
from (select r.*, m.id as accnt, iif(m.id is null, 'V', 'O') as occ_sta, t.descript as type_descript,
          t.descript_short_en as type_short_en
      from room_no r
      join room_type t on t.code = r.rmtype
      left join master_base m on m.rmno = r.code and m.sta = IN_HOUSE and m.master_id = m.id);

-- Guests who share a room may have different dates. The room is occupied from the first arrival to the last departure.
-- "until" is the last departure of the guests who are in the room now.
drop view if exists room_stay;
create view room_stay as
select master_id as id, min(sta) as sta, min(arr) as arr, max(dep) as dep, max(iif(sta = IN_HOUSE, dep, null)) as until,
    sum(adult) as adult
from master_base
where sta in (IN_HOUSE, RESERVED) and coalesce(rsv_id, 0) <> id
group by 1;

-- The sold rooms: those that are only counted in a block, and those with a stay.
drop view if exists sold_room;
create view sold_room as
select b.rmtype, b.rmnum, b.rsv_arr_date as arr, b.rsv_dep_date as dep, m.sta, b.adult, b.real_rate, b.ratecode,
    m.channel, m.mktact_code
from rsv_src b
join master_base m on m.id = b.accnt
where m.sta = RESERVED and b.rmnum > 0
union all
select m.rmtype, 1, r.arr, r.dep, r.sta, r.adult, m.real_rate, m.ratecode, m.channel, m.mktact_code
from room_stay r
join master_base m on m.id = r.id
where m.rsv_class <> HOUSE_ACCOUNT;
-- The number of rooms of each type and night, and the overbooking limit.
drop view if exists type_night;
create view type_night as
with recursive night(day) as (
    select date(biz_date, '-7 days') from business_day
    union all
    select date(day, '+1 day') from night where day < (select date(biz_date, '+400 days') from business_day))
select t.code as rmtype, n.day, (select count(*) from room_no r where r.rmtype = t.code) as total,
    (select count(*) from room_no r
     where r.rmtype = t.code and
         iif(r.code in (select rmno from room_out),
             r.code in (select rmno from room_out where n.day between date(begin_date) and date(end_date)),
             r.room_sta in (OUT_OF_ORDER, OUT_OF_SERVICE))) as blocked,
    (select coalesce(sum(rmnum), 0) from sold_room s
     where s.rmtype = t.code and date(s.arr) <= n.day and date(s.dep) > n.day) as sold,
    coalesce(l.overbook_num, t.over_quan, 0) as over
from room_type t
join night n
left join rsv_limit l on l.rmtype = t.code and l.occ_date = n.day
where t.is_halt = 'F';
-- The rooms that can still be sold. The whole hotel may have an overbooking limit, too.
drop view if exists free_room;
create view free_room as
select *, total - blocked - sold as free,
    iif(is_controlled = 'T',
        min(total - blocked - sold + over,
            number + (select sum(h.total - h.blocked - h.sold) from type_night h where h.day = n.day)),
        total - blocked - sold + over) as sellable
from type_night n, house_limit;

-- Stays and blocks, which both have a price for each night. A guest who arrives after midnight also pays for the night
-- before, if it was reserved. The text '9' is later than all dates.
drop view if exists priced_unit;
create view priced_unit as
select m.id, m.id as master_id, m.rmtype, coalesce(nullif(m.up_rmtype, ''), m.rmtype) as paid_rmtype, m.rmno,
    m.ratecode, m.real_rate, m.mktact_code,
    iif(r.sta = IN_HOUSE,
        (select min(date(r.arr), coalesce(date(min(rsv_date)), '9')) from rsv_rate where rsv_src_id = m.id),
        date(r.arr)) as arr,
    date(r.dep) as dep
from room_stay r
join master_base m on m.id = r.id
union all
select b.id, b.accnt, b.rmtype, coalesce(nullif(b.up_rmtype, ''), b.rmtype), '', b.ratecode, b.real_rate,
    m.mktact_code, date(b.rsv_arr_date), date(b.rsv_dep_date)
from rsv_src b
join master_base m on m.id = b.accnt;
-- The next night of a stay or block, or its last night if all are over. The program displays its price as that of the
-- stay or block. A day use isn't included, because its price isn't that of a night. min() makes SQLite take the other
-- columns from the night that is closest to the business date. 1e9 puts past nights last.
drop view if exists next_night;
create view next_night as
select rsv_src_id, ratecode, nego_rate + 0 as nego_rate, real_rate + 0 as real_rate,
    min(iif(rsv_date >= biz_date, 0, 1e9) + abs(julianday(rsv_date) - julianday(biz_date)))
from rsv_rate, business_day
where type = NIGHT_PRICE and rsv_src_id not in (select id from master_base where rsv_class = DAY_USE or master_id <> id)
group by 1;
-- The final price of a night: less the discount of an activity, or the fixed price 0 if it was paid with points.
drop view if exists night_price;
create view night_price as
select rsv_src_id, date(rsv_date) as night,
    round(iif(max(type = FIXED_PRICE), total(iif(type = FIXED_PRICE, value, 0)),
              total(case type when NIGHT_PRICE then real_rate when DISCOUNT then -value end)),
          2) as price
from rsv_rate
group by 1, 2;
drop view if exists night_range;
create view night_range as select rsv_src_id, min(price) as least, max(price) as most from night_price group by 1;
drop view if exists tonight_price;
create view tonight_price as
select m.id, coalesce(n.price, m.real_rate) as price
from master_base m
join business_day b
left join night_price n on n.rsv_src_id = m.id and n.night = date(b.biz_date);

-- The time at which the last night audit began.
drop view if exists last_night_audit;
create view last_night_audit as select min(start_time) as since from audit_process where exec_type = CLOSING_PROCESS;
-- The main guests who have to pay for the night of the current business date. If the night audit runs after midnight,
-- guests of the next night may have arrived already.
drop view if exists overnight_stay;
create view overnight_stay as
select m.*,
    -- True if the guest has already spent the night here: it is after midnight, or the guest arrived between midnight
    -- and 6 a.m. and doesn't pay for the previous night. If the night audit ran before midnight, the arrival is on the
    -- new business date, although that day hasn't begun yet.
    date('now', 'localtime') > date(b.biz_date) or
        ((select since from last_night_audit) is not null and
         (r.arr between b.biz_date and datetime(b.biz_date, '+6 hours') or r.arr > datetime('now', 'localtime')) and
         not exists (select 1 from night_price where rsv_src_id = m.id and night < date(b.biz_date)) and
         not exists (select 1 from account
                     where accnt = m.id and ta_code = u.room and biz_date < b.biz_date and
                         trans_flag is not TRANSFERRED_HERE)) as has_slept
from master_base m
join room_stay r on r.id = m.id, business_day b, usual_code u
where m.sta = IN_HOUSE and m.rsv_class not in (DAY_USE, HOUSE_ACCOUNT) and date(r.until) > date(b.biz_date) and
    (date(r.arr) <= date(b.biz_date) or
     -- Arrivals after midnight: only guests who leave on the same day, or had reserved the past night.
     (r.arr < datetime(b.biz_date, '+36 hours') and
      (date(r.arr) = date(r.until) or
       exists (select 1 from night_price where rsv_src_id = m.id and night = date(b.biz_date)))));
-- Guests who arrived after the night audit, but still have to pay for the night that it closed. They arrived before
-- midnight, or they had reserved this night and arrived by noon, or they leave on the day of their arrival.
drop view if exists late_overnight_stay;
create view late_overnight_stay as
select m.*, coalesce(n.price, m.real_rate) as price
from master_base m
join business_day b
join usual_code u
join room_stay r on r.id = m.id
left join night_price n on n.rsv_src_id = m.id and n.night = date(b.biz_date, '-1 day')
where m.sta = IN_HOUSE and m.rsv_class not in (DAY_USE, HOUSE_ACCOUNT) and
    r.arr between datetime(b.biz_date, '-1 day') and datetime(b.biz_date, '+12 hours') and
    ((r.arr >= b.biz_date and date(r.until) = date(b.biz_date)) or
     (r.arr > (select since from last_night_audit) and (r.arr < b.biz_date or n.price is not null) and
      not exists (select 1 from account
                  where accnt = m.id and ta_code = u.room and biz_date < b.biz_date and
                      trans_flag is not TRANSFERRED_HERE)));

-- The automatic charges that aren't posted yet. `on_leaving` is true if a charge has to be paid on departure, because
-- the guest leaves after midnight, but before the night audit.
drop view if exists due_charge;
create view due_charge as
-- The current night.
select m.id as accnt, u.room as ta_code, 1 as quantity, t.price as charge,
    m.has_slept and
        not exists (select 1 from account
                    where accnt = m.id and rmpost_mode in (WHOLE_DAY, HALF_DAY) and act_flag <> REVERSED and
                        biz_date = b.biz_date) as on_leaving,
    null as fixed_id, b.biz_date as night
from overnight_stay m
join tonight_price t on t.id = m.id, business_day b, usual_code u
where not exists (select 1 from account a
                  join master_base s on s.id = a.accnt
                  where s.master_id = m.id and a.ta_code = u.room and a.create_user = 'AUDIT' and
                      a.biz_date = b.biz_date and a.rmpost_mode is not LATE_NIGHT)
union all
-- The previous night of guests who arrived after the night audit. Its line has the mode LATE_NIGHT, and doesn't replace
-- the charge for the current night.
select m.id, u.room, 1, m.price, true, null, datetime(b.biz_date, '-1 day')
from late_overnight_stay m, usual_code u, business_day b
where not exists (select 1 from account
                  where accnt = m.id and ta_code in (u.room, HALF_DAY_CHARGE) and trans_flag is not TRANSFERRED_HERE)
union all
-- The fixed charges of all guests in the room.
select accnt, ta_code, quantity, amount * quantity, on_leaving, id, datetime(day)
from (select c.*, s.on_leaving, max(date(c.begin_datetime), s.first) as day, min(date(c.end_datetime), s.last) as last
      from fixed_charge c
      join master_base m on m.id = c.accnt and m.sta = IN_HOUSE
      join (select id, true as on_leaving, date(b.biz_date, '-1 day') as first,
                date(b.biz_date, iif(id in (select id from overnight_stay), '-1 day', '0 days')) as last
            from late_overnight_stay, business_day b
            union all select id, has_slept, date(b.biz_date), date(b.biz_date) from overnight_stay, business_day b
            union all select id, false, date(b.biz_date), date(b.biz_date)
            from master_base, business_day b
            where rsv_class in (DAY_USE, HOUSE_ACCOUNT)) s on s.id = m.master_id)
where day <= last and coalesce(date(charged_on) < day, true)
union all
-- The hours of a day use that aren't charged yet. They count from noon after the last night, and up to 15 minutes of an
-- hour are free.
select id, DAY_USE_CHARGE, hours - charged_hours,
    iif(charged_hours = 0, real_rate, 0) +
        coalesce(unit_rate, 0) * ((hours - base_hour + unit_hour - 1) / unit_hour -
                                  iif(charged_hours = 0, 0, (charged_hours - base_hour + unit_hour - 1) / unit_hour)),
    true, null, biz_date
from business_day,
    (select *, max(base_hour, cast((julianday(until) - julianday(arr)) * 24 + 0.75 as integer)) as hours
     from (select m.id,
               max(m.arr,
                   coalesce((select max(datetime(biz_date, iif(rmpost_mode is LATE_NIGHT, '+12 hours', '+36 hours')))
                             from account a
                             where a.accnt = m.id and a.ta_code = ROOM_CHARGE and a.create_user = 'AUDIT'),
                            '')) as arr,
               iif(m.sta = IN_HOUSE, datetime('now', 'localtime'), m.dep) as until, m.real_rate, d.unit_rate,
               cast(coalesce(d.base_hour, 1) as integer) as base_hour,
               cast(coalesce(d.unit_hour, 1) as integer) as unit_hour,
               (select cast(total(quantity) as integer) from account a
                where a.accnt = m.id and a.ta_code = DAY_USE_CHARGE and a.create_user = 'AUDIT') as charged_hours
           from master_base m
           left join day_use d on d.code = m.ratecode and d.rmtype = coalesce(nullif(m.up_rmtype, ''), m.rmtype)
           where m.rsv_class = DAY_USE and m.master_id = m.id and m.sta in (IN_HOUSE, LEFT_ACCOUNT_OPEN, CHECKED_OUT)))
where hours > charged_hours;

-- The commissions for the nights in due_charge that aren't recorded yet. A commission is a share of the price, the
-- amount above a base price, or a fixed amount. Some rules apply only once for each stay.
drop view if exists commission_due;
create view commission_due as
select n.accnt, n.on_leaving, n.fixed_id, min(n.night) as night, c.id as belong_id, d.cmscode, n.charge as price,
    round(case d.rmrate_mode when '0' then n.charge * d.rate when '2' then max(0, n.charge - d.rate) else d.rate end,
          2) as amount
from due_charge n
join usual_code u on u.room = n.ta_code
join master_base m on m.id = n.accnt
join company_base c on c.id in (m.source_id, m.agent_id)
join code_cms_detail d on d.cmscode = coalesce(nullif(m.cmscode, ''), 'C10') and d.rmtype = m.rmtype and
    d.is_halt <> 'T'
where n.fixed_id is null and n.charge > 0 and m.rsv_class = ORDINARY and
    not exists (select 1 from cms_list l
                join master_base s on s.id = l.accnt
                where s.master_id = m.master_id and l.belong_id = c.id and
                    (d.inhse_mode = '1' or date(l.biz_date) = date(n.night))) and
    not exists (select 1 from code_cms k, business_day b
                where k.code = d.cmscode and
                    date(b.biz_date) not between coalesce(date(k.date_begin), '') and
                        coalesce(date(k.date_end), '9999'))
group by n.accnt, c.id, iif(d.inhse_mode = '1', '', n.night);

-- The prices for a day use of each room type.
drop view if exists day_use;
create view day_use as
select c.code, c.code as rate_code, t.code as rmtype, t.code as rm_type, t.descript, t.descript_en, d.id,
    d.hotel_group_id, d.hotel_id, d.base_hour, d.base_rate, d.unit_hour, d.unit_rate, d.max_hour, d.open_time,
    d.list_order, c.src, c.market, (select count(*) from room_now where rmtype = t.code and slice > 2) as sellable,
    d.is_halt
from room_dayuse_define d
join code_ratecode c on c.code = d.rate_code
join room_type t on t.code = d.rm_type
where c.is_dayuse = 'T' and c.is_halt = 'F' and d.is_halt <> 'T';

-- The departure date that is printed on the bill. If all guests of a group have left, it is the date of the last
-- departure.
drop view if exists stay_end;
create view stay_end as
select m.id,
    coalesce((select iif(min(l.sta in DEPARTED), max(l.dep), null)
              from master_base l
              where l.grp_accnt = m.id and l.sta not in (CANCELLED, NO_SHOW, DELETED) and
                  not exists (select 1 from rsv_src where accnt = m.id and rmnum > 0)),
             m.dep) as dep
from master_base m;

-- The amounts that are held on members' cards for stays.
drop view if exists card_hold;
create view card_hold as
select h.id, h.accnt, c.inner_card_no as card_id, h.amount - h.amount_use as amount
from accredit h
join member_card c on c.card_no = h.card_no
join code_transaction t on t.code = h.ta_code
where h.tag = HELD and t.cat_posting in ('RCV', 'KYK');

-- The balances of members' cards: the sums of their entries, and the amounts that are frozen at present.
drop view if exists card_account_sum;
create view card_account_sum as
select a.id, a.card_id, a.tag, a.name, a.remark, a.sta, a.credit, a.charge_limit, a.charge_pt, a.create_user,
    a.create_datetime, round(total(e.pay), 2) as pay, round(total(e.charge), 2) as charge,
    cast(total(e.times_pay) as integer) as times_pay, cast(total(e.times_charge) as integer) as times_charge,
    round((select total(f.amount) from card_freeze f, business_day d
           where f.accnt = a.id and f.tag = HELD and date(f.expiry_date) >= date(d.biz_date)) +
              (select total(h.amount) from card_hold h where h.card_id = a.card_id and a.tag = 'BASE'),
          2) as freeze
from card_account_master a
left join card_account e on e.accnt = a.id
group by a.id;
drop view if exists card_sum;
create view card_sum as
select c.*, c.inner_card_no as id, c.level as card_level, m.name as card_name, round(total(s.pay), 2) as pay,
    round(total(s.charge), 2) as charge, total(s.credit) as credit, round(total(s.freeze), 2) as freeze,
    (select round(total(produce), 2) from card_point p where p.card_no = c.inner_card_no) as point_pay,
    (select round(total(apply), 2) from card_point p where p.card_no = c.inner_card_no) as point_charge
from member_card c
join member m on m.id = c.member_id
left join card_account_sum s on s.card_id = c.inner_card_no
group by c.inner_card_no;

-- The amounts of folio lines that can be invoiced to the guest. Companies that pay for a guest are billed
-- through their own account.
drop view if exists invoiceable_line;
create view invoiceable_line as
select accnt, close_id, coalesce(close_flag, '') as close_flag, modify_datetime, hotel_group_id, hotel_id,
    charge - iif(card_no like 'CAR%', pay, 0) as billed
from account;

-- The states of the QR codes that phones scan.
create table if not exists scan(id integer primary key, status text, user_code text, shift text);

-- The numbers of settlements. A reversed settlement doesn't release its number.
create table if not exists settlement(id integer primary key);

-- The guests for whom door cards are made, with the number of cards they have.
drop view if exists card_guest;
create view card_guest as
select *, num as card_num
from (select m.id, m.master_id, m.rmno, g.name, m.arr, m.dep, m.rsv_id, m.link_id, m.grp_accnt, m.adult, m.rmtype,
          m.sta, m.rsv_class, g.vip, m.pay - m.charge as balance,
          (select coalesce(sum(l.num), 0) from doorcard_log l where l.accnt = m.id and l.rmno = m.rmno) as num
      from master_base m
      join master_guest g on g.id = m.id
      where m.rsv_id <> m.id or m.sta = IN_HOUSE);

-- A manually corrected bill in the form of a folio. Lines that are still named like their code keep the English name.
drop view if exists edited_account;
create view edited_account as
select e.id, e.hotel_group_id, e.hotel_id, e.head_id, '' as rmno, e."date" as gen_date,
    coalesce(nullif(e.text, ''), e.code) as ta_descript, coalesce(t.descript_en, '') as ta_descript_en, e.charge, e.pay
from bill_edition e
left join code_transaction t on t.code = e.code and t.descript = e.text;

-- Archived folios.
create view if not exists account_history as select * from account where 0;

-- The room states, as single codes.
drop view if exists room_status;
create view room_status as
select column1 as code, column2 as occ_sta, column3 as room_sta, column4 as descript, column5 as descript_en
from (values ('VC', 'V', 'R', '空净', 'Vacant, clean'), ('VD', 'V', 'D', '空脏', 'Vacant, dirty'),
      ('OC', 'O', 'R', '住净', 'Occupied, clean'), ('OD', 'O', 'D', '住脏', 'Occupied, dirty'),
      ('OO', 'V', 'O', '维修', 'Out of order'), ('OO', 'O', 'O', '维修', 'Out of order'),
      ('OS', 'V', 'S', '停用', 'Out of service'), ('OS', 'O', 'S', '停用', 'Out of service'));

-- The revenue of each sold room in the fourteen months before the first folio. The numbers are made up: `n` differs for
-- each room and day, and decides whether the room was sold, and how.
drop view if exists past_night;
create view past_night as
with recursive day(biz_date) as (
    select datetime(biz_date, '-430 days') from business_day
    union all
    select datetime(biz_date, '+1 day') from day
    where biz_date < (select datetime(min(biz_date), '-1 day') from account)),
dice as (
    select biz_date, r.*, cast(julianday(biz_date) as int) * 37 + cast(r.code as int) * 53 as n from day, room_no r)
select biz_date, d.code as rmno, d.rmtype, t.descript, c.code as ratecode, round(t.rate * c.share) as room_charge,
    iif(n % 3, 38, 0) as breakfast
from dice d
join room_type t on t.code = d.rmtype
join code_ratecode c on c.id = 1 + n % 7
where n % 101 < 80 + strftime('%m', biz_date);

-- The charges of each day on folios (FO), receivable accounts (AR) and members' cards (CARD), with the number of
-- nights. A reversed night isn't counted, and a line that was split counts as one night. Price corrections aren't
-- nights. Charges that were transferred from a folio or a restaurant to a receivable account are only counted at their
-- origin.
drop view if exists charge_entry;
create view charge_entry as
select date(a.biz_date) as day, 'FO' as ledger, a.ta_code, a.charge, a.rmno, m.ratecode,
    iif(ta_code = room and quantity <> 0 and coalesce(split_user, '') = '', (a.charge > 0) - (a.charge < 0),
        0) as nights
from usual_code, account a
left join master_base m on m.id = a.accnt
where a.arrange_code < PAYMENT_CODES and a.charge <> 0
union all
select date(biz_date), 'AR', ta_code, coalesce(charge, 0) + coalesce(charge0, 0), '', '', 0
from ar_account
where modu_code not in ('02', '04') and ta_code not in ('3900', '3910') and
    coalesce(charge, 0) + coalesce(charge0, 0) <> 0
union all
select date(biz_date), 'CARD', ta_code, charge, '', '', 0
from card_account
where ta_code <> '' and ta_code < '9' and charge <> 0;
-- The charges, including the nights before the first folio.
drop view if exists revenue;
create view revenue as
select day, ta_code, charge, nights, rmno, ratecode from charge_entry
union all
select date(biz_date), room, room_charge, 1, rmno, ratecode from past_night, usual_code
union all
select date(biz_date), u.breakfast, n.breakfast, 0, rmno, ratecode
from past_night n, usual_code u
where n.breakfast > 0;

-- The figures of each day for the daily report, with the sums of the month and of the year until this day. Revenue from
-- before the first folio is treated as paid on the same day.
drop view if exists day_journal;
create view day_journal as
with earned as materialized (
    select day, total(iif(ta_code like '10%', charge, 0)) as room, total(iif(ta_code = u.room, charge, 0)) as slept,
        total(iif(ta_code like '10%', 0, charge)) as other, total(nights) as nights
    from revenue, usual_code u
    group by 1),
paid as materialized (select date(biz_date) as day, total(pay) as paid from received_payment group by 1),
line as materialized (
    select e.*, coalesce(p.paid, 0) + iif(e.day < (select date(min(biz_date)) from account), room + other, 0) as paid
    from earned e
    left join paid p on p.day = e.day),
-- Days whose dates begin with the same ten, seven or four characters.
so_far as (
    select l.day, p.size, total(s.room) as room, total(s.slept) as slept, total(s.other) as other,
        total(s.nights) as nights, total(s.paid) as paid, count(*) * (select count(*) from room_no) as rooms
    from line l, (select 10 as size union select 7 union select 4) p
    join line s on s.day <= l.day and substr(s.day, 1, p.size) = substr(l.day, 1, p.size)
    group by 1, 2),
item as (
    select day, size, 1 as list_order, 'ROOM' as code, '房费收入' as descript, 'Room revenue' as descript_en,
        room as figure
    from so_far
    union all
    select day, size, 2, 'OTHER', '其他收入', 'Other revenue', other from so_far
    union all
    select day, size, 3, 'TOTAL', '营业收入合计', 'Total revenue', room + other from so_far
    union all
    select day, size, 4, 'NIGHTS', '售出房晚', 'Rooms sold', nights from so_far
    union all
    select day, size, 5, 'OCC', '出租率 %', 'Occupancy %', 100 * nights / rooms from so_far
    union all
    select day, size, 6, 'ADR', '平均房价', 'Average rate', iif(nights > 0, slept / nights, 0) from so_far
    union all
    select day, size, 7, 'PAID', '收款', 'Payments', paid from so_far)
select day || ' 00:00:00' as biz_date, code, descript, descript_en, list_order,
    round(max(iif(size = 10, figure, null)), 2) as day, round(max(iif(size = 7, figure, null)), 2) as month,
    round(max(iif(size = 4, figure, null)), 2) as year
from item
group by item.day, code;

-- Today's breakfasts by stay, and how many were eaten. Guests must have arrived before 6 a.m.; those who left today are
-- included.
drop view if exists meal_today;
create view meal_today as
select m.id * 10 + p.id as id, m.sta, cast(m.id as text) as accnt, cast(m.link_id as text) as link_accnt, m.rmno,
    d.biz_date, p.code, p.ta_code as code_category, p.descript, p.descript_en, g.name, p.ta_code as ta_codes,
    '06:30' as starting_time, '10:00' as closing_time, iif(p.code = 'BF2', '2', '1') as quantity,
    cast((select cast(total(c.quantity) as integer) from pos_bf_cost c
          where c.accnt = m.id and c.code = p.code and c.sta = 'I' and
              date(c.biz_date) = date(d.biz_date)) as text) as quantity_used
from master_base m
join master_guest g on g.id = m.id
join code_package p on find_in_set(p.code, m.packages)
join usual_code u on u.breakfast = p.ta_code, business_day d
where m.rmno <> '' and m.arr < datetime('now', 'localtime', 'start of day', '+6 hours') and
    (m.sta = IN_HOUSE or (m.sta = CHECKED_OUT and date(m.dep) = date(d.biz_date)));

-- The number of articles that were received (`came`) and sold (`went`) on each day.
drop view if exists stock_move;
create view stock_move as
select d.article_code, date(m.biz_date) as day, d.num as came, 0 as went, m.ta_no
from article_receipt_detail d
join article_receipt_master m on m.id = d.master_id
union all
select s.article_code, date(a.biz_date), 0, s.quantity, ''
from account_article s
join account a on a.close_id = s.close_id and a.close_flag = SETTLED and a.arrange_code <> SALE_PAYMENT
union all
-- Sales on a room's folio. A split part isn't another article.
select article_code, date(biz_date), 0, quantity, ''
from account
join code_article c on c.code = article_code
where coalesce(close_flag, '') <> CANCELLED_OUT and coalesce(split_user, '') = '';

-- Receivable entries with the amount to which no payment is assigned yet. The amount of an entry is
-- `charge` and `charge0`, or `pay` and `pay0`. `charge9` and `pay9` are already matched.
drop view if exists receivable_entry;
create view receivable_entry as
select *,
    round(coalesce(charge, 0) + coalesce(charge0, 0) - coalesce(pay, 0) - coalesce(pay0, 0) - coalesce(charge9, 0) +
              coalesce(pay9, 0),
          2) as open
from ar_account;
-- Receivable accounts with the sums of their entries.
drop view if exists receivable;
create view receivable as
select m.id, m.hotel_group_id, m.hotel_id, m.arno, m.arno as manual_no, m.profile_type, m.profile_id, m.sta, m.arr,
    m.dep, m.ar_category, m.limit_type, m.ar_cycle, m.pay_code, m.salesman, m.is_permanent, m.phone, m.fax, m.email,
    m.remark, m.link_id, m.check_out_type, m.biz_date, m.extra_flag, m.create_user, m.create_datetime, m.modify_user,
    m.modify_datetime, g.name, g.name2, g.linkman, g.language, g.nation, g.zipcode, g.address as addess,
    printf('%.2f', coalesce(s.charge, 0)) as charge, printf('%.2f', coalesce(s.pay, 0)) as pay,
    printf('%.2f', coalesce(s.balance, 0)) as balance, s.since, s.last_charge_datetime, s.last_pay_datetime,
    printf('%.2f',
           coalesce(m.credit, 0) +
               (select total(amount - amount_use) from accredit
                where accnt_type = 'A' and tag = HELD and accnt = m.id)) as credit
from ar_master m
join ar_master_guest g on g.id = m.id
left join (select accnt, total(charge) + total(charge0) as charge, total(pay) + total(pay0) as pay,
               total(open) as balance, min(iif(open > 0, biz_date, null)) as since,
               max(iif(charge > 0, gen_date, null)) as last_charge_datetime,
               max(iif(pay > 0, gen_date, null)) as last_pay_datetime
           from receivable_entry
           group by accnt) s on s.accnt = cast(m.id as text);
-- The lines of a statement. Amounts that a payment has covered aren't listed.
drop view if exists receivable_bill;
create view receivable_bill as
select accnt as ar_accnt, number + 0 as ar_inumber, hotel_id, hotel_group_id, id, rmno, gen_date,
    ta_descript || ' ' || coalesce(guest_name, '') as ta_descript, ta_descript_en,
    round(coalesce(charge, 0) + coalesce(charge0, 0) - coalesce(charge9, 0), 2) as charge,
    round(coalesce(pay, 0) + coalesce(pay0, 0) - coalesce(pay9, 0), 2) as pay
from ar_account;
-- The payments that cashiers received: from guests, from companies for their accounts, and from members for their
-- cards.
drop view if exists received_payment;
create view received_payment as
select a.biz_date, a.gen_date, a.ta_code, a.ta_descript, a.ta_descript_en, a.rmno, g.name, a.accnt, a.create_user,
    a.cashier, a.pay, 'FO' as ledger
from account a
left join master_guest g on g.id = a.accnt
where a.arrange_code > PAYMENT_CODES and a.pay <> 0
union all
select a.biz_date, a.gen_date, a.ta_code, a.ta_descript, a.ta_descript_en, '', g.name, a.accnt + 0,
    a.create_user, a.cashier, coalesce(a.pay, 0) + coalesce(a.pay0, 0), 'AR'
from ar_account a
left join ar_master_guest g on g.id = a.accnt + 0
where coalesce(a.pay, 0) + coalesce(a.pay0, 0) <> 0
union all
select a.biz_date, a.gen_date, a.ta_code, a.ta_descript, a.ta_descript_en, '', s.card_name, a.card_no,
    a.create_user, a.cashier, a.pay + a.times_pay * m.charge_pt, 'CARD'
from card_account a
join card_account_master m on m.id = a.accnt
join card_sum s on s.id = m.card_id
where a.ta_code > '9' and (a.pay <> 0 or a.times_pay <> 0);
-- The accounting export. A line includes the entries of its transaction codes, or a whole ledger.
drop view if exists day_voucher;
create view day_voucher as
with entry(day, src, code, ledger, amount) as (
    select day, 'charge', ta_code, ledger, charge from charge_entry
    union all
    select date(biz_date), 'pay', ta_code, ledger, pay from received_payment)
select d.bs_code, d.bs_item, d.remark, d.dc, round(total(e.amount), 2) as amount, e.day || ' 00:00:00' as biz_date
from bursar_def d
join entry e on e.src = d.data_src and (e.code glob d.data_clesses or e.ledger = d.data_clesses)
where d.is_halt = 'F'
group by e.day, d.id
having round(total(e.amount), 2) <> 0;
-- When a folio line that a company pays later is settled, copies the number of the settlement to the entry of the
-- receivable account.
drop trigger if exists folio_settled;
create trigger folio_settled after update of close_id on account when new.card_no like 'CAR%' begin
    update ar_account set close_id = coalesce(new.close_id, '')
    where accnt = substr(new.card_no, 4) and inumber = cast(new.id as text);
end;

-- The revenue of each stay by guest, and of each room by the company that sent its guests.
drop view if exists stay_production;
create view stay_production as
with part(accnt, stay, is_room) as (
    select id, id, false from master_base where sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN)
    union all
    select master_id, id, true from master_base where sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN)),
brought as (
    select accnt, total(charge) as ttl, total(iif(arrange_code = '10', charge, 0)) as rm from account group by 1)
select m.id as accnt, iif(is_room, 0, g.profile_id) as guest_id, is_room * m.company_id as company_id,
    is_room * m.agent_id as agent_id, is_room * m.source_id as source_id, m.biz_date, min(s.arr) as arr,
    max(s.dep) as dep, m.rmno, m.rmtype, g.name, m.ratecode, m.real_rate,
    iif(m.rsv_id = m.id, 0, m.rmnum * max(0, julianday(date(max(s.dep))) - julianday(date(min(s.arr))))) as nights,
    total(b.rm) as production_rm, total(b.ttl) as production_ttl
from part p
join master_base m on m.id = p.accnt
join master_guest g on g.id = m.id
join master_base s on s.id = p.stay
left join brought b on b.accnt = s.id
group by p.accnt, is_room;
drop view if exists guest_production;
create view guest_production as
select g.profile_id as guest_id, count(*) as times_in
from master_guest g
join master_base m on m.id = g.id
where g.profile_id > 0 and m.sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN) and coalesce(m.rsv_id, 0) <> m.id
group by g.profile_id;

-- Guests with a profile that isn't deleted.
drop view if exists known_guest;
create view known_guest as
select *
from (select b.id, b.id_no, t.vip, t.sta, max(t.hotel_id)
      from guest_base b
      join guest_type t on t.guest_id = b.id
      group by b.id)
where sta <> DELETED_PROFILE;

-- When a document number is entered for a guest, links the guest to the profile with this number, or creates a profile.
drop trigger if exists create_guest_profile;
create trigger create_guest_profile after update of id_no on master_guest when new.id_no <> '' and
    coalesce(new.profile_id, 0) = 0 begin
    insert into guest_base(hotel_group_id, hotel_id, name, name2, sex, birth, race, nation, id_code, id_no, create_user,
                           create_datetime)
    select hotel_group_id, id, new.name, new.name2, new.sex, new.birth, new.race, new.nation, new.id_code, new.id_no,
        'MIVO', strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime')
    from hotel
    where not exists (select 1 from known_guest where id_no = new.id_no collate nocase);
    insert into guest_type(hotel_group_id, hotel_id, guest_id, sys_cat, sta, vip)
    select h.hotel_group_id, h.id, b.id, 'N', 'I', new.vip
    from guest_base b, hotel h
    where id_no = new.id_no and not exists (select 1 from guest_type where guest_id = b.id);
    insert into guest_link_base(id, mobile)
    select id, new.mobile
    from guest_base b
    where id_no = new.id_no and not exists (select 1 from guest_link_base where id = b.id);
    update master_guest set profile_id = (select min(id) from known_guest where id_no = new.id_no collate nocase)
    where id = new.id;
    update master_guest set vip = coalesce((select nullif(vip, '') from known_guest where id = profile_id), vip)
    where id = new.id and coalesce(vip, '') in ('', '0');
end;
-- When a stay is added, removes the link to a profile that doesn't exist any more, and copies the VIP level of the
-- profile to the stay.
drop trigger if exists link_guest_profile;
create trigger link_guest_profile after insert on master_guest begin
    update master_guest set profile_id = coalesce((select id from known_guest where id = profile_id), 0), id_no = id_no
    where id = new.id;
    update master_guest set vip = coalesce((select nullif(vip, '') from known_guest where id = profile_id), vip)
    where id = new.id and coalesce(vip, '') in ('', '0');
end;

-- When a document number is corrected, corrects it in the profile, too. If another profile already has this number,
-- links the guest to that one instead. A different kind of document isn't a correction, because it may belong to
-- another person. The profile also stays unchanged if it has the document number of a co-guest.
drop trigger if exists correct_profile_document;
create trigger correct_profile_document after update of id_no on master_guest when new.profile_id > 0 and
    new.id_no <> '' and new.id_no <> old.id_no and new.name = old.name begin
    update master_guest set profile_id = 0, id_no = id_no
    where id = new.id and
        exists (select 1 from known_guest
                where id_no = new.id_no collate nocase or
                    (id = new.profile_id and id_no in (select nullif(id_no, '') from roommate where own = new.id)));
    update guest_base set id_no = new.id_no
    where id = new.profile_id and id_no = old.id_no collate nocase and new.id_code = old.id_code and
        not exists (select 1 from known_guest where id_no = new.id_no collate nocase);
end;
-- If the document numbers of two co-guests were mixed up and are corrected, swaps the data of their profiles, too.
drop view if exists roommate;
create view roommate as
select own.id as own, g.*
from master_base own
join master_base m on m.master_id = own.master_id and m.id <> own.id
join master_guest g on g.id = m.id;
drop trigger if exists swap_profile_documents;
create trigger swap_profile_documents after update of id_no on master_guest when
    exists (select 1 from roommate where own = new.id and id_no = old.id_no) begin
    update guest_link_base set mobile = g.mobile
    from guest_base b, master_guest g, roommate r
    where b.id = guest_link_base.id and g.id_no = b.id_no and g.id_no <> '' and r.own = g.id and r.name = b.name and
        new.id in (g.id, r.id);
    update guest_base set name = g.name, name2 = g.name2, sex = g.sex, birth = g.birth, nation = g.nation
    from master_guest g, roommate r
    where g.id_no = guest_base.id_no and g.id_no <> '' and r.own = g.id and r.name = guest_base.name and
        new.id in (g.id, r.id);
end;
-- When the name of a guest is corrected, corrects it in the profile, too, if the profile has the old name.
drop trigger if exists correct_profile_name;
create trigger correct_profile_name after update of name on master_guest when new.profile_id > 0 and
    new.profile_id = old.profile_id and new.id_no is old.id_no and new.name not in ('', old.name) begin
    update guest_base set name = new.name, name2 = new.name2 where id = new.profile_id and name = old.name;
end;

-- Stays that a marketplace guarantees, with the guaranteed amount.
drop view if exists guarantee;
create view guarantee as
select m.id as master_id, m.id as main_id, 'OPEN' as status,
    m.real_rate * max(1, julianday(date(m.dep)) - julianday(date(m.arr))) +
        (select total(extend_fee) from offline_credit_extend where master_id = m.id) as total_fee,
    m.arr as check_in,
    max(m.dep, coalesce((select max(check_out) from offline_credit_extend where master_id = m.id), '')) as check_out,
    1 as room_quantity, 'T' || m.id as out_order_id, m.id as tid, g.name as guests, 0 as other_fee
from master_base m
join master_sub s on s.id = m.id
join master_guest g on g.id = m.id
where s.web_class in ('TAOBAO_FACE', 'GW_FACE');

-- A text for each inconsistent sum in the database. This view must be empty after each call.
drop view if exists wrong_sum;
create view wrong_sum as
select 'Stay ' || m.id || ' owes ' || (m.charge - m.pay) || ', its open lines come to ' ||
    total(a.charge - a.pay) as what
from master_base m
left join account a on a.accnt = m.id and coalesce(a.close_flag, '') = ''
group by m.id
having abs(m.charge - m.pay - total(a.charge - a.pay)) > 0.004
union all
select 'What companies pay on folios is ' || paid || ', and they owe ' || owed || ' for it'
from (select total(pay) as paid from account where card_no like 'CAR%'),
    (select total(charge) as owed from ar_account where act_tag = 'P')
where abs(paid - owed) > 0.004
union all
select 'All owe ' || owed || ', what was posted less what was paid is ' || posted
from (select total(charge - pay) as owed from master_base), (select total(charge - pay) as posted from account)
where abs(owed - posted) > 0.004;
