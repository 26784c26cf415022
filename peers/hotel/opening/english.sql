-- Translations for hotels with English data: names that have no English field, and texts of users.
insert or ignore into word values
('湖畔练习酒店', 'Lakeside Practice Hotel'), ('湖畔练习', 'Lakeside Practice'), ('湖畔市练习路1号', '1 Practice Road, Lakeside'), ('湖畔市', 'Lakeside'),
('晨光科技', 'Morning Light Technology'), ('现付账', 'Paid at Once'), ('马晨', 'Ma Chen'), ('高原', 'Gao Yuan'), ('宋雨', 'Song Yu'),
('唐宁', 'Tang Ning'), ('方圆', 'Fang Yuan'), ('叶青', 'Ye Qing'),
('交接', 'Handover'), ('下午三点前厅例会', 'Front office meeting at 3 p.m.'), ('叫醒', 'Wake-up call'),
('欢迎使用湖畔练习酒店', 'Welcome to the Lakeside Practice Hotel'), ('有快递在前台', 'A parcel is at the front desk'),
('朋友来访，请回电', 'A friend came by, please call back'), ('贵宾', 'VIP'), ('客人在等', 'The guest is waiting'),
('空调有噪音', 'Noisy air conditioning'), ('重复入账', 'Posted twice'), ('季度结算前', 'Until the quarter is settled'), ('菜未上', 'Never served'),
('每月 5 日对账', 'Statement on the 5th'), ('黑色雨伞', 'Black umbrella'), ('儿童外套', 'Child''s coat'), ('充电器', 'Charger'),
('老花镜', 'Reading glasses'), ('银色手链', 'Silver bracelet'), ('围巾', 'Scarf'), ('大堂', 'Lobby'), ('餐厅', 'Restaurant'), ('泳池', 'Pool'),
('瓶', 'Bottle'), ('罐', 'Can'), ('桶', 'Cup'), ('件', 'Piece'), ('只', 'Piece'),
('标准价', 'Standard Rate'), ('含双早', 'Two Breakfasts'), ('提前预订', 'Book Ahead'), ('不可取消', 'No Cancellation'),
('连住优惠', 'Stay Longer'), ('一周长住', 'A Whole Week'), ('湖畔周末', 'Weekend at the Lake'), ('冬日赏雪', 'Snow in Winter'),
('春日花开', 'Spring Flowers'), ('秋叶', 'Autumn Leaves'), ('住两晚以上享受优惠', 'From two nights on'), ('住满七晚', 'Seven nights'),
('周末湖景房', 'Lake view rooms at the weekend'), ('集团暑期', 'Summer'), ('早餐券', 'Breakfast Coupon'),
('资产', 'Asset'), ('负债', 'Liability'), ('收入', 'Revenue'), ('当日营业收入', 'Charges'), ('当日应收账户收入', 'Charged to receivables'),
('当日会员卡消费', 'Spent by card'), ('当日客房收入', 'Rooms'), ('当日其他收入', 'Other'), ('当日现金收款', 'Cash'), ('当日非现金收款', 'Other payments'),
('当日转应收账', 'To receivables'), ('当日会员卡付款', 'By members'' cards'), ('当日宾客付款', 'Paid by guests'),
('当日应收账户付款', 'Paid by receivables'), ('当日会员卡充值', 'Cards topped up'),
('出租车调度 Taxi', 'Taxi'), ('社区诊所 Clinic', 'Clinic'), ('电梯维修 Lift repair', 'Lift repair'), ('门锁维修 Door locks', 'Door locks'),
('主账户 Main Account', 'Main Account'), ('水疗 Spa', 'Spa');
insert or ignore into word select f.zh || g.zh, f.en || ' ' || g.en from family_name f, first_name g;
update alarm_clock set body = replace(body, '叫醒', 'wake-up call');
update account_deal_record set name = substr(name, 1, 4) || english from word where chinese = substr(name, 5);
update online_product set room_descript = t.descript_en from room_type t where t.code = room_type;
