-- The breakfast room, and the requests from the self-service kiosk.
insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('package', 'check_and_use', 'T', 'MIVO', '查询后直接使用', 'A check takes a breakfast at once'),
('package', 'reminder_invalid', 'T', 'MIVO', '离店客人提示', 'Ask about guests who have left'),
('package', 'not_in_account', 'T', 'MIVO', '没有早餐时入账到房间', 'Breakfast on the folio'),
('package', 'auto_read_second', '1', 'MIVO', '自动读卡秒数', 'Seconds between two cards'),
('package', 'package_sound_file', 'sounds/meal_yes.wav;sounds/meal_no.wav', 'MIVO', '早餐提示音', 'Sounds of the breakfast room');
insert into user_auth(parent_code, code, descript, descript_en, auth_flag, is_halt) values
('coupon', 'rmno_use_pkg', '按房号使用早餐', 'Breakfast by Room Number', '1', 'F'),
('coupon', 'mdf_point_set', '设置早餐站点', 'Set Up Breakfast Stations', '0', 'F');
update master_base set packages = 'BF2' where packages = 'BF1' and rmno like '%10';
create table self_service(id integer primary key, type text, sta text default 'I', master_id integer, biz_date text,
    modify_user text default '', modify_datetime text);
insert into self_service(type, master_id, biz_date, modify_datetime)
select iif(m.sta = RESERVED, 'CHECK_IN', 'CHECK_OUT'), m.id, d.biz_date, datetime('now', 'localtime')
from master_base m, business_day d
where m.rmno <> '' and (m.sta = RESERVED or m.rmno = '301')
order by m.sta desc, m.rmno;
