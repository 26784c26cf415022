-- Members with their cards. The level of a card determines its rate codes and benefits. Most of them apply only to the
-- card holder.
create table member(id integer primary key, name text, name2 text default '', id_code text default '01', id_no text default '' collate nocase,
    sex text default '1', nation text default 'CN', mobile text default '', email text default '', address text default '', birth text);
create table member_card(inner_card_no integer primary key, card_no text collate nocase unique, member_id integer, level text, sta text default 'I',
    salesman text default '', ratecode text default '', crc text default '', date_begin text, date_end text,
    password text default '', pay_code text default '', is_account text default 'T', messaging text default '', create_user text default '');
create table card_level_extra(id integer primary key, level text, extra_item text, extra_item_value text, is_only_self text default 'T');

insert into card_level(code, descript, descript_en, is_halt) values
('SIL', '银卡', 'Silver', 'F'), ('GLD', '金卡', 'Gold', 'F'), ('PLA', '白金卡', 'Platinum', 'F');
insert into card_level_extra(level, extra_item, extra_item_value, is_only_self) values
('GLD', 'RateCode', 'MEMB', 'F'), ('GLD', 'CheckOutTime', '14:00', 'T'), ('GLD', 'Package', 'BF1', 'T'),
('PLA', 'RateCode', 'MEMB,MEMBB', 'F'), ('PLA', 'CheckOutTime', '16:00', 'T'), ('PLA', 'KeepReserveTime', '22:00', 'T'),
('PLA', 'Package', 'BF2,PKG', 'T'), ('PLA', 'HRateCode', 'DAY', 'T');

insert into member(id, name, name2, id_no, sex, mobile, birth) values
(1, '沈若兰', 'Shen Ruolan', '990101198803121226', '2', '13900020001', '1988-03-12 00:00:00'),
(2, '程立', 'Cheng Li', '990101197911050336', '1', '13900020002', '1979-11-05 00:00:00'),
(3, '潘小北', 'Pan Xiaobei', '990101199507210413', '1', '13900020003', '1995-07-21 00:00:00');
insert into member_card(card_no, member_id, level, sta, salesman, date_begin, date_end)
select 'V' || (80000 + n), who, level, sta, 'S01', datetime(biz_date, '-1 year'), datetime(biz_date, last)
from business_day,
    (select 1 as n, 1 as who, 'GLD' as level, 'I' as sta, '+1 year' as last
     union all select 2, 2, 'PLA', 'I', '+1 year'
     union all select 3, 3, 'SIL', 'I', '+1 year'
     union all select 4, 3, 'GLD', 'L', '+1 year'
     union all select 5, 2, 'SIL', 'I', '-1 day');
update member_card set is_account = 'F' where level = 'SIL';
update member_card set messaging = 'WEIXIN' where card_no = 'V80001';
-- Payments with this card need its password or pay code.
update member_card set password = '2468', pay_code = '1357' where card_no = 'V80002';
-- The card on the practice reader.
insert into member(id, name, name2, id_no, sex, mobile, birth) values (4, '何雨桐', 'He Yutong', '990101199210080523', '2', '13900020004', '1992-10-08 00:00:00');
insert into member_card(inner_card_no, card_no, member_id, level, crc, date_begin, date_end)
select 1001, '8800001001', 4, 'GLD', '7F3A', datetime(biz_date, '-1 year'), datetime(biz_date, '+1 year')
from business_day;

-- Guests who stay at the member rate have a card.
insert into member(id, name, name2, id_code, id_no, sex, nation, mobile, birth)
select g.id, g.name, g.name2, g.id_code, g.id_no, g.sex, g.nation, g.mobile, g.birth
from master_guest g
join master_base m on m.id = g.id
where m.member_no = 'M' || m.id;
insert into member_card(card_no, member_id, level, date_begin, date_end)
select m.member_no, m.id, 'GLD', datetime(d.biz_date, '-1 year'), datetime(d.biz_date, '+1 year')
from master_base m, business_day d
where m.member_no = 'M' || m.id;
