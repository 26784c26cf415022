-- Housekeeping: staff with their scores, lost items, rental items and stock.
insert into user(code, name, name_en, dept_code, job, sex, mobile, is_halt) values
('MEI', '梅芳', 'Mei Fang', 'HK', 'MAID', '2', '13800000006', 'F'), ('TAO', '陶静', 'Tao Jing', 'HK', 'MAID', '2', '13800000007', 'F');
insert into user_role(code, descript, descript_en, is_halt) values ('MAID', '客房服务员', 'Room Attendant', 'F');
insert into user_role_link select u.id, r.id from user u join user_role r on r.code = u.job where r.code = 'MAID';
insert into role_right values
('MAID', 'rsv!map'), ('MAID', 'rmsta!*'), ('MAID', 'hs!clean!work'), ('MAID', 'hs!repchk'), ('MAID', 'lf!*');
insert into code_base(parent_code, code, descript, descript_en) values
('hotel_job', 'MAID', '客房服务员', 'Room Attendant'),
('house_keep', 'DEP', '退房清扫', 'Cleaned after Departure'), ('house_keep', 'STAY', '住客清扫', 'Cleaned for a Guest'),
('house_keep', 'DEEP', '计划卫生', 'Deep Cleaning');
insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('house', 'keepingWaiterDept', 'HK|MAID', 'MIVO', '客房服务员的部门与岗位', 'Department and job of room attendants');
insert into house_keeping_scores(rmtype, sta_chg, base_score, extra_score, is_halt, list_order)
select code, column1, column2, 0, 'F', id from room_type, (values ('DEP', 1.5), ('STAY', 1));
insert into house_keeping_log(rmno, sta_old, sta_new, sta_occ_old, sta_occ_new, house_keeper, score, type, create_user,
                              create_datetime)
select code, 'D', 'R', iif(k < 34, 'O', 'V'), iif(k < 34, 'O', 'V'), iif(k % 2, 'MEI', 'TAO'), iif(k < 34, '1', '1.5'),
    'sys', 'ZHOU', datetime(biz_date, '+8 hours', (k * 5) || ' minutes')
from room_plan, business_day
where k % 5 = 2;

insert into lost_found_reg(bill_no, sta, goods_name, pick_man, pick_address, pick_date, host_name, get_name, get_ident,
                           get_date)
select 'F' || column1, 'I', column2, column3, column4, datetime(biz_date, column5 || ' days', '+10 hours'), '', column6,
    column7, iif(column6 = '', null, datetime(biz_date, '-1 days'))
from business_day,
    (values (1001, '黑色雨伞', '梅芳', '大堂', -9, '', ''), (1002, '儿童外套', '陶静', '306', -6, '李明', '990101198005050012'),
     (1003, '充电器', '梅芳', '512', -2, '', ''), (1004, '老花镜', '陶静', '餐厅', -1, '', ''));
insert into lost_found_rep(bill_no, sta, goods_name, lose_name, lose_mobile, lose_address, lose_date, rep_man)
select column1, column2, column3, column4, column5, column6, datetime(biz_date, column7 || ' days', '+18 hours'),
    column4
from business_day,
    (values ('L2001', 'I', '银色手链', '王佳怡', '13900000021', '泳池', -1),
     ('L2002', 'O', '围巾', '赵思远', '13900000022', '大堂', -12));

insert into code_rental_sort(code, descript, descript_en, code_type, is_halt) values
('DAY', '日常用品', 'Everyday Things', 'ZL', 'F'), ('ROOM', '客房用品', 'For the Room', 'ZL', 'F');
update code_rental_plu set sort_code = iif(code in ('UMB', 'CHG'), 'DAY', 'ROOM'), sta = 'R',
    price = iif(code = 'BAB', 30, 0);

insert into article_receipt_master(id, descript, descript_en, ta_no, lot_no, num, storage_date, biz_date, create_user)
select 1, '饮料', 'Drinks', 'RK0001', 'A1', 72, datetime(biz_date, '-3 days'), datetime(biz_date, '-3 days'), 'CHEN'
from business_day;
insert into article_receipt_detail(master_id, article_code, descript, descript_en, unit, price, total_price, num)
select 1, code, descript, descript_en, unit, price / 2, price * 12, 24
from code_article
where code in ('W01', 'W02', 'W03');
