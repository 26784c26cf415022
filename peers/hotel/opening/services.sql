-- Rental items, and services for stays.
create table code_rental_plu(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    descript_en text, quantity integer, price numeric default 0, is_halt text default 'F', sort_code text, sta text);
insert into code_rental_plu(code, descript, descript_en, quantity) values ('UMB', '雨伞', 'Umbrella', 20),
('CHG', '充电器', 'Charger', 15), ('IRO', '熨斗', 'Iron', 5), ('BAB', '婴儿床', 'Cot', 3);
create table rental(id integer primary key, hotel_group_id default 2, hotel_id default 9, accnt integer, sta text, plu_code text,
    quantity integer, begin_datetime text, end_datetime text);
update master_base set inner_card_id = (select inner_card_no from member_card where card_no = member_no)
where member_no <> '';
create table change_log(id integer primary key, entity text default 'MASTER', accnt integer, create_datetime text, create_user text, descript text,
    descript_en text, old_value text, new_value text);
create trigger log_sta after update of sta on master_base when coalesce(old.sta, '') <> coalesce(new.sta, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '状态', 'Status', old.sta, new.sta); end;
create trigger log_rmno after update of rmno on master_base when coalesce(old.rmno, '') <> coalesce(new.rmno, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '房号', 'Room', old.rmno, new.rmno); end;
create trigger log_rmtype after update of rmtype on master_base when coalesce(old.rmtype, '') <> coalesce(new.rmtype, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '房类', 'Room Type', old.rmtype, new.rmtype); end;
create trigger log_dep after update of dep on master_base when coalesce(old.dep, '') <> coalesce(new.dep, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '离店', 'Departure', old.dep, new.dep); end;
create trigger log_real_rate after update of real_rate on master_base when coalesce(old.real_rate, '') <> coalesce(new.real_rate, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '房价', 'Rate', old.real_rate, new.real_rate); end;
create trigger log_ratecode after update of ratecode on master_base when coalesce(old.ratecode, '') <> coalesce(new.ratecode, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '房价码', 'Rate Code', old.ratecode, new.ratecode); end;
create trigger log_remark after update of remark on master_base when coalesce(old.remark, '') <> coalesce(new.remark, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '备注', 'Remark', old.remark, new.remark); end;
create trigger log_link_id after update of link_id on master_base when coalesce(old.link_id, '') <> coalesce(new.link_id, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '联房', 'Linked Rooms', old.link_id, new.link_id); end;
create trigger log_grp_accnt after update of grp_accnt on master_base when coalesce(old.grp_accnt, '') <> coalesce(new.grp_accnt, '') begin
    insert into change_log(accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values (new.id,
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, '团队', 'Group', old.grp_accnt, new.grp_accnt); end;
create table house_limit(is_controlled text, number text);
insert into house_limit values ('F', '0');
create table rsv_limit(id integer primary key, occ_date text, rmtype text, rmclass text, overbook_num integer,
    unique(occ_date, rmtype));
create trigger log_over_quan after update of over_quan on room_type when old.over_quan is not new.over_quan begin
    insert into change_log(entity, accnt, create_datetime, create_user, descript, descript_en, old_value, new_value) values ('ROOM_TYPE', '',
        strftime('%Y-%m-%d %H:%M:%S', 'now', 'localtime'), new.modify_user, new.descript, new.descript_en,
        old.over_quan, new.over_quan); end;
