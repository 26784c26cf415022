-- Articles that are paid at once. They are posted to a house account.
insert into master_base(id, master_id, sta, rsv_class, arr, dep, biz_date, create_user)
select 10091, 10091, 'I', 'H', datetime(biz_date, '-30 days'), datetime(biz_date, '300 days'), biz_date, 'LIN'
from business_day;
insert into master_guest(id, name, name_combine, sex) values (10091, '现付账', 'Paid at Once', '0');
insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('account', 'business_accnt', '10091', 'MIVO', '现付账的账号', 'Account of shop sales'),
('member', 'point_money_rate', '100', 'MIVO', '积分兑换比例', 'Points for one of the currency'),
('account', 'payclient_print_num', '0', 'MIVO', '现付账单份数', 'Bills of a shop sale'),
('account', 'article_amount_mode_f', 'F', 'MIVO', '现付账可改价', 'Prices of shop sales can be changed');
create table account_article(id integer primary key, close_id integer, article_code text, article_descript text,
    quantity numeric, price numeric, charge numeric);
create index article_of on account_article(close_id);

-- Invoices, and invoice requests of guests from the marketplace.
create table receipt(id integer primary key, accnt_type text, accnt integer, company_name text, sta text, flag text, close_id text,
    amount numeric, org_amount numeric, pc_id text, remark text, create_user text, create_datetime text);
create table receipt_line(id integer primary key, receipt_id integer, receipt_no text, amount numeric, remark text);
insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('account', 'invoice_limit', 'F', 'MIVO', '允许超额开票', 'Invoices beyond the charges');
insert into taobao_invoice(accnt, rsv_man, invoice_type, invoice_title, taxpayer_i_d, post_type, provider, payer,
                           status, receiver_name, receiver_mobile)
select id, rsv_man, 1, '青禾软件', '91990100PRACTICE01', 0, 1, 1, '0', '', ''
from master_base
where id = 10110
union all select id, rsv_man, 2, '北岸机械', '', 1, 1, 1, '0', rsv_man, mobile from master_base where id = 10111
union all select id, rsv_man, 1, rsv_man, '', 2, 1, 1, '1', '', '' from master_base where id = 10112;
insert into taobao_facescan(order_id, guest_name, certificate_type, certificate_num, accnt, status, create_datetime)
select 'T' || m.id, g.name, '01', g.id_no, '', '0', d.biz_date
from master_base m
join master_guest g on g.id = m.id, business_day d
where m.id in (10110, 10111)
union all select 'T1', '林秋月', '01', '990101199001010027', '', '0', biz_date from business_day;

-- Payments by phone that were completed while the hotel's server was offline.
create table scan_log(id integer primary key, hotel_group_id default 2, hotel_id default 9, hotel_out_id text, scan_channel text, status text default 'SUCCESS',
    log_type text, accnt_type text default 'FO', master_id integer, accnt integer, account_id integer, total_fee numeric, create_datetime text, posted integer default 0);
insert into scan_log(hotel_out_id, scan_channel, log_type, master_id, accnt, total_fee, create_datetime)
select 'HX' || id, 'ALIPAY', 'NOT_IN_PMS', id, id, 188, datetime(biz_date, '+1 minute')
from master_base
where sta = IN_HOUSE and rsv_class = ORDINARY and id = master_id
order by id limit 2;
insert into scan_log(hotel_out_id, scan_channel, log_type, master_id, accnt, account_id, total_fee, create_datetime)
select 'HR' || a.id, 'ALIPAY', 'REFUND_NOT_IN_PMS', a.accnt, a.accnt, a.id, 50, datetime(m.biz_date, '+2 minutes')
from account a
join master_base m on m.id = a.accnt
where m.sta = IN_HOUSE and a.pay > 0
order by a.id limit 1;
insert into scan_log(hotel_out_id, scan_channel, log_type, master_id, accnt, total_fee, create_datetime)
select 'HF' || id, 'ALIPAY', 'FREEZE', id, id, 300, datetime(biz_date, '+3 minutes') from master_base where id = 10057;
insert into scan_log(hotel_out_id, scan_channel, log_type, accnt_type, master_id, accnt, account_id, total_fee,
                     create_datetime)
select 'HA1', 'WEIXIN', 'NOT_IN_PMS', 'AR', 801, 801, null, 5600, datetime(biz_date, '+4 minutes')
from business_day
union all select 'HA2', 'WEIXIN', 'REFUND_NOT_IN_PMS', 'AR', 801, 801, 31, 120, datetime(biz_date, '+5 minutes')
from business_day;

-- The bills of the restaurants.
create table pos_outlet(code text, descript text, descript_en text);
insert into pos_outlet values ('REST', '湖畔餐厅', 'Lakeside Restaurant'), ('BAR', '大堂吧', 'Lobby Bar');
create table pos_menu(id integer primary key, menu_no text, pos_code text, pay_code text, biz_date text, fee numeric);
create table pos_dish(id integer primary key, menu_id integer, descript text, descript_en text, num numeric, fee numeric, accnt text, code text, link_accnt_id text, biz_date text);
insert into pos_menu(id, menu_no, pos_code, pay_code, biz_date, fee)
select 1, 'R0001', 'REST', '9000', datetime(biz_date, '-1 day'), 186 from business_day union all
select 2, 'B0001', 'BAR', '9510', datetime(biz_date, '-1 day'), 68 from business_day union all
select 3, 'R0002', 'REST', '9000', biz_date, 92 from business_day union all
select 4, 'R0003', 'REST', '9500', datetime(biz_date, '-1 day'), 1200 from business_day union all
select 5, 'B0002', 'BAR', '9400', datetime(biz_date, '-1 day'), 58 from business_day;
insert into pos_dish(menu_id, descript, descript_en, num, fee, accnt, code) values
(1, '清蒸鲈鱼', 'Steamed Perch', 1, 128, '', '2000'), (1, '时蔬', 'Vegetables', 1, 38, '', '2000'), (1, '米饭', 'Rice', 4, 20, '', '2000'),
(2, '红酒', 'Red Wine', 1, 68, '', '9510'), (3, '面条', 'Noodles', 2, 92, '', '2000'), (4, '宴席', 'Banquet', 1, 1200, 'A1', '9500'), (5, '鸡尾酒', 'Cocktail', 1, 58, '', '9400');
update pos_dish set biz_date = (select biz_date from pos_menu where id = menu_id);
-- The wine was charged to a room.
update pos_dish set (accnt, link_accnt_id, fee) = (
    select a.accnt, a.id, a.charge
    from account a
    join master_base m on m.id = a.accnt
    where m.sta = IN_HOUSE and a.ta_code = '2020' and date(a.biz_date) = date(pos_dish.biz_date)
    order by a.id limit 1)
where menu_id = 2;
update pos_menu set fee = (select fee from pos_dish where menu_id = 2) where id = 2;
-- The cocktail was paid with a member's card.
insert into card_account(accnt, card_no, biz_date, ta_code, ta_descript, ta_descript_en, charge, gen_date, create_user,
                         create_datetime)
select a.id, c.card_no, p.biz_date, '2010', o.descript, o.descript_en, p.fee, datetime(p.biz_date, '+21 hours'), 'ZHOU',
    datetime(p.biz_date, '+21 hours')
from card_account_master a
join member_card c on c.inner_card_no = a.card_id, pos_menu p
join pos_outlet o on o.code = p.pos_code
where a.tag = 'BASE' and c.is_account = 'T' and c.card_no like 'M%' and p.id = 5
order by a.id limit 1;
update pos_dish set (accnt, link_accnt_id) = (select accnt, id from card_account order by id desc limit 1)
where menu_id = 5;
