-- The definitions of the hotel's reports: CODE|CATEGORY|中文|English. Each SELECT fills a table with the columns defined before it:
-- column(caption, width, kind). Amounts and counts are summed; grouped rows are printed below the name of their group. :NAME is a
-- parameter, :USER the current user. If the user can select several codes, the parameter contains them as ",A,B,". It is "*" or ",,"
-- if all are selected. A definition can also be XML, as that of POSTINGS. The table business_day has a single row with the
-- current date.

-- ARRIVAL|FRONT|今日到店客人表|Arrivals
REPORT(parameterDialog="EditExpArrDialog"){
parameter(name=arrdate, class=java.util.Date, description=到店日期 Arrival date, isForPrompting=true);
column(房号 Room, 58); column(姓名 Name, 102); column(房类 Type, 85); column(到店 Arrival, 50); column(离店 Departure, 55);
column(房数 Rooms, 45, count); column(房价 Rate, 55, right); column(公司 Company, 55);
select rmno, name, t.descript, strftime('%H:%M', arr), strftime('%m-%d', dep), rmnum, real_rate, company_name
from business_day b, front_desk f
left join room_type t on t.code = f.rmtype
where date(arr) = date(:arrdate) and
    iif(date(:arrdate) < date(b.biz_date),
        -- On a past day, these guests have arrived.
        (sta = IN_HOUSE or sta in DEPARTED) and rsv_class <> HOUSE_ACCOUNT and rsv_type = 'master',
        sta = RESERVED and rmnum > 0)
order by arr, accnt
}

-- DEPARTURE|FRONT|今日离店客人表|Departures
REPORT(parameterDialog="EditExpArrDialog"){
parameter(name=arrdate, class=java.util.Date, description=离店日期 Departure date, isForPrompting=true);
column(房号 Room, 58); column(姓名 Name, 122); column(到店 Arrival, 55); column(离店 Departure, 75); column(消费 Charges, 65, money);
column(付款 Payments, 65, money); column(余额 Balance, 65, money);
select rmno, name, strftime('%m-%d', arr), strftime('%m-%d %H:%M', dep), charge, pay, charge - pay
from front_desk, business_day b
where iif(date(:arrdate) < date(b.biz_date),
          -- On a past day, these guests have left.
          sta in DEPARTED and rsv_class <> HOUSE_ACCOUNT and rsv_type = 'master' and date(dep) = date(:arrdate),
          -- The list for today also contains the guests who should have left before.
          sta = IN_HOUSE and
              (date(dep) = date(:arrdate) or (date(dep) < date(:arrdate) and date(:arrdate) = date(b.biz_date))))
order by rmno, accnt
}

-- INHOUSE|FRONT|在店客人表|Guests in House
REPORT(){
column(房号 Room, 58); column(姓名 Name, 112); column(性别 Sex, 40); column(到店 Arrival, 55); column(离店 Departure, 55);
column(人数 Guests, 50, count); column(房价码 Rate code, 65); column(房价 Rate, 70, money);
select rmno, name, case sex when '1' then '男 M' when '2' then '女 F' end, strftime('%m-%d', arr), strftime('%m-%d', dep),
    adult, rate_code, iif(accnt in (select id from room_stay), real_rate, null)
from front_desk
where sta = IN_HOUSE and rsv_class <> HOUSE_ACCOUNT
order by rmno = '', rmno, accnt
}

-- ROOMSTATUS|ROOM|客房状态表|Room Status
REPORT(parameterDialog="EditCurrentRoomStaDialog"){
parameter(name=VARO_RMTYPE, class=java.lang.String, description=房类 Room type, isForPrompting=true);
parameter(name=VARO_FLAG, class=java.lang.String, description=房态 Status, isForPrompting=true);
parameter(name=VARO_FLOOR, class=java.lang.String, description=楼层 Floor, isForPrompting=true);
parameter(name=VARO_BUILDING, class=java.lang.String, description=楼号 Building, isForPrompting=true);
column(楼层 Floor, 0, group); column(房号 Room, 58); column(房类 Type, 85); column(房态 Status, 117); column(客人 Guest, 105);
column(离店 Departure, 60); column(清洁员 Cleaned by, 80);
select both(f.descript, f.descript_en), r.code, r.type_descript, both(s.descript, s.descript_en), g.name,
    strftime('%m-%d', m.dep), ''
from room_now r
join room_floor f on f.code = r.floor
join room_status s on s.room_sta = r.room_sta and s.occ_sta = r.occ_sta
left join master_base m on m.id = r.accnt
left join master_guest g on g.id = r.accnt
where (:VARO_RMTYPE in ('*', ',,') or instr(:VARO_RMTYPE, ',' || r.rmtype || ',')) and
    (:VARO_FLAG in ('*', ',,') or instr(:VARO_FLAG, ',' || s.code || ',')) and
    (:VARO_FLOOR in ('*', ',,') or instr(:VARO_FLOOR, ',' || r.floor || ',')) and
    (:VARO_BUILDING in ('*', ',,') or instr(:VARO_BUILDING, ',' || r.building || ','))
order by f.code, r.code
}

-- OUTOFORDER|ROOM|维修房表|Rooms out of Order
REPORT(parameterDialog="EditRoomOutOfOrderServiceDialog"){
parameter(name=type, class=java.lang.String, description=类型 Kind, isForPrompting=true);
parameter(name=begin, class=java.util.Date, description=开始日期 From, isForPrompting=true);
parameter(name=end, class=java.util.Date, description=结束日期 Until, isForPrompting=true);
column(房号 Room, 60); column(房类 Type, 145); column(楼层 Floor, 60); column(状态 Status, 120); column(开始 From, 75); column(结束 Until, 75);
with closed(rmno, sta, first, last) as (
    select rmno, iif(kind = 'OOO', OUT_OF_ORDER, OUT_OF_SERVICE), date(begin_date), date(end_date) from room_out
    union all
    select code, room_sta, '', ''
    from room_no
    where room_sta in (OUT_OF_ORDER, OUT_OF_SERVICE) and code not in (select rmno from room_out))
select room.code, room.type_descript, room.floor, both(status.descript, status.descript_en), first, last
from closed
join room_now room on room.code = closed.rmno
join room_status status on status.room_sta = closed.sta and status.occ_sta = VACANT
where :type in ('', closed.sta) and (:begin = '' or last = '' or last >= date(:begin)) and
    (:end = '' or first <= date(:end))
order by room.code, first
}

-- OCCUPANCY|ROOM|未来三十天出租率预测|Occupancy of the Next Thirty Days
REPORT(){
column(日期 Date, 95); column(客房 Rooms, 65, right); column(维修 Blocked, 65, right); column(到店 Arrivals, 65, count);
column(离店 Departures, 75, count); column(已售 Sold, 65, count); column(可售 Free, 70, count);
with recursive next_day(number, day) as (
    select 0, date(biz_date) from business_day
    union all
    select number + 1, date(day, '+1 day') from next_day where number < 29),
day_sum as (
    select next_day.day, sum(total) total, sum(blocked) blocked, sum(sold) sold,
        (select total(rmnum) from sold_room where sta = RESERVED and date(arr) = next_day.day) arrivals,
        (select total(rmnum) from sold_room where date(dep) = next_day.day) departures
    from next_day
    join free_room on free_room.day = next_day.day
    group by next_day.day)
select day || '  ' || printf('%.0f%%', 100.0 * sold / total), total, blocked, arrivals, departures, sold,
    total - blocked - sold
from day_sum
}

-- REVENUE|MANAGER|营业日报表|Daily Revenue
REPORT(parameterDialog="EditBeforeBizDateDialog"){
parameter(name=BIZ_DATE, class=java.util.Date, description=营业日期 Business date, isForPrompting=true);
column(项目 Item, 165); column(本日 Day, 80, money); column(去年同日 Last year, 85, money); column(本月 Month, 85, money);
column(去年同月 Last year, 90, money);
select both(t.descript, t.descript_en), total(iif(r.day = date(:BIZ_DATE), charge, 0)),
    total(iif(r.day = year_before(:BIZ_DATE), charge, 0)),
    total(iif(r.day between date(:BIZ_DATE, 'start of month') and date(:BIZ_DATE), charge, 0)),
    total(iif(r.day between date(year_before(:BIZ_DATE), 'start of month') and year_before(:BIZ_DATE), charge, 0))
from code_transaction t
left join revenue r on r.ta_code = t.code
where t.arrange_code < PAYMENT_CODES
group by t.code
order by t.code;
column(客房 Rooms, 165); column(本日 Day, 80, right); column(去年同日 Last year, 85, right); column(本月 Month, 85, right);
column(去年同月 Last year, 90, right);
with period(name, first, last) as (
    values ('day', date(:BIZ_DATE), date(:BIZ_DATE)),
        ('day last year', year_before(:BIZ_DATE), year_before(:BIZ_DATE)),
        ('month', date(:BIZ_DATE, 'start of month'), date(:BIZ_DATE)),
        ('month last year', date(year_before(:BIZ_DATE), 'start of month'), year_before(:BIZ_DATE))),
figure as (
    select period.name period, total(revenue.nights) sold, total(revenue.charge) money,
        (julianday(last) - julianday(first) + 1) * (select count(*) from room_no) rooms
    from period
    join usual_code
    left join revenue on revenue.ta_code = usual_code.room and revenue.day between first and last
    group by period.name),
line(number, caption, period, text) as (
    select 1, '售出房晚  Nights sold', period, printf('%d', sold) from figure
    union all
    select 2, '出租率  Occupancy', period, printf('%.1f%%', 100.0 * sold / rooms) from figure
    union all
    select 3, '平均房价  Average rate', period, printf('%.2f', coalesce(money / nullif(sold, 0), 0)) from figure
    union all
    select 4, '每房收入  Revenue per room', period, printf('%.2f', money / rooms) from figure)
select caption, max(iif(period = 'day', text, '')), max(iif(period = 'day last year', text, '')),
    max(iif(period = 'month', text, '')), max(iif(period = 'month last year', text, ''))
from line
group by number
order by number
}

-- BUDGET|MANAGER|预算完成情况表|Budget and Results
REPORT(parameterDialog="EditBeforeBizDateDialog"){
parameter(name=BIZ_DATE, class=java.util.Date, description=营业日期 Business date, isForPrompting=true);
column(项目 Item, 165); column(本月预算 Budget, 110, money); column(本月实际 Sold, 110, money); column(完成 Reached, 90, right);
with line(code, item, budget, sold) as (
    select i.code, both(i.descript, i.descript_en),
        (select total(value) from budget where item = i.code and budget_date = strftime('%Y%m', :BIZ_DATE)),
        (select total(charge) from revenue
         where ta_code = i.code and day between date(:BIZ_DATE, 'start of month') and date(:BIZ_DATE))
    from budget_item i)
select item, budget, sold, iif(budget > 0, printf('%.1f%%', 100 * sold / budget), '')
from line
order by code
}

-- NIGHTS|MANAGER|全年客房收入明细表|Room Revenue of the Year, Night by Night
REPORT(){
column(日期 Date, 70); column(房号 Room, 55); column(房类 Type, 90); column(房价码 Rate code, 80); column(房费 Room, 70, money);
column(早餐 Breakfast, 70, money); column(合计 Total, 70, money);
with night as (
    -- The codes of room charges begin with 10.
    select day, rmno, ratecode, total(iif(ta_code like '10%', charge, 0)) room,
        total(iif(ta_code = breakfast, charge, 0)) meal
    from revenue, usual_code
    where day >= (select date(biz_date, '-1 year') from business_day)
    group by day, rmno, ratecode)
select day, n.rmno, t.descript, n.ratecode, room, meal, room + meal
from night n
left join room_no r on r.code = n.rmno
left join room_type t on t.code = r.rmtype
where room <> 0 or meal <> 0
order by day, n.rmno
}

-- CASHIER|CASHIER|收银员交班表|Cashier's Shift
REPORT(parameterDialog="EditUserBizDateForm"){
parameter(name=BIZ_DATE, class=java.util.Date, description=营业日期 Business date, isForPrompting=true);
parameter(name=USER_CODE, class=java.lang.String, description=收银员 Cashier, isForPrompting=true);
parameter(name=CASHIER, class=java.lang.String, description=班次 Shift, isForPrompting=true);
column(付款方式 Payment, 0, group); column(时间 Time, 65); column(房号 Room, 58); column(姓名 Name, 122); column(账号 Account, 60);
column(收银员 Cashier, 60); column(班次 Shift, 50); column(金额 Amount, 90, money);
select a.ta_code || ' ' || both(a.ta_descript, a.ta_descript_en), strftime('%H:%M', a.gen_date), a.rmno, a.name,
    a.accnt, a.create_user, a.cashier, a.pay
from received_payment a
where date(a.biz_date) = date(:BIZ_DATE) and :USER_CODE in ('', a.create_user) and :CASHIER in ('', a.cashier || '')
order by a.ta_code, a.gen_date, a.accnt
}

-- The parameters HQ1, A1, B1 and so on are the sums from createGuestLedger() in calls/office/reports.cpp.
-- LEDGER|MANAGER|住客账借贷平衡表|Debit and Credit of the Guest Ledger
REPORT(parameterDialog="EditJieDaiReportDialog"){
parameter(name=BIZ_DATE, class=java.util.Date, description=营业日期 Business date, isForPrompting=true);
parameter(name=DMY, class=java.lang.String, description=期间 Covers, isForPrompting=true);
column(项目 Item, 265); column(借方 Debit, 120, money); column(贷方 Credit, 120, money);
select column1, column2, column3
from (values ('期初余额  Brought forward', :HQ1, 0), ('客房  Rooms', :A1, 0), ('餐饮  Food and drink', :A2, 0),
      ('其他服务  Other services', :A3, 0), ('现金  Cash', 0, :B1), ('银行卡  Bank cards', 0, :B2),
      ('其他付款  Other payments', 0, :B3), ('期末余额  Carried forward', 0, :HP1))
}

-- BALANCE|CASHIER|住客余额表|Balances of Guests
REPORT(){
column(房号 Room, 58); column(姓名 Name, 132); column(离店 Departure, 75); column(消费 Charges, 80, money);
column(付款 Payments, 80, money); column(余额 Balance, 80, money);
select rmno, name, date(dep), charge, pay, charge - pay
from master_base m
join master_guest g on g.id = m.id
where charge <> pay or (sta = IN_HOUSE and rsv_class <> HOUSE_ACCOUNT)
order by rmno, m.id
}

-- RECEIVABLE|CASHIER|应收账户余额表|Balances of Receivable Accounts
REPORT(){
column(账号 Account, 58); column(名称 Name, 142); column(最早未付 Owed since, 75); column(挂账 Charges, 75, money);
column(付款 Payments, 75, money); column(余额 Balance, 80, money);
select arno, name, date(since), charge, pay, balance from receivable where sta = ACTIVE or balance + 0 <> 0 order by arno
}

-- POSTINGS|CASHIER|入账明细表|Postings
<report xmlns="urn:practice:report">
<parameter name="BEGIN" class="java.util.Date"><parameterDescription>开始日期</parameterDescription>
<defaultValueExpression>select biz_date from business_day</defaultValueExpression></parameter>
<parameter name="END" class="java.util.Date"><parameterDescription>结束日期</parameterDescription>
<defaultValueExpression>select biz_date from business_day</defaultValueExpression></parameter>
<parameter name="TA_CODE" class="java.lang.String"><parameterDescription>账项代码</parameterDescription>
<property name="class" value="CodeInputEx"/><property name="suggestDatas"
value="select code, descript, descript_en descriptEn from code_transaction where is_halt = 'F' order by code"/></parameter>
<body>column(营业日期 Date, 0, group); column(时间 Time, 75); column(房号 Room, 58); column(账项 Item, 152); column(用户 User, 60);
column(消费 Charge, 80, money); column(付款 Payment, 80, money);
select date(biz_date), strftime('%m-%d %H:%M', gen_date), rmno, ta_code || ' ' || ta_descript, create_user, charge, pay
from account
where date(biz_date) between date(:BEGIN) and date(:END) and :TA_CODE in ('', ta_code)
order by biz_date, gen_date, id</body>
</report>

-- GREP!ACCOUNT_LIST|CASHIER|会员储值明细表|Entries of a Card Account
REPORT(){
parameter(name=ACCNT_ID, class=java.lang.String, description=储值账户 Account, isForPrompting=true);
column(日期 Date, 62); column(卡号 Card, 58); column(账项 Item, 105); column(备注 Remark, 82); column(用户 User, 48);
column(存入 Paid in, 70, money); column(支出 Taken out, 80, money);
select date(biz_date), card_no, both(ta_descript, ta_descript_en), ta_remark, create_user, pay + times_pay,
    charge + times_charge
from card_account
where accnt = cast(:ACCNT_ID as integer) and (:BEGIN_DATE = '' or date(biz_date) >= date(:BEGIN_DATE)) and
    (:END_DATE = '' or date(biz_date) <= date(:END_DATE))
order by id
}

-- GREP!POINT_LIST|CASHIER|会员积分明细表|Points of a Card
REPORT(){
parameter(name=CARD_NO, class=java.lang.String, description=内卡号 Inner card no., isForPrompting=true);
column(日期 Date, 65); column(来源 Source, 115); column(备注 Remark, 130); column(用户 User, 50);
column(产生 Earned, 75, money); column(使用 Used, 70, money);
select date(biz_date), both(descript, descript_en), remark, create_user, produce, apply
from card_point
where card_no = cast(:CARD_NO as integer) and (:BEGIN_DATE = '' or date(biz_date) >= date(:BEGIN_DATE)) and
    (:END_DATE = '' or date(biz_date) <= date(:END_DATE))
order by id
}
