-- The night audit: the steps that must be settled first, its processes, and the daily figures.
insert into audit_step(exec_order, descript, descript_en, win_name, is_must_zero) values
(1, '应到未到', 'Arrivals not checked in', 'arrivals', 'T'), (2, '应离未离', 'Departures still in house', 'departures', 'T'),
(3, '未定房价的房间', 'Rooms without a rate', 'prices', 'T'), (4, '未关账的收银员', 'Open shifts', 'shifts', 'T'),
(5, '未审核的调价', 'Rate changes not approved', 'adjustments', 'F');

-- `exec_type` is "A" for a process that closes the day, and "R" for one that creates a report. The durations are only
-- used for the progress bar.
insert into audit_process(exec_type, exec_order, exec_method_name, descript, descript_en, duration_pre) values
('A', 1, 'noShows', '应到未到转为未到店', 'Mark no-shows', 5), ('A', 2, 'roomCharges', '过房费', 'Room charges', 60),
('A', 3, 'fixedCharges', '过固定费用', 'Fixed charges', 15), ('A', 4, 'shifts', '关闭班次', 'Close shifts', 5),
('A', 5, 'rooms', '在住房转脏房', 'Occupied rooms to be cleaned', 5),
('R', 1, 'journal', '营业日报', 'Daily journal', 20), ('R', 2, 'vouchers', '会计凭证', 'Accounting vouchers', 10),
('R', 3, 'reports', '待稽核报表', 'Reports to be audited', 10);
-- The workstation that is running the night audit.
create table audit_run(station text, user_code text, at text);

-- The accounting export: revenue and payments of each day.
insert into bursar_code(code, descript, descript_en, bs_class, bs_no, list_order) values
('REV', '营业收入', 'Revenue', 'ZZ', '1', 1), ('PAY', '收款', 'Payments', 'SK', '2', 2);
update bursar_code set is_halt = 'F';
insert into bursar_item(code, kind, descript, descript_en) values
('1001', '资产', '库存现金', 'Cash'), ('1002', '资产', '银行存款', 'Bank'), ('1122', '资产', '应收账款', 'Receivables'),
('1131', '资产', '应收宾客账', 'Guest ledger'), ('2203', '负债', '会员卡储值', 'Members'' cards'),
('600101', '收入', '客房收入', 'Room revenue'), ('600102', '收入', '其他收入', 'Other revenue');
insert into bursar_def(bs_code, bs_item, remark, dc, data_src, data_clesses, list_order) values
('REV', '1131', '当日营业收入', '借', 'charge', 'FO', 1), ('REV', '1122', '当日应收账户收入', '借', 'charge', 'AR', 2),
('REV', '2203', '当日会员卡消费', '借', 'charge', 'CARD', 3), ('REV', '600101', '当日客房收入', '贷', 'charge', '1*', 4),
('REV', '600102', '当日其他收入', '贷', 'charge', '[2-8]*', 5), ('PAY', '1001', '当日现金收款', '借', 'pay', '90*', 1),
('PAY', '1002', '当日非现金收款', '借', 'pay', '9[1-36-9]*', 2), ('PAY', '1122', '当日转应收账', '借', 'pay', '95*', 3),
('PAY', '2203', '当日会员卡付款', '借', 'pay', '94*', 4), ('PAY', '1131', '当日宾客付款', '贷', 'pay', 'FO', 5),
('PAY', '1122', '当日应收账户付款', '贷', 'pay', 'AR', 6), ('PAY', '2203', '当日会员卡充值', '贷', 'pay', 'CARD', 7);
update bursar_def set is_halt = 'F';
create table bursar_out_history(id integer primary key, hotel_group_id default 2, hotel_id default 9, bs_code text, bs_item text,
    remark text, dc text, amount numeric, biz_date text);

-- Operations on accounts that need an approval.
insert into code_base(parent_code, code, descript, descript_en) values ('account_deal_record', 'ADJUST', '账目调整', 'Adjustment'),
('account_deal_record', 'CANCEL', '冲账', 'Reversal'), ('account_deal_record', 'CREDIT', '信用额', 'Credit limit');
create table account_deal_record(id integer primary key, hotel_group_id default 2, hotel_id default 9, state text default 'R', type text,
    accnt_type text, accnt text, reserve_one text default '', biz_date text, name text, value_before text, value_after text,
    remark text, create_user text, create_datetime text, audit_user text default '', audit_datetime text, audit_remark text default '');
insert into account_deal_record(state, type, accnt_type, accnt, biz_date, name, value_before, value_after, remark,
                                create_user, create_datetime)
select iif(n = 3, 'F', 'R'), iif(n % 2, 'ADJUST', 'CANCEL'), 'FO', id, biz_date, rmno || ' ' || name,
    printf('%.2f', real_rate), iif(n % 2, printf('%.2f', real_rate - 20), '0.00'), iif(n % 2, '空调有噪音', '重复入账'), 'LIN',
    datetime(biz_date, '+9 hours')
from (select m.id, m.rmno, m.real_rate, g.name, b.biz_date, row_number() over (order by m.id) as n
      from master_base m
      join master_guest g on g.id = m.id, business_day b
      where m.sta = IN_HOUSE and m.rsv_class = ORDINARY)
where n < 5
union all select 'R', 'CREDIT', 'AR', '801', biz_date, '青禾软件', '20000.00', '30000.00', '季度结算前', 'LIN',
    datetime(biz_date, '+10 hours')
from business_day
union all select 'R', 'CANCEL', 'POS', '', biz_date, 'R0001', '186.00', '0.00', '菜未上', 'LIN',
    datetime(biz_date, '+11 hours')
from business_day;
update account_deal_record set reserve_one = 'R0001' where accnt_type = 'POS';
