-- Articles for whoever pays at once. They are booked on an account of the house.
insert into master_base(id, master_id, sta, rsv_class, arr, dep, biz_date, create_user)
select 10091, 10091, 'I', 'H', datetime(biz_date, '-30 days'), datetime(biz_date, '300 days'), biz_date, 'LIN' from business_day;
insert into master_guest(id, name, name_combine, sex) values (10091, '现付账', 'Paid at Once', '0');
insert into sys_option(catalog, item, set_value, lic_code, descript, descript_en) values
('account', 'business_accnt', '10091', 'MIVO', '现付账的账号', 'Account of article sales'),
('account', 'payclient_print_num', '0', 'MIVO', '现付账单份数', 'Bills of an article sale'),
('account', 'article_amount_mode_f', 'F', 'MIVO', '现付账可改价', 'Prices of article sales can be changed');
create table account_article(id integer primary key, close_id integer, article_code text, article_descript text,
    quantity numeric, price numeric, charge numeric);
create index article_of on account_article(close_id);
-- Where a sequence of numbers stands.
create table sequence(code text primary key, pos_cur integer, pos_interval integer default 1);
insert into sequence(code, pos_cur) values ('TANO', 41);
