-- The messages at the first login. Timestamps are in milliseconds.
create table async_message(id integer primary key, hotel_group_id default 2, hotel_id default 9, from_client text,
    to_client text default '', header text, body text, timestamp integer, time_to_live integer default 86400000,
    create_user text default '', create_datetime text);
create table alarm_clock(id integer primary key, hotel_group_id default 2, hotel_id default 9, from_client text,
    to_client text default '', header text, body text, accnt integer, times text, timestamp integer, time_to_live integer
    default 86400000, create_user text default '', create_datetime text);
create table message_locator(id integer primary key, hotel_group_id default 2, hotel_id default 9, msg_type text default 'GST_MSG',
    sta text default 'I', lamp text default 'INIT', accnt_type text default 'MASTER', accnt integer, content text,
    active_begin text, active_end text, create_user text default '', create_datetime text);
create view guest_message as select l.*, m.rmno, g.name, l.create_user as send_user
from message_locator l join master_base m on m.id = l.accnt join master_guest g on g.id = m.id;

insert into async_message(from_client, create_user, header, body, timestamp) values
('ZHOU', 'ZHOU', '交接', '下午三点前厅例会', unixepoch() * 1000),
('ZHOU', 'ZHOU', 'MARQUEE', '欢迎使用湖畔练习酒店', unixepoch() * 1000);
insert into alarm_clock(from_client, create_user, header, body, accnt, times, timestamp)
select 'LIN', 'LIN', '叫醒', rmno || ' 叫醒', id, datetime('now', 'localtime', 'start of day', '+31 hours'),
    unixepoch() * 1000
from master_base
where sta = IN_HOUSE
order by id limit 1;
insert into message_locator(accnt, content, active_begin, create_user, create_datetime)
select id, iif(id % 2, '有快递在前台', '朋友来访，请回电'), arr, 'LIN', arr from master_base where sta = IN_HOUSE order by id limit 2;

-- Uploaded files.
create table upload_file(id integer primary key, content blob, service_name text, service_id integer, file_type text,
    real_name text, remark text, size integer, user_code text, create_user text, create_datetime text, modify_datetime text,
    hotel_group_id integer default 2, hotel_id integer default 9);
