/* The SELECT statement of each list, after its code. #CONDITION# is the condition that the client sends. It contains the
   aliases of the tables, and the client reads the labels of the columns. Therefore, neither can be changed. Archived
   records are in the same tables as current ones, so the lists for them are the same. The client also knows some other
   lists by several codes. The table business_day has a single row with the current date.

   checkoutBill selects gen_date twice, because the client expects a date and a time. The client gets the SQL of this
   list, so it contains no comments. */

-- list_user_f
select id, code, name descript, name_en descriptEn, name, dept_code deptCode, job, sex
from user
where is_halt = 'F' and #CONDITION#

-- list_work_station_f
select id, code, descript, descript_en descriptEn, mac, computer_info computerInfo, is_halt isHalt,
    iif(is_halt = 'T', 'H', 'R') status -- H: inactive, R: in use
from work_station
where #CONDITION#

-- hotelGroupHelp
select id code, descript, descript_en descriptEn from hotel where #CONDITION#

-- listMarqueeData
select id, header, body, timestamp, time_to_live timeToLive
from async_message
where header like '%MARQUEE%' and #CONDITION#

-- list_day_use_show
select m.id masterId, g.name, m.rmno, m.arr, m.dep, m.charge - m.pay balance
from master_base m
join master_guest g on g.id = m.id
where m.rsv_class = DAY_USE and m.sta = IN_HOUSE and #CONDITION#

-- business_f
select code, descript, descript_en descriptEn
from code_transaction a
where is_halt = 'F' and code in (select ta_code from code_article where is_halt = 'F') and #CONDITION#

-- building
select code, descript, descript_en descriptEn
from code_base a
where parent_code = 'building' and is_halt = 'F' and #CONDITION#

-- floor
select code, descript, descript_en descriptEn from room_floor a where is_halt = 'F' and #CONDITION#

-- list_room_feature_f
select code, descript, descript_en descriptEn
from code_base a
where parent_code = 'room_feature' and is_halt = 'F' and #CONDITION#

-- list_rmtype_f
select id, code, descript, descript_en descriptEn, rmclass, quantity, rate
from room_type a
where is_halt = 'F' and #CONDITION#

-- list_rsvtype_f
select code, descript, descript_en descriptEn from code_rsv_type a where is_halt = 'F' and #CONDITION#

-- list_ratecode_f
select id, code, descript, descript_en descriptEn, category, market, src, packages, cms_code, parent_code parentCode,
    is_dayuse isDayuse
from code_ratecode a
where is_halt = 'F' and #CONDITION#

-- list_ratecode_detail_f
select code, rmtype, date rsvDate, rate1 realRate, rate1 negoRate from code_ratecode_detail a where #CONDITION#

-- list_rsvrate_f
select a.rmtype, a.rsv_date rsvDate, a.ratecode, a.nego_rate negoRate, a.real_rate realRate
from rsv_rate a
where #CONDITION#

-- list_resrv_not_checkIn
select
    -- Each room of a reservation has a stay, or is only counted in a block (rsv_src) until then.
    coalesce(m.id, rs.id) id, rs.accnt rsvId, rs.id rsvSrcId, coalesce(m.rmno, '') rmno, rs.rmtype,
    coalesce(n.name, g.name) name, coalesce(m.arr, rs.rsv_arr_date) arr, coalesce(m.dep, rs.rsv_dep_date) dep
from rsv_src rs
join master_base a on a.id = rs.accnt
join master_guest g on g.id = a.id
left join master_base m on m.master_rsv_src_id = rs.id and m.sta = RESERVED
left join master_guest n on n.id = m.id
where a.sta = RESERVED and (m.id is not null or rs.rmnum > 0) and #CONDITION#

-- list_code_packages_f
select code, descript, descript_en descriptEn, amount from code_package a where #CONDITION#

-- list_cmscode_f
select code, descript, descript_en descriptEn from code_cms where #CONDITION#

-- list_master_f
select a.id masterId, b.name, b.name descript, a.rmno, a.arr, a.dep, '' mstype
from master_base a
join master_guest b on b.id = a.id
where a.sta in (IN_HOUSE, CHECKED_OUT, LEFT_ACCOUNT_OPEN) and #CONDITION#
order by a.arr desc, a.id limit 100

-- list_salesman_f
select a.code, a.name descript, a.name2 descriptEn, a.name, a.sex, a.mobile, a.territory, b.sta, b.dept,
    b.sales_group salesGroup
from sales_man a
join sales_man_business b on b.sales_man = a.code and b.hotel_id = #HOTEL_ID#
where #CONDITION#
order by a.code

-- list_sales_group_f
select code, parent_code parentCode, descript, descript_en descriptEn, leader, is_halt isHalt, list_order listOrder
from sales_group a
where #CONDITION#
order by list_order, code

-- salesGroup_f
select code, descript, descript_en descriptEn
from sales_group a
where is_halt = 'F' and #CONDITION#
order by list_order, code

-- department_f
select code, descript, descript_en descriptEn from user_dept a where #CONDITION# order by code

-- salesTerritory_f
select code, descript, descript_en descriptEn from code_base a where parent_code = 'sale_territory' and #CONDITION#

-- list_company_f
select b.id, b.name, b.name descript, b.name2 descriptEn, a.market, a.src, a.saleman, a.sys_cat, a.code1, a.code3,
    b.id companyId, b.linkman1
from company_type a
join company_base b on b.id = a.company_id
where a.sta = ACTIVE and #CONDITION#

-- descReason
select code, descript, descript_en descriptEn
from code_reason a
where coalesce(code_category, '') in ('', 'DSC') and -- DSC: reasons for discounts
    coalesce(is_halt, 'F') <> 'T' and #CONDITION#

-- room_maint_reason
select code, descript, descript_en descriptEn
from code_reason a
where code_category in ('OOO', 'OS') and -- OOO: reasons for rooms out of order, OS: out of service
    coalesce(is_halt, 'F') <> 'T' and #CONDITION#

-- findMasterBase_f
select id, id masterId,
    'D' masterBaseType, -- a current stay, not an archived one
    sta, rsv_class rsvClass, rmno, arr, dep
from master_base
where #CONDITION#

-- list_master_cur_f
select a.id, a.rmno, a.rmtype, a.sta, a.arr, a.dep, a.real_rate realRate, b.name, b.name2, b.id_no idNo
from
    -- The condition can also contain the columns `id` and `master_id`, which front_desk doesn't have.
    (select f.*, m.id, m.master_id from front_desk f join master_base m on m.id = f.accnt) a
join master_guest b on b.id = a.id
where a.sta in (IN_HOUSE, RESERVED, LEFT_ACCOUNT_OPEN) and #CONDITION#

-- list_guest_profile_f
select a.id, a.name, a.sex, a.birth, a.id_code idType, a.id_no idNo, a.address, a.nation country, a.race, a.division
from (select b.*, g.street address, g.division,
          -- max() makes SQLite take the address from the latest stay.
          max(g.id)
      from known_guest k
      join guest_base b on b.id = k.id
      left join master_guest g on g.profile_id = b.id
      group by b.id) a
where #CONDITION#
order by a.name limit 20

-- ListMemberCard
select c.card_no, c.inner_card_no, c.member_id memberId, c.sta, c.level, l.descript level_descript,
    l.descript_en level_descript_en, c.date_begin, c.date_end, c.is_account isAccount, m.name, m.name2, m.id_no,
    m.mobile
from member_card c
join member m on m.id = c.member_id
left join card_level l on l.code = c.level
where #CONDITION#
order by c.sta, c.card_no

-- list_I_rmtype_f
select code, descript, descript_en descriptEn from room_type a where is_halt = 'F' and #CONDITION#

-- list_I_room_floor_f
select code, descript, descript_en descriptEn from room_floor a where is_halt = 'F' and #CONDITION#

-- card_level_f
select code, descript, descript_en descriptEn, card_type from card_level a where is_halt = 'F' and #CONDITION#

-- list_sysOption_f
select a.* from sys_option a where #CONDITION# order by a.catalog, a.item

-- auth_code_parent_yun
select id, code, descript, descript_en descriptEn
from user_auth a
where coalesce(parent_code, '') = '' and #CONDITION#
order by a.id

-- list_bill_printer
select id, bill_code, descript printDescript, printer1, printer2, list_order, is_halt isHalt, create_user,
    create_datetime, modify_user, modify_datetime
from bill_printer a
where #CONDITION#
order by a.list_order, a.id

-- list_bill_template_f
select code, descript, descript_en descriptEn from bill_template a where #CONDITION# order by a.code

-- billCodeList
select code, descript, descript_en descriptEn, template from bill_define where #CONDITION#

-- list_bill_sceneCode_yun
select a.id, a.hotel_group_id hotelGroupId, a.hotel_id hotelId, a.scene_code sceneCode, a.bill_code billCode,
    a.is_default isDefault, a.is_halt isHalt, a.list_order listOrder, a.copies
from bill_scene_link a
where #CONDITION#
order by a.list_order

-- checkoutBill
select a.accnt, a.gen_date, a.ta_code, a.ta_descript, a.gen_date, a.charge, a.pay
from account a
where #CONDITION#
order by a.gen_date, a.id

-- checkOutBillHis
select a.accnt, a.gen_date, a.ta_code, a.ta_descript, a.gen_date, a.charge, a.pay
from account a
where #CONDITION#
order by a.gen_date, a.id

-- arCheckoutBill
select a.ta_descript, a.charge, a.pay from receivable_bill a where #CONDITION# order by a.gen_date, a.id

-- list_hmaster_f
select m.id, g.name, m.arr, m.dep, m.charge - m.pay balance,
    iif(m.sta = CHECKED_OUT, 'H', 'D') master_class -- H: closed house account, D: open one
from master_base m
join master_guest g on g.id = m.id
where m.rsv_class = HOUSE_ACCOUNT and #CONDITION#
order by g.name

-- rsv_limit
select * from rsv_limit a where #CONDITION#

-- invoice_list_f
select t1.id recepitId, l.id recepitDetailId, t1.sta receipt_type, t1.company_name, l.receipt_no, l.amount,
    t1.org_amount, t1.close_id, t1.remark, t1.create_user, t1.create_datetime, t1.accnt
from receipt t1
join receipt_line l on l.receipt_id = t1.id
where #CONDITION#
order by t1.id

-- list_close_id_f
select a.close_id code, s.at descript, s.at descriptEn, s.charge
from
    -- The settlements of a room, for each of its guests.
    (select distinct m.id accnt, b.close_id, b.hotel_group_id, b.hotel_id
      from invoiceable_line b
      join master_base o on o.id = b.accnt
      join master_base m on m.master_id = o.master_id
      where b.close_flag = SETTLED) a
join
    -- The time and the amount of each settlement.
    (select close_id, strftime('%Y-%m-%d %H:%M', max(modify_datetime)) at, round(total(billed), 2) charge
      from invoiceable_line
      where close_flag = SETTLED
      group by close_id) s on s.close_id = a.close_id
where #CONDITION#
group by a.close_id

-- compositeAccoutQuery_f
select a.id, a.accnt, a.accnt masterId,
    'F' his, -- not archived
    a.rmno, g.name, a.ta_code, a.ta_descript,
    a.ta_descript_en ta_descriptEn, a.charge, a.pay, a.gen_date, a.create_user, a.cashier, a.ta_no, a.ta_remark
from account a
left join master_guest g on g.id = a.accnt
where #CONDITION#
order by a.gen_date desc, a.id desc

-- posPayway
select code, descript, descript_en descriptEn
from code_transaction
where arrange_code > PAYMENT_CODES and app_scope like '%P%' and -- P: for restaurants and other points of sale
    #CONDITION#

-- posQueryList
select pm.*, o.descript pos_descript, o.descript_en pos_descript_en, t.descript pay_descript,
    t.descript_en pay_descript_en
from (select id, menu_no, pos_code, pay_code, date(biz_date) biz_date, fee from pos_menu) pm
join pos_outlet o on o.code = pm.pos_code
left join code_transaction t on t.code = pm.pay_code
where #CONDITION#
order by pm.id

-- posDishQueryList
select pd.* from pos_dish pd where #CONDITION# order by pd.id

-- room_floor_yun
select a.* from room_floor a where #CONDITION# order by a.list_order, a.code

-- roomType_code_yun
select a.* from room_type a where #CONDITION# order by a.list_order, a.id

-- roomNo_code_yun
select a.*, p.extno, p.extno_long, d.lock_no
from room_no a
left join phone_extno p on p.rmno = a.code
left join doorcard_map d on d.rmno = a.code
where #CONDITION#
order by a.code

-- transaction_code_yun
select a.* from code_transaction a where #CONDITION# order by a.code

-- resrvType_code_yun
select a.* from code_rsv_type a where #CONDITION# order by a.list_order, a.id

-- offerReason_code_yun
select a.* from code_reason a where #CONDITION# order by a.list_order, a.id

-- code_room_class
select a.* from code_room_class a where #CONDITION# order by a.list_order, a.id

-- refund_code
select a.code, a.descript, a.descript_en descriptEn
from code_transaction a
where a.is_halt = 'F' and a.arrange_code > PAYMENT_CODES and #CONDITION#
order by a.code

-- reportCenter_f
select center.id, center.code, center.alias_code, center.rep_category, center.descript, center.descript_en,
    center.is_sys, center.param_win
from report_center center
where center.is_halt = 'F' and #CONDITION#
order by center.list_order, center.id

-- reportMy_f
select a.id, a.report_code, b.alias_code, b.rep_category, b.descript, b.descript_en
from report_my a
join report_center b on b.code = a.report_code
where #CONDITION#
order by a.id

-- list_report_audit_f
select a.id, a.report_code, b.alias_code, b.rep_category, b.descript, b.descript_en
from report_audit a
join report_center b on b.code = a.report_code
where #CONDITION#
order by a.id

-- reportCenterCategory_f
select code, descript, descript_en descriptEn
from report_category
where is_halt = 'F' and #CONDITION#
order by list_order

-- roleGrid_f
select code, descript, descript_en descriptEn from user_role where is_halt = 'F' and #CONDITION#

-- r
select distinct code, descript, descript_en descriptEn from room_status where #CONDITION#

-- room_floor
select code, descript, descript_en descriptEn from room_floor where #CONDITION#

-- activeHotelIdList
select id code, descript, descript_en descriptEn from hotel where #CONDITION#

-- activeHotelList
select code, descript, descript_en descriptEn from hotel where #CONDITION#

-- selUser
select code, name descript, name_en descriptEn from user where is_halt = 'F' and #CONDITION#

-- roomType
select code, descript, descript_en descriptEn from room_type where is_halt = 'F' and #CONDITION#

-- rateCode
select code, descript, descript_en descriptEn from code_ratecode where is_halt = 'F' and #CONDITION#

-- ratecodeGroupHelp
select code, descript, descript_en descriptEn from code_ratecode where is_halt = 'F' and #CONDITION#

-- marketCodeWithFlag
select code, descript, descript_en descriptEn from code_base where parent_code = 'market_code' and #CONDITION#

-- src_code_f
select code, descript, descript_en descriptEn from code_base where parent_code = 'src_code' and #CONDITION#

-- list_grp_f
select a.id, b.name descript, b.name_combine descriptEn, a.arr, a.dep
from master_base a
join master_guest b on b.id = a.id
where a.rsv_class = GROUP_RESERVATION and #CONDITION#

-- card_type_f
select code, descript, descript_en descriptEn from card_type where is_halt = 'F' and #CONDITION#

-- listCloseCashier_f
select close_user, open_datetime, close_datetime from closed_shift where #CONDITION# order by close_datetime

-- lost_found_reg_f
select l.*, l.pick_descript pic_descript
from lost_found_reg l, business_day d
where (coalesce(l.get_name, '') = '' or date(l.get_date) >= date(d.biz_date)) and -- not collected before today
    #CONDITION#
order by l.id desc

-- lost_found_rep_f
select l.*
from lost_found_rep l
where coalesce(l.sta, '') = 'I' and -- still lost
    #CONDITION#
order by l.id desc

-- history_lost_found_reg_f
select l.*, l.pick_descript pic_descript
from lost_found_reg l, business_day d
where l.get_name <> '' and date(l.get_date) < date(d.biz_date) and #CONDITION#
order by l.id desc

-- history_lost_found_rep_f
select l.* from lost_found_rep l where l.sta <> 'I' and #CONDITION# order by l.id desc

-- house_keeping_log_f
select a.id, a.rmno, a.sta_old, a.sta_new, a.sta_occ_old, a.sta_occ_new, a.sta_chg, a.house_keeper, a.score,
    a.ta_remark, a.type, a.create_user, a.create_datetime
from house_keeping_log a
where #CONDITION#
order by a.create_datetime desc, a.id desc

-- list_house_keeping_scores
select id, rmtype, sta_chg, base_score, extra_score, extra_begin_date, extra_end_date, extra_remark, is_halt, list_order
from house_keeping_scores
where #CONDITION#
order by list_order, id

-- rental_th_f
select a.accnt, plu.descript, plu.descript_en, a.quantity, plu.price, c.name guest_name, d.rmno guest_rmno,
    c.mobile guest_mobile, a.begin_datetime, a.sta
from rental a
join code_rental_plu plu on plu.code = a.plu_code
join master_base d on d.id = a.accnt
join master_guest c on c.id = a.accnt
where #CONDITION#
order by a.begin_datetime desc, a.id desc

-- rental_ud_f
select crp.id, crp.code, crp.descript, crp.descript_en, crp.price, crp.quantity, crp.sort_code,
    crs.descript sort_descript, crs.descript_en sort_descript_en
from code_rental_plu crp
join code_rental_sort crs on crs.code = crp.sort_code
where #CONDITION#
order by crp.code

-- rental_sort_f
select crs.id, crs.code, crs.descript, crs.descript_en from code_rental_sort crs where #CONDITION# order by crs.code

-- article_list_f
select id, code, descript, descript_en, price, ta_code, unit, is_halt, is_group
from code_article
where #CONDITION#
order by code

-- list_article_receipt_f
select a.id, a.descript, a.descript_en descriptEn, a.num, a.ta_no taNo, a.lot_no lotNo, a.storage_date storageDate,
    a.remark, a.biz_date bizDate
from article_receipt_master a
where #CONDITION#
order by a.id desc

-- findMasterAr_f
select t.id, t.arno, b.name, b.name descript, b.name2 descriptEn, t.sta, t.ar_category, t.balance, t.credit, t.since,
    t.arr, t.dep, t.salesman, t.remark, t.profile_type, t.profile_id
from receivable t
join ar_master_guest b on b.id = t.id
where #CONDITION#
order by t.id

-- list_ar_f
select t.id, t.id code, b.name descript, b.name2 descriptEn
from ar_master t
join ar_master_guest b on b.id = t.id
where #CONDITION#
order by t.id

-- list_guest_f
select b.id, a.sys_cat, a.sta, b.name, b.name2, b.sex, b.birth, b.id_no, c.mobile, a.manual_no, a.membership_no,
    a.market, a.saleman, a.vip, d.times_in, a.create_datetime
from guest_type a
join guest_base b on b.id = a.guest_id
join guest_link_base c on c.id = a.guest_id
left join guest_production d on d.guest_id = a.guest_id
where a.hotel_id = #HOTEL_ID# and #CONDITION#
order by b.name, b.id

-- list_company_all_f
select b.id, a.sys_cat, a.sta, b.name, a.manual_no, a.code1, a.code3, a.market, a.saleman, b.linkman1, b.mobile,
    b.phone, a.valid_end, a.create_datetime
from company_type a
join company_base b on b.id = a.company_id
where #CONDITION#
order by b.name, b.id

-- ListStatisticDetail
select a.accnt, a.rmno, a.name, a.arr, a.dep, a.nights, a.ratecode, a.production_rm, a.production_ttl, a.biz_date
from stay_production a
where #CONDITION#
order by a.arr desc, a.accnt desc

-- codeRsvSpecial
select code, descript, descript_en from code_base where parent_code = 'rsv_special' and #CONDITION#

-- list_phoneExtno_f
select a.id, a.rmno, a.extno, a.extno_long, r.rmtype, r.floor
from phone_extno a
left join room_no r on r.code = a.rmno
where a.extno <> '' and #CONDITION#
order by a.rmno

-- list_userContact_f
select a.id, a.code, a.name, a.phone, a.mobile, d.descript, d.descript_en
from user a
left join user_dept d on d.code = a.dept_code
where a.is_halt = 'F' and #CONDITION#
order by a.code

-- list_contact_f
select a.* from contact a where #CONDITION# order by a.list_order, a.code

-- list_open_cashier_f
select o.user_code userCode, o.cashier, u.name, u.name_en nameEn,
    -- The transaction codes of cash payments begin with 90, and those of bank cards with 91.
    total(iif(a.ta_code like '90%', a.pay, 0)) cash,
    total(iif(a.ta_code like '91%', a.pay, 0)) card, total(iif(a.ta_code > '92', a.pay, 0)) other
from open_cashier o
join user u on u.code = o.user_code
left join (select received_payment.* from received_payment join business_day using (biz_date)) a
    on a.create_user = o.user_code
where #CONDITION#
group by o.user_code

-- list_card_accountMaster_f
select id accnt, tag, name, remark, sta, pay, charge, credit, freeze, times_pay, times_charge
from card_account_sum
where #CONDITION#
order by tag <> 'BASE', id

-- ListCardAccount_f
select a.id, a.card_no, a.biz_date, a.ta_descript, a.ta_descript_en, a.pay, a.charge, a.times_pay, a.times_charge,
    a.ta_no, a.ta_remark, a.gen_date, a.create_user, a.struck
from card_account a
where #CONDITION#
order by a.id desc

-- list_card_account_type_f
select code, tag, descript, descript_en descriptEn, times_allow, charge_pt from card_account_type where #CONDITION#

-- ListCardAccountFreeze_f
select id, amount, expiry_date, bill_no, remark, create_user, hotel_id
from card_freeze, business_day d
where date(expiry_date) >= date(d.biz_date) and #CONDITION#
order by id desc

-- listScanPayForCard
select ca.id, ca.pay, ca.ta_code, ca.ta_descript, ca.ta_descript_en, ca.scan_no ta_remark, ca.biz_date, ca.gen_date
from (select e.*, m.card_id from card_account e join card_account_master m on m.id = e.accnt where e.scan_no <> '') ca
where #CONDITION#
order by ca.id desc

-- ListCardPoint_f
select cp.id, cp.card_no, cp.biz_date, cp.produce, cp.apply, cp.src, cp.descript, cp.descript_en, cp.exchange_no,
    cp.remark, cp.create_user
from card_point cp
where #CONDITION#
order by cp.id desc

-- exchange_item_list_f
select code, descript, descript_en descriptEn, point from exchange_item where #CONDITION#

-- couponConfig
select 'MEAL' code, '餐饮' descript, 'Meals' descriptEn
from business_day -- a table with a single row
where #CONDITION#
union all select 'LEISURE', '康乐', 'Leisure' from business_day

-- couponList
select id, code, descript, descript_en, kind coupon_type, is_halt from coupon_type where #CONDITION# order by code

-- couponCodeHotelList
select code, descript, descript_en descriptEn from coupon_type where #CONDITION#

-- couponAllCodeList
select code, descript, descript_en descriptEn from coupon_type where #CONDITION#

-- couponDetailList
select a.id, a.no, a.coupon_code, a.coupon_name, a.sta, a.sale_card_no, a.sale_card_mobile, a.sale_card_email, a.e_date
from (select *, coupon_no no from coupon) a
where #CONDITION#
order by a.id desc

-- couponPacksList
select id, code, descript, descript_en, price, is_halt from coupon_pack where #CONDITION# order by code

-- couponPacksDetailList
select cpd.id, cpd.coupon_code, t.descript, t.descript_en, cpd.quantity, cpd.is_variable, cpd.is_halt
from coupon_pack_detail cpd
left join coupon_type t on t.code = cpd.coupon_code
where #CONDITION#

-- listCouponDetailByCon
select a.id, a.no, a.coupon_code, a.coupon_name, a.sta, a.sale_card_no, a.sale_card_mobile, a.suit_cashier_point,
    'F' isDis, 'F' isPayCard, 'F' isPaperCoupon, a.use_hotel_code, a.used use_date, a.use_master_id, a.e_date
from (select *, coupon_no no, '' sno, card_id sale_card_id from coupon) a
where #CONDITION#
order by a.id desc
