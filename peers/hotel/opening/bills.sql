-- The documents that can be printed, and the screens that offer them.
create table bill_define(id integer primary key, hotel_group_id default 2, hotel_id default 9, code text, descript text,
    descript_en text, template text);
insert into bill_define(code, descript, descript_en) values
('201', '住宿登记单', 'Registration Form'), ('202', '预订确认单', 'Reservation Confirmation'),
('205', '宾客账单', 'Guest Bill'), ('206', '宾客账单（汇总）', 'Guest Bill, Summary'), ('207', '团队账单', 'Group Bill'),
('208', '应收账单', 'Receivable Bill'), ('209', '押金收据', 'Deposit Receipt'), ('210', '预付款收据', 'Advance Payment Receipt');
update bill_define set template = 'T' || code;
-- The layouts of the documents. A layout without a scene suits every document.
create table bill_template(id integer primary key, scene_code text, code text, descript text, descript_en text);
insert into bill_template(scene_code, code, descript, descript_en)
select case code when '201' then 'RECEPT' when '205' then 'FO_BILL' when '206' then 'FO_BILL' when '208' then 'AR_BILL'
        else '' end,
    template, descript, descript_en
from bill_define;
insert into bill_template(scene_code, code, descript, descript_en) values ('FO_BILL', 'T205L', '宾客账单（信纸）', 'Guest Bill on Letter Paper');

create table bill_scene_link(id integer primary key, hotel_group_id default 2, hotel_id default 9, scene_code text,
    bill_code text, is_default text default 'F', is_halt text default 'F', list_order integer default 100, copies integer default 1);
insert into bill_scene_link(scene_code, bill_code, is_default, list_order) values
('RECEPT', '201', 'T', 10), ('RESRV', '202', 'T', 10), ('FO_BILL', '205', 'T', 10), ('FO_BILL', '206', 'F', 20),
('GROUP_BILL', '207', 'T', 10), ('AR_BILL', '208', 'T', 10);

create table bill_print_log(id integer primary key, hotel_group_id default 2, hotel_id default 9, bill_code text,
    bill_data_id text, print_count text);

-- The signatures of a stay. Flag 20: registration form, 21: folio, 0: all documents that the stay is marked for.
create table guest_signature(stay integer, flag integer, file integer, primary key(stay, flag));
-- Bills with manual corrections.
create table bill_edition(id integer primary key, hotel_group_id default 2, hotel_id default 9, head_id integer, "date" text,
    code text, text text, time text, charge numeric, pay numeric);
