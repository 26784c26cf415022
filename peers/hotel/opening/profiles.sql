create index guest_file on guest_type(guest_id);
-- Profiles of all guests with a document, one for each document number.
insert into guest_base(id, name, name2, sex, birth, race, nation, id_code, id_no, create_user, create_datetime)
select min(id), name, name2, sex, birth, race, nation, id_code, id_no, 'LIN', datetime(biz_date, '-400 days')
from master_guest, business_day where id_no <> '' group by id_no;
insert into guest_link_base(id, mobile) select b.id, g.mobile from guest_base b join master_guest g on g.id = b.id;
insert into guest_type(guest_id, sys_cat, sta, manual_no, vip, market, src, saleman, create_datetime)
select b.id, 'N', 'I', 'G' || b.id, g.vip, 'WLK', 'WLK', iif(b.id % 5, '', 'S01'), b.create_datetime
from guest_base b
join master_guest g on g.id = b.id;
update master_guest set profile_id = (select id from guest_base b where b.id_no = master_guest.id_no) where id_no <> '';

-- A guest with two profiles, a guest who hasn't stayed yet, and a guest who left without paying.
insert into guest_base(id, name, name2, sex, birth, nation, id_code, id_no) values
(20001, '杨建国', 'Yang Jianguo', '1', '1963-02-03 00:00:00', 'CN', '02', 'P5550001'),
(20002, '潘北辰', 'Pan Beichen', '1', '1971-09-30 00:00:00', 'CN', '', ''),
(20003, '郑伟', 'Zheng Wei', '1', '1980-05-17 00:00:00', 'CN', '02', 'P5550003');
insert into guest_link_base(id, mobile) values (20001, '13900020001'), (20002, '13900020002'), (20003, '13900020003');
insert into guest_type(guest_id, sys_cat, sta, latency) values (20001, 'N', 'I', ''), (20002, 'P', 'I', '1'), (20003, 'B', 'I', '');
insert into guest_black(guest_id, black_type, remark) values (20003, '1', '');

insert into code_base(parent_code, code, descript, descript_en) values
('rsv_special', 'ALG', '过敏', 'Allergy'), ('rsv_special', 'COT', '婴儿床', 'Cot'), ('rsv_special', 'LAT', '晚到', 'Late Arrival'),
('crpChannel', 'DIR', '直销', 'Direct'), ('crpChannel', 'WEB', '网络', 'Online'),
('profile_class1', 'A', '重点客户', 'Key Account'), ('profile_class1', 'B', '一般客户', 'Regular Account');
update company_base set mobile = '139000300' || printf('%02d', id), create_user = 'ZHOU',
    create_datetime = (select datetime(biz_date, '-500 days') from business_day);
update company_type set manual_no = 'C' || (1000 + id),
    create_datetime = (select datetime(biz_date, '-500 days') from business_day);

insert into contact(catalog, code, descript, content, list_order) values
('TAXI', 'TAXI', '出租车调度 Taxi', '000-5550301', 1), ('MED', 'CLINIC', '社区诊所 Clinic', '000-5550302', 2),
('FIX', 'LIFT', '电梯维修 Lift repair', '000-5550303', 3), ('FIX', 'LOCK', '门锁维修 Door locks', '000-5550304', 4);
insert into translate_table(catalog, code, descript, descript_en, is_halt)
select 'code_rsv_special', code, descript, descript_en, 'F' from code_base where parent_code = 'rsv_special';
