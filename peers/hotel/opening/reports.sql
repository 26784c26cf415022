-- Report categories, and the reports that are printed at the end of a shift, audited daily, or marked as favourites.
insert into report_category(code, descript, descript_en, list_order) values ('FRONT', '前台', 'Front Desk', 1),
('ROOM', '客房', 'Rooms', 2), ('CASHIER', '收银', 'Cashiers', 3), ('MANAGER', '经营', 'Management', 4);
create table report_express_define(id integer primary key, hotel_group_id default 2, hotel_id default 9, category_code text,
    report_code text, print_num integer default 1, is_halt text default 'F');
insert into report_express_define(category_code, report_code) values ('EXP_DAY', 'CASHIER'), ('EXP_RM', 'INHOUSE'),
('EXP_RM', 'ARRIVAL');
insert into report_audit(report_code) values ('REVENUE'), ('CASHIER'), ('BALANCE');
insert into report_my(report_code, report_user) values ('ARRIVAL', 'LIN'), ('CASHIER', 'LIN'), ('REVENUE', 'ZHOU');

-- Closed shifts.
create table closed_shift(close_user text, open_datetime text, close_datetime text);
insert into closed_shift
select u.column1, datetime(biz_date, '-1 day', u.column2), datetime(biz_date, '-1 day', u.column3)
from business_day,
    (values ('LIN', '7 hours', '15 hours'), ('CHEN', '15 hours', '23 hours'), ('ZHOU', '7 hours', '15 hours')) u;
create trigger shift_closed after delete on open_cashier begin
    insert into closed_shift
    values (old.user_code,
            coalesce((select max(close_datetime) from closed_shift where close_user = old.user_code),
                     (select biz_date from business_day)),
            datetime('now', 'localtime'));
end;
