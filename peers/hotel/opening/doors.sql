-- Door locks, issued door cards and their log.
create table doorcard_map(id integer primary key, hotel_group_id default 2, hotel_id default 9, rmno text, building text,
    floor text, lock_no text, lot_no text default '1', ext_flag text default '');
insert into doorcard_map(rmno, building, floor, lock_no) select code, building, floor, '0' || code from room_no;

create table doorcard_station(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    is_halt text default 'F', device_id text, params text default '');
insert into doorcard_station(code, descript, device_id) values ('FD', '前台', '1');

create table doorcard_log(id integer primary key, hotel_group_id default 2, hotel_id default 9, sta text default 'I',
    accnt integer, rmno text, guest_name text, arr text, dep text, card_type integer, card_type_descript text, num integer,
    biz_date text, station_code text default 'FD', card_no text, remark text default '', create_user text, create_datetime text);
create table doorcard_business(id integer primary key, hotel_group_id default 2, hotel_id default 9, card_sta text default 'I',
    accnt integer, rmno text, guest_name text, card_type integer, physical_card_no text, unique_flag text, card_no text,
    "begin" text, "end" text, create_user text, create_datetime text);
-- The card on the practice encoder.
insert into doorcard_business(accnt, rmno, guest_name, card_type, physical_card_no, unique_flag, card_no, "begin",
                              "end")
select m.id, m.rmno, g.name, 1, 'C1001', 'M1001', 'C1001', m.arr, m.dep
from master_base m
join master_guest g on g.id = m.id
where m.rmno = '301' and m.sta = IN_HOUSE;
insert into doorcard_log(accnt, rmno, guest_name, arr, dep, card_type, num, biz_date, card_no, create_user,
                         create_datetime)
select accnt, rmno, guest_name, "begin", "end", 1, 1, biz_date, card_no, 'LIN', "begin"
from doorcard_business, business_day;

-- Staff cards: manager, time and setup cards.
create table doorcard_config(id integer primary key, hotel_group_id default 2, hotel_id default 9, doorcard_type text default 'L1',
    fangka_type text, make_num integer default 0, maked_num integer default 0, day_num integer default 0, start_datetime text,
    end_datetime text, remark text default '', is_halt text default 'F');
insert into doorcard_config(fangka_type, make_num, day_num) values ('M', 5, 1), ('T', 0, 0), ('S', 0, 0);
create table doorcard_manager_log(id integer primary key);
