-- Code tables that every workstation copies.
insert into code_base(parent_code, code, descript, descript_en, flag) values
('ratecode_categroy', 'R', '门市价', 'Rack', '1'), ('ratecode_categroy', 'G', '团队价', 'Group', '2'),
('ratecode_categroy', 'C', '协议价', 'Company', '3'), ('ratecode_categroy', 'A', '订房中心价', 'Reservation Center', '4'),
('ratecode_categroy', 'M', '会员价', 'Member', '5'), ('ratecode_categroy', 'P', '促销价', 'Promotion', '6'),
('ratecode_categroy', 'L', '长包价', 'Long Stay', '7'), ('ratecode_categroy', 'O', '零房费', 'Complimentary', '8'),
('ratecode_categroy', 'T', '钟点价', 'Day Use', '9'),
('market_category', 'F', '散客', 'Individual', '1'), ('market_category', 'G', '团队', 'Group', '2'),
('market_category', 'L', '长包', 'Long Stay', '3');

insert into code_base(parent_code, code, descript, descript_en, code_category) values
('market_code', 'WLK', '上门散客', 'Walk-in', 'R,P'), ('market_code', 'MEM', '会员', 'Member', 'M'),
('market_code', 'COR', '协议公司', 'Corporate', 'C'), ('market_code', 'OTA', '网络订房', 'Online Agent', 'A'),
('market_code', 'TOU', '旅行团', 'Tour Group', 'G'), ('market_code', 'MTG', '会议团', 'Meeting', 'G'),
('market_code', 'LON', '长住', 'Long Stay', 'L'), ('market_code', 'DAY', '钟点房', 'Day Use', 'T'),
('market_code', 'FRE', '免费房', 'Complimentary', 'O'),
('src_cat', 'D', '直接', 'Direct', ''), ('src_cat', 'I', '间接', 'Indirect', ''),
('src_code', 'WI', '上门', 'Walk-in', 'D'), ('src_code', 'TEL', '电话', 'Telephone', 'D'),
('src_code', 'WEB', '官网', 'Own Website', 'D'), ('src_code', 'AGT', '中介', 'Agent', 'I'),
('src_code', 'SAL', '销售部', 'Sales Office', 'D');

insert into code_base(parent_code, code, descript, descript_en) values
('promotion', 'LAKE', '湖畔特惠', 'Lakeside Special'), ('promotion', 'BIRD', '早鸟', 'Early Bird'),
('channel', 'FO', '前台', 'Front Desk'), ('channel', 'PHO', '电话', 'Telephone'), ('channel', 'WEB', '官网', 'Website'),
('channel', 'OTA', '网络渠道', 'Online Channel'), ('channel', 'SAL', '销售', 'Sales'),
('sex', '1', '男', 'Male'), ('sex', '2', '女', 'Female'), ('sex', '0', '未知', 'Unknown'),
('idcode', '01', '身份证', 'Identity Card'), ('idcode', '02', '护照', 'Passport'),
('idcode', '03', '港澳通行证', 'Hong Kong and Macao Permit'), ('idcode', '04', '台胞证', 'Taiwan Permit'),
('idcode', '05', '军官证', 'Military Card'), ('idcode', '99', '其他', 'Other'),
('race', 'HA', '汉族', 'Han'), ('race', 'MG', '蒙古族', 'Mongol'), ('race', 'HU', '回族', 'Hui'),
('race', 'ZA', '藏族', 'Tibetan'), ('race', 'UG', '维吾尔族', 'Uygur'), ('race', 'MA', '满族', 'Manchu'),
('race', 'ZH', '壮族', 'Zhuang'), ('race', 'QT', '其他', 'Other'),
('language', 'C', '中文', 'Chinese'), ('language', 'E', '英文', 'English'), ('language', 'K', '韩文', 'Korean'),
('bank', 'LAKE', '湖畔银行', 'Lakeside Bank'), ('bank', 'SHORE', '北岸银行', 'North Shore Bank'),
('vip', '0', '普通', 'None'), ('vip', '1', '贵宾一级', 'VIP 1'), ('vip', '2', '贵宾二级', 'VIP 2'),
('vip', '3', '贵宾三级', 'VIP 3'),
('latency', '1', '重点', 'Key Prospect'), ('latency', '2', '一般', 'Prospect'),
('black_class', '1', '逃账', 'Left without Paying'), ('black_class', '2', '损坏', 'Damage'),
('secret', '0', '不保密', 'Open'), ('secret', '1', '房号保密', 'Room Kept Secret'),
('secret', '2', '全部保密', 'All Kept Secret'),
('amenities', 'FRU', '水果', 'Fruit'), ('amenities', 'FLO', '鲜花', 'Flowers'), ('amenities', 'WIN', '红酒', 'Wine'),
('interest', 'HIG', '高楼层', 'High Floor'), ('interest', 'QUI', '安静房', 'Quiet Room'),
('interest', 'PIL', '荞麦枕', 'Buckwheat Pillow'),
('room_feature', 'LAK', '湖景', 'Lake View'), ('room_feature', 'WIN', '有窗', 'Window'),
('room_feature', 'BAL', '阳台', 'Balcony'), ('room_feature', 'CON', '连通房', 'Connecting'),
('room_feature', 'ACC', '无障碍', 'Accessible'),
('building', 'A', '主楼', 'Main Building'), ('building', 'B', '湖景楼', 'Lake Building'),
('hotel_job', 'RECEPT', '接待员', 'Receptionist'), ('hotel_job', 'CASHIER', '收银员', 'Cashier'),
('hotel_job', 'SUPER', '主管', 'Supervisor'), ('hotel_job', 'ADMIN', '管理员', 'Administrator'),
('sale_territory', 'L', '本市', 'Local'), ('sale_territory', 'N', '外地', 'National'),
('rmchg_reason', '1', '客人要求', 'Guest Request'), ('rmchg_reason', '2', '设施故障', 'Fault in Room'),
('rmchg_reason', '3', '免费升级', 'Free Upgrade'), ('upgrade_reason', '1', '房类已满', 'Type Sold Out'),
('upgrade_reason', '2', '贵宾', 'VIP'), ('userange', 'F', '前台', 'Front Desk'), ('userange', 'A', '应收', 'Receivables'), ('userange', 'FA', '前台、应收', 'Front Desk, Receivables'),
('userange', 'FP', '前台、营业点', 'Front Desk, Point of Sale'), ('userange', 'FAP', '全部', 'Everywhere'),
('userange', 'P', '营业点', 'Point of Sale'), ('moduno', '02', '前台', 'Front Desk'), ('moduno', '04', '餐饮', 'Restaurant'),
('accnt_dept', 'RM', '客房', 'Rooms'), ('accnt_dept', 'FB', '餐饮', 'Food and Beverage'),
('accnt_dept', 'OT', '其他', 'Other'), ('production_category', 'RM', '房费', 'Room Revenue'),
('production_category', 'OT', '其他', 'Other Revenue'), ('balance_category', '01', '客房', 'Rooms'),
('balance_category', '02', '其他', 'Other'), ('payment_flag', 'TA', '应收转账', 'To Receivables'),
('payment_flag', 'RCV', '储值卡', 'Stored Value'), ('payment_flag', 'RCP', '积分', 'Points'),
('ar_category', 'C', '协议单位', 'Company'), ('ar_category', 'B', '银行卡', 'Bank Card'),
('revenue_category', 'RM', '房费', 'Room'), ('revenue_category', 'FB', '餐饮', 'Food and Beverage'),
('revenue_category', 'SV', '服务', 'Services'), ('posting_category', 'RM', '房费', 'Room'),
('posting_category', 'FB', '餐饮', 'Food and Beverage'), ('posting_category', 'SV', '服务', 'Services');

insert into code_base(parent_code, code, descript, descript_en, flag) values
('payment_category', 'A', '现金', 'Cash', 'A'), ('payment_category', 'C', '银行卡', 'Bank Card', 'C'),
('payment_category', 'S', '扫码付', 'Scan-to-pay', 'S'), ('payment_category', 'B', '支票', 'Cheque', 'B'),
('payment_category', 'V', '储值卡', 'Stored Value Card', 'V'), ('payment_category', 'J', '转应收账', 'To Receivables', 'J');

-- Transaction codes of charges. Their arrange code is below 9.
insert into code_transaction(code, descript, descript_en, arrange_code, category_code, cat_posting, cat_dept, cat_sum,
                             app_scope) values
('1000', '房费', 'Room Charge', '10', 'RM', 'RM', 'RM', 'RM', 'FA'),
('1010', '半日房费', 'Half-day Room Charge', '10', 'RM', 'RM', 'RM', 'RM', 'F'),
('1020', '加床', 'Extra Bed', '10', 'RM', 'RM', 'RM', 'RM', 'F'),
('1030', '钟点房费', 'Day-use Charge', '10', 'RM', 'RM', 'RM', 'RM', 'F'),
('2000', '早餐', 'Breakfast', '20', 'FB', 'FB', 'FB', 'OT', 'FAP'),
('2010', '送餐', 'Room Service', '20', 'FB', 'FB', 'FB', 'OT', 'FP'),
('2020', '迷你吧', 'Minibar', '20', 'FB', 'FB', 'RM', 'OT', 'F'),
('3000', '洗衣', 'Laundry', '30', 'SV', 'SV', 'OT', 'OT', 'F'),
('3010', '电话费', 'Telephone', '30', 'SV', 'SV', 'OT', 'OT', 'F'),
('3020', '物品赔偿', 'Damages', '30', 'SV', 'SV', 'OT', 'OT', 'F'),
('3030', '停车', 'Parking', '30', 'SV', 'SV', 'OT', 'OT', 'FP');

update code_transaction set cat_bal = iif(cat_sum = 'RM', '01', '02');

-- Transaction codes of payments. The digits of code_tag: cash, bank card, pre-authorisation, cheque or transfer.
insert into code_transaction(code, descript, descript_en, arrange_code, category_code, cat_posting, cat_dept, cat_bal,
                             code_tag, extra_categroy1, extra_categroy3, app_scope) values
('9000', '人民币现金', 'Cash', '98', 'A', '', 'F', 'F', '1000', '', '9000', 'FAP'),
('9001', '退现金', 'Cash Returned', '98', 'A', 'RF', 'F', 'F', '3000', '', '9000', 'FAP'),
('9100', '银行卡', 'Bank Card', '98', 'C', '', 'T', 'F', '0400', '', '9100', 'FAP'),
('9110', '外卡', 'Foreign Card', '98', 'C', '', 'T', 'F', '0300', '', '9110', 'FAP'),
('9120', '银行卡预授权', 'Card Pre-authorization', '98', 'C', '', 'T', 'F', '0050', '9100', '', 'F'),
('9200', '支付宝', 'Alipay', '98', 'S', '', 'F', 'F', '0000', '', '9200', 'FAP'),
('9210', '微信支付', 'WeChat Pay', '98', 'S', '', 'F', 'F', '0000', '', '9210', 'FAP'),
('9300', '支票', 'Cheque', '98', 'B', '', 'F', 'F', '0006', '', '', 'FA'),
('9310', '内部转账', 'Internal Transfer', '98', 'B', '', 'F', 'F', '0001', '', '', 'F'),
('9400', '会员储值', 'Member Stored Value', '98', 'V', 'RCV', 'T', 'F', '0000', '', '9400', 'FP'),
('9410', '会员积分', 'Member Points', '98', 'V', 'RCP', 'F', 'F', '0000', '', '9410', 'FP'),
('9500', '转应收账', 'To Receivables', '98', 'J', 'TA', 'F', 'T', '0000', '', '', 'FP'),
('9510', '转前台', 'To a Folio', '98', 'J', 'TF', 'F', 'T', '0000', '', '', 'P');
update code_transaction set extra_categroy2 = 'KW' where code = '9120';
insert into code_bankcard_link(ta_code, bank_code, arno) values ('9100', 'LAKE', '0'), ('9110', 'SHORE', '0');

insert into code_reason(code, descript, descript_en, code_category) values
('01', '经理特批', 'Approved by Manager', 'DSC'), ('02', '常客优惠', 'Regular Guest', 'DSC'),
('03', '服务补偿', 'Service Recovery', 'DSC'), ('11', '水管维修', 'Plumbing', 'OOO'), ('12', '空调维修', 'Air Conditioning', 'OOO'),
('13', '翻新', 'Refurbishment', 'OS'), ('21', '行程变更', 'Change of Plans', 'CXL'), ('22', '未到', 'No-show', 'CXL');

insert into code_article(code, descript, descript_en, price, ta_code, unit, is_halt) values
('W01', '矿泉水', 'Mineral Water', '5', '2020', '瓶', 'F'), ('W02', '可乐', 'Cola', '8', '2020', '罐', 'F'),
('W03', '啤酒', 'Beer', '15', '2020', '罐', 'F'), ('W04', '方便面', 'Instant Noodles', '10', '2020', '桶', 'F'),
('D01', '浴袍', 'Bathrobe', '200', '3020', '件', 'F'), ('D02', '水杯', 'Glass', '20', '3020', '只', 'F');

insert into code_country(code, descript, descript_en, help_code, short_code, iso_code, phone_code, is_foreign) values
('CN', '中国', 'China', 'ZG', 'CHN', 'CHN', '86', 'F'), ('HK', '中国香港', 'Hong Kong, China', 'XG', 'HKG', 'HKG', '852', 'F'),
('MO', '中国澳门', 'Macao, China', 'AM', 'MAC', 'MAC', '853', 'F'), ('TW', '中国台湾', 'Taiwan, China', 'TW', 'TWN', 'TWN', '886', 'F'),
('US', '美国', 'United States', 'MG', 'USA', 'USA', '1', 'T'), ('GB', '英国', 'United Kingdom', 'YG', 'GBR', 'GBR', '44', 'T'),
('DE', '德国', 'Germany', 'DG', 'DEU', 'DEU', '49', 'T'), ('FR', '法国', 'France', 'FG', 'FRA', 'FRA', '33', 'T'),
('SE', '瑞典', 'Sweden', 'RD', 'SWE', 'SWE', '46', 'T'), ('JP', '日本', 'Japan', 'RB', 'JPN', 'JPN', '81', 'T'),
('KR', '韩国', 'South Korea', 'HG', 'KOR', 'KOR', '82', 'T'), ('GN', '几内亚', 'Guinea', 'JNY', 'GIN', 'GIN', '224', 'T'),
('GQ', '赤道几内亚', 'Equatorial Guinea', 'CDJNY', 'GNQ', 'GNQ', '240', 'T'),
('AU', '澳大利亚', 'Australia', 'ODLY', 'AUS', 'AUS', '61', 'T'), ('CA', '加拿大', 'Canada', 'JND', 'CAN', 'CAN', '1', 'T');
update code_country set language = iif(is_foreign = 'F', 'C', iif(code = 'KR', 'K', 'E'));

insert into code_currency(code, descript, descript_en, base, buying_rate, selling_rate) values
('CNY', '人民币', 'Renminbi', 1, 1, 1), ('USD', '美元', 'US Dollar', 100, 7.1, 7.2), ('EUR', '欧元', 'Euro', 100, 7.7, 7.8);
insert into code_round(code, descript, descript_en, round_size, round_tail) values
('1', '四舍五入到元', 'To Whole Yuan', '1', 'NORMAL'), ('2', '到分', 'To Cents', '0.01', 'NORMAL');
insert into doorcard_device(ip, descript, writer_parms) values ('127.0.0.1', '本机门卡机', '');
