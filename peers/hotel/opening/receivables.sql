-- Receivable accounts with balances that are easy to check by hand.
insert into code_base(parent_code, code, descript, descript_en) values
('ar_category', 'T', '旅行社', 'Travel Agent'), ('ar_limit_type', '1', '一级', 'Level 1'), ('ar_limit_type', '2', '二级', 'Level 2'),
('ar_cycle_type', 'M', '每月', 'Monthly'), ('ar_cycle_type', 'Q', '每季', 'Quarterly');
insert into code_transaction(code, descript, descript_en, arrange_code, category_code, cat_posting, cat_dept, cat_bal, cat_sum, app_scope) values
('3900', '客账转入', 'From a Folio', '39', 'SV', 'SV', 'OT', '02', 'OT', 'H'), ('3910', '营业点账单', 'Outlet Bill', '39', 'FB', 'FB', 'FB', '02', 'OT', 'H');
insert into code_base(parent_code, code, descript, descript_en) values ('userange', 'H', '系统', 'The Hotel Itself');
insert into code_base(parent_code, code, descript, descript_en, flag) values ('payment_category', 'T', '银行转账', 'Bank Transfer', 'T');
insert into code_transaction(code, descript, descript_en, arrange_code, category_code, cat_dept, cat_bal, code_tag, app_scope) values
('9320', '银行转账', 'Bank Transfer', '98', 'T', 'F', 'F', '0000', 'A');

create temp table payer(id, company, category, credit, sta, link, months);
insert into payer values
(801, 1, 'C', 20000, 'I', 0, 12), -- owes 2,880.00
(802, 2, 'C', 5000, 'I', 0, 12), -- owes 7,200.00, which is 2,200.00 above its limit
(803, 3, 'T', 30000, 'I', 803, 24), -- owes 7,038.00: forty guests in five months, of whom twenty-six are paid, and a minibar
(804, 4, 'T', 10000, 'O', 0, 0), -- closed, balance 0
(805, 7, 'C', 50000, 'I', 0, 12), -- owes 3,000.00; belongs to the hotel group
(806, 5, 'T', 50000, 'I', 803, 12); -- balance 0; pays the stays that the marketplace guarantees
insert into ar_master(id, arno, profile_type, profile_id, biz_date, sta, arr, dep, ar_cycle, ar_category, is_permanent,
                      pay_code, limit_type, salesman, phone, email, credit, link_id, remark, check_out_type, extra_flag,
                      create_user, create_datetime)
select p.id, 'AR-' || (p.id - 800), 'COMPANY', p.company, biz_date, p.sta, datetime(biz_date, '-12 months'),
    datetime(biz_date, p.months || ' months'), 'M', p.category, iif(p.id = 803, 'T', 'F'), '9100',
    iif(p.credit > 10000, '2', '1'), 'S01', c.phone, 'accounts' || p.company || '@example.com', p.credit, p.link,
    iif(p.id = 803, '每月 5 日对账', ''), iif(p.id = 805, 'hotel', ''), '000000000000000000000000000000', 'CHEN',
    datetime(biz_date, '-12 months')
from payer p
join company_base c on c.id = p.company, business_day;
insert into ar_master_guest(id, name, name2, linkman, language, nation, address)
select p.id, c.name, c.name2, c.linkman1, 'C', 'CN', '练习路 ' || p.company || ' 号'
from payer p
join company_base c on c.id = p.company;
insert into ar_account_sub(accnt, type, tag, ta_codes) select id, 'POSTING', '1', '*' from payer;

-- The days are counted back from the business date.
create temp table owed(accnt, days, ta_code, charge, pay, audited, guest);
with recursive n(i) as (select 0 union all select i + 1 from n where i < 39)
insert into owed
select 803, 150 - i / 8 * 30 - i % 8, '3900', 500, null, i < 32, i
from n
union all select 803, 89, '2020', 38, null, 1, 17
union all select 803, 20, '9320', null, 13000, 1, null
union all select 801, 30 - i, '3900', 1000, null, 1, i from n where i < 3
union all select 801, 10, '9210', null, 120, 1, null
union all select 802, 90 - i * 10, '3900', 1000, null, 1, i from n where i < 6
union all select 802, 1, '3910', 1200, null, 0, null
union all select 804, 80, '3900', 800, null, 1, 5
union all select 804, 50, '9320', null, 800, 1, null
union all select 805, 12 - i, '3900', 1500, null, 1, i + 20 from n where i < 2;
insert into ar_account(accnt, number, modu_code, biz_date, gen_date, create_datetime, ta_code, ta_descript,
                       ta_descript_en, arrage_code, quantity, charge, pay, guest_name, rmno, cashier, create_user,
                       audit_tag, audit_user)
select o.accnt, row_number() over (partition by o.accnt order by o.days desc, o.guest),
    case o.ta_code when '3910' then '04' when '3900' then '02' when '2020' then '02' else '22' end,
    datetime(biz_date, -o.days || ' days'), datetime(biz_date, -o.days || ' days', '11 hours'),
    datetime(biz_date, -o.days || ' days', '11 hours'), t.code, t.descript, t.descript_en, t.arrange_code, '1',
    printf('%.2f', o.charge), printf('%.2f', o.pay), f.zh || g.zh,
    iif(o.guest is null, '', 200 + o.guest % 6 * 100 + o.guest % 10 + 1), '1', 'CHEN', iif(o.audited, '1', '0'),
    iif(o.audited, 'CHEN', '')
from owed o
join code_transaction t on t.code = o.ta_code
left join family_name f on f.i = o.guest % 11
left join first_name g on g.i = o.guest % 7, business_day
order by o.accnt, o.days desc, o.guest;
create index receivable_of on ar_account(accnt);

-- Account 804 has paid its charge.
update ar_account set charge9 = charge, pay9 = pay where accnt = '804';
insert into ar_apply_detail_dto(accnt, number, inumber, charge, pay, biz_date, create_datetime, create_user, close_id)
select 804, 1, 2, 800, 800, biz_date, datetime(biz_date, '-50 days', '12 hours'), 'CHEN', 1 from business_day;
-- A restaurant bill on account 802, and a payment by phone on account 801.
update pos_dish set accnt = e.accnt, link_accnt_id = e.id
from ar_account e
where e.ta_code = '3910' and pos_dish.code = '9500';
update scan_log set account_id = e.id from ar_account e where e.ta_code = '9210' and scan_log.hotel_out_id = 'HA2';
