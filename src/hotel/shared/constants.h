#pragma once

#include "base/constants.h"

namespace StaticConst {

// Values of EventTypes::SWITCH_WINDOW
inline constexpr QLatin1String LOGIN{"in"};   // shows the main window
inline constexpr QLatin1String LOGOUT{"out"}; // shows the login form
inline constexpr QLatin1String EXIT{"exit"};  // ends the program

// Names of the screens. MASTER stands for a stay, and RESRV for a reservation.
inline constexpr QLatin1String CLIENT_HOME{"homeClient"};
inline constexpr QLatin1String CLIENT_MASTER{"masterClient"};               // check-in
inline constexpr QLatin1String CLIENT_SIMPLE_MASTER{"simpleFMasterClient"}; // check-in with a single page
inline constexpr QLatin1String CLIENT_MASTER_QUICK{"masterQuickClient"};    // check-in of several rooms at once
inline constexpr QLatin1String CLIENT_MASTER_DETAIL{"masterDetailClient"};  // read-only overview of a stay
inline constexpr QLatin1String CLIENT_PAY{"payClient"};                     // cashier
inline constexpr QLatin1String CLIENT_ROOM{"roomClient"};                   // overview of all rooms
inline constexpr QLatin1String CLIENT_ROOM_INFO{"roomInfoClient"};          // free rooms of each type and day
inline constexpr QLatin1String CLIENT_RESRV{"resrvClient"};
inline constexpr QLatin1String CLIENT_SIMPLE_RESRV{"simpleResrvClient"}; // reservation with a single page
inline constexpr QLatin1String CLIENT_RESRV_DETAIL{"resrvDetailClient"}; // read-only overview of a reservation
inline constexpr QLatin1String CLIENT_REPORT{"reportClient"};
inline constexpr QLatin1String CLIENT_REPORT_VIEWER{"reportViewerClient"};
inline constexpr QLatin1String CLIENT_BILL_VIEWER{"billViewerClient"};
inline constexpr QLatin1String CLIENT_MESSAGE{"messageClient"};
inline constexpr QLatin1String CLIENT_MASTER_INFO{"masterInfoClient"}; // lists of all stays and reservations
inline constexpr QLatin1String CLIENT_CONTACT{"contactClient"};
inline constexpr QLatin1String CLIENT_NIGHT_AUDIT{"nightAuditClient"};
inline constexpr QLatin1String CLIENT_FRONT_QUERY{"frontQueryClient"}; // search for charges and payments
inline constexpr QLatin1String CLIENT_ROOM_PRICE{"roompriceClient"};
inline constexpr QLatin1String CLIENT_CMS{"cmsClient"}; // commissions
inline constexpr QLatin1String CLIENT_CMS_CODE{"cmsCodeClient"};
inline constexpr QLatin1String CLIENT_AUTH{"authClient"}; // users and their permissions
inline constexpr QLatin1String CLIENT_SYS{"sysClient"};   // settings
inline constexpr QLatin1String CLIENT_COMPANY{"companyClient"};
inline constexpr QLatin1String CLIENT_GUEST{"guestClient"};
inline constexpr QLatin1String CLIENT_GUEST_DETAIL{"guestDetailClient"};
inline constexpr QLatin1String CLIENT_SALESMAN{"salesMan"};
inline constexpr QLatin1String CLIENT_HMASTER{"hMaster"}; // house accounts: bills without a room
inline constexpr QLatin1String CLIENT_AR{"arClient"};     // accounts receivable
inline constexpr QLatin1String CLIENT_ARACCOUNT{"arAccountClient"};
inline constexpr QLatin1String CLIENT_GRP_AR{"grpArClient"}; // receivables of the hotel group
inline constexpr QLatin1String CLIENT_INTERNETSALE{"internetSaleClient"};
inline constexpr QLatin1String CLIENT_ARTICLE{"article"}; // goods that the hotel has received for sale
inline constexpr QLatin1String CLIENT_INVOICE{"invoiceClient"};
inline constexpr QLatin1String CLIENT_SALESGROUP{"salesGroupClent"};
inline constexpr QLatin1String CLENT_CARDPOINT{"cardPoint"};
inline constexpr QLatin1String CLIENT_CARDACCOUNT{"cardAccount"};
inline constexpr QLatin1String CLIENT_COUPON_MEMBER_DETAIL{"couponMemberDetailClient"};
inline constexpr QLatin1String CLIENT_LOST_FOUND{"lostFoundClient"};
inline constexpr QLatin1String CLIENT_REPMODIFY{"repModifyClient"}; // correction of reports
inline constexpr QLatin1String CLIENT_REPAUDIT{"repAuditClent"};    // approval of reports
// Approval of changes to accounts. The name is really only "Client".
inline constexpr QLatin1String CLIENT_ACCOUNT_DEAL_RECORD{"Client"};
inline constexpr QLatin1String CLIENT_RENTAL{"rentalClient"}; // things that guests borrow
inline constexpr QLatin1String CLIENT_DETAIL_COMPANY{"companyDetailClient"};
inline constexpr QLatin1String CLIENT_SALESCHANNEL{"salesChannelClent"};
inline constexpr QLatin1String CLIENT_PACKAGES{"packagesClient"};
inline constexpr QLatin1String CLIENT_HOUSE_KEEPING{"houseKeepingClient"};
inline constexpr QLatin1String CLIENT_ROOM_CHECK{"roomCheckClient"}; // requests to housekeeping
inline constexpr QLatin1String CLIENT_RSV_LIMIT{"rsvLimitClient"};   // limits for overbooking
inline constexpr QLatin1String CLIENT_MKT_HOTEL{"mktHotelClient"};   // promotions
inline constexpr QLatin1String CLIENT_MKT_LIMIT{"mktLimitClient"};   // quotas of a promotion
inline constexpr QLatin1String CLIENT_MKT_GRP_LIMIT{"mktGroupLimitClient"};
// This version doesn't have the next two screens.
inline constexpr QLatin1String CLIENT_MEMPRODUCTDETAILS{"memProductDetailClient"};
inline constexpr QLatin1String CLIENT_MEMDURPRODUCTDETAILS{"memDurProductDetailClient"};
inline constexpr QLatin1String CLIENT_SELF{"selfClient"}; // self-service queue
inline constexpr QLatin1String CLIENT_CARD_LIST{"cardListClient"};
inline constexpr QLatin1String CLIENT_RMSUM_WECHAT{"wechartRmsumClient"};
inline constexpr QLatin1String CLIENT_TAOBAO_INVOICE{"taobaoInvoiceClient"};
inline constexpr QLatin1String CLIENT_CWPZ{"cwpzClient"}; // accounting vouchers
inline constexpr QLatin1String BUDGET_ENTER{"budgetEnterClient"};
inline constexpr QLatin1String CLIENT_DOORCARD_MAKE{"doorcardMakeClient"};
inline constexpr QLatin1String CLIENT_COUPON{"couponClient"};
inline constexpr QLatin1String CLIENT_SCANPAY{"scanPayClient"};
inline constexpr QLatin1String CLIENT_LIST_BILL_FILE{"listBillFile"};
inline constexpr QLatin1String CLIENT_DOORCARD_LOG{"doorcardLogWnd"};

// Names of the views of the login form.
inline constexpr QLatin1String SWITCH_HOTEL_OPTION{"SWITCH_HOTEL_OPTION"};
inline constexpr QLatin1String REGIST_HOTEL_OPTION{"REGIST_HOTEL_OPTION"};
inline constexpr QLatin1String FORGET_PWD_OPTION{"FORGET_PWD_OPTION"};
inline constexpr QLatin1String SWITCH_LINE_OPTION{"SWITCH_LINE_OPTION"};
inline constexpr QLatin1String BACK_LOGIN_MAIN{"BACK_LOGIN_MAIN"};

// Names of the steps in the screens for check-in, receivable accounts, guests and companies.
inline constexpr QLatin1String MASTER_STEP1{"masterStep1"};
inline constexpr QLatin1String MASTER_STEP2{"masterStep2"};
inline constexpr QLatin1String MASTER_STEP3{"masterStep3"};
inline constexpr QLatin1String MASTER_STEP4{"masterStep4"};
inline constexpr QLatin1String MASTER_STEP5{"masterStep5"};
inline constexpr QLatin1String MASTER_STEP6{"masterStep6"};
inline constexpr QLatin1String AR_MASTER_STEP1{"arMasterStep1"};
inline constexpr QLatin1String AR_MASTER_STEP2{"arMasterStep2"};
inline constexpr QLatin1String AR_MASTER_STEP3{"arMasterStep3"};
inline constexpr QLatin1String AR_MASTER_STEP4{"arMasterStep4"};
inline constexpr QLatin1String AR_MASTER_STEP5{"arMasterStep5"};
inline constexpr QLatin1String AR_MASTER_STEP6{"arMasterStep6"};
inline constexpr QLatin1String GUEST_INFO_STEP1{"guestInfoStep1"};
inline constexpr QLatin1String GUEST_INFO_STEP2{"guestInfoStep2"};
inline constexpr QLatin1String GUEST_INFO_STEP3{"guestInfoStep3"};
inline constexpr QLatin1String GUEST_INFO_STEP4{"guestInfoStep4"};
inline constexpr QLatin1String GUEST_INFO_STEP5{"guestInfoStep5"};
inline constexpr QLatin1String COMPANY_INFO_STEP1{"companyInfoStep1"};
inline constexpr QLatin1String COMPANY_INFO_STEP2{"companytInfoStep2"};
inline constexpr QLatin1String COMPANY_INFO_STEP3{"companyInfoStep3"};
inline constexpr QLatin1String COMPANY_INFO_STEP4{"companyInfoStep4"};
inline constexpr QLatin1String COMPANY_INFO_STEP5{"companyInfoStep5"};

// Kinds of guests, which determine the defaults of a new reservation
inline constexpr QLatin1String GUEST_COMPANY{"guest_company"};
inline constexpr QLatin1String GUEST_SOURCE{"guest_source"}; // booked through an agency
inline constexpr QLatin1String GUEST_VIP{"guest_vip"};       // member of the loyalty programme

// Options of the catalog "ratecode": the hotel's default rate codes
inline constexpr QLatin1String MEMBER_RATECODE{"MVC"};
inline constexpr QLatin1String DAY_USE_RATECODE{"DU-RACK"};
inline constexpr QLatin1String MEMBER_DAY_USE_RATECODE{"DU-MVC"};

// Logs of the changes to members of the loyalty programme and their cards
inline constexpr QLatin1String MEMBER_CARD_LOG{"MEMBER_CARD_LOG"};
inline constexpr QLatin1String MEMBER_LOG{"MEMBER_LOG"};
inline constexpr QLatin1String CARD_LOG{"CARD_LOG"};

// How the cards of a type are activated
inline constexpr QLatin1String ACTIVE_WAY_AUTO{"AUTO"};
inline constexpr QLatin1String ACTIVE_WAY_MANU{"MANU"};

// Benefits of a card: a later check-out, and a rate code for stays by the hour
inline constexpr QLatin1String CARD_LEVEL_EXTRA_DEP{"CheckOutTime"};
inline constexpr QLatin1String CARD_LEVEL_EXTRA_DURRATECODE{"HRateCode"};

// Why the form of a member is saved
inline constexpr QLatin1String CARD_SCENE_REGISTER{"register"};
inline constexpr QLatin1String CARD_SCENE_UPDATE{"update"};
inline constexpr QLatin1String CARD_SCENE_DISABLE{"disable"};

// Key of a stored setting: the delay before the task bar is shown.
inline constexpr QLatin1String SHOWBAR_DELAY_TIME{"showbar_delay_time"};
// The date part of values that stand for a time of day. It has no meaning.
inline constexpr QLatin1String DEFAULT_DATE_STRING{"2012-01-01"};
inline constexpr QLatin1String NoName{"NoName"}; // name of a guest whose real name isn't known yet
// Used instead of a room number for charges that several rooms pay together.
inline constexpr QLatin1String CHECKINFO_PUBLIC_PAY{"PUB"};

} // namespace StaticConst

// Codes in the conditions (FILTER_...) and discounts (DIS_...) of a promotion.
namespace MarketActivityConstant {
inline constexpr QLatin1String FILTER_RMTYPE{"RMTYPE"};               // room type
inline constexpr QLatin1String FILTER_REV_RMNUM{"REV_RMNUM"};         // number of reserved rooms
inline constexpr QLatin1String FILTER_PREREV_DAYNUM{"PREREV_DAYNUM"}; // days from the reservation to the arrival
inline constexpr QLatin1String FILTER_LIVE_DAYNUM{"LIVE_DAYNUM"};     // nights of the stay
inline constexpr QLatin1String FILTER_REV_DATE{"REV_DATE"};           // date of the reservation
inline constexpr QLatin1String FILTER_LIVE_DATE{"LIVE_DATE"};         // date of the stay

inline constexpr QLatin1String DIS_RMFEE{"RMFEE"};             // the room rate of a night, without a discount
inline constexpr QLatin1String DIS_RMFEE_FIX{"RMFEE_FIX"};     // sets a fixed rate
inline constexpr QLatin1String DIS_RMFEE_AD{"RMFEE_AD"};       // deducts an amount from the rate
inline constexpr QLatin1String DIS_RMFEE_AP{"RMFEE_AP"};       // adds an amount to the rate
inline constexpr QLatin1String DIS_RMFEE_SCALE{"RMFEE_SCALE"}; // multiplies the rate
inline constexpr QLatin1String DIS_POINT_FIX{"POINT_FIX"};     // gives a fixed number of loyalty points
inline constexpr QLatin1String DIS_POINT_AD{"POINT_AD"};       // adds points
inline constexpr QLatin1String DIS_POINT_SCALE{"POINT_SCALE"}; // multiplies the points
inline constexpr QLatin1String DIS_SPECIAL{"SPECIAL"};         // fulfils a special request
inline constexpr QLatin1String DIS_AMENITY{"AMENITY"};         // decoration of the room
inline constexpr QLatin1String DIS_SHOPPING{"SHOPPING"};
inline constexpr QLatin1String DIS_ARRDEP{"ARRDEP"}; // shuttle car for arrival and departure
inline constexpr QLatin1String DIS_PACKAGE{"PACKAGE"};

// Returns the name of a discount code. Any other text is returned unchanged.
QString translateDis(const QString &discount);
} // namespace MarketActivityConstant

namespace FileConstant {
inline constexpr QLatin1String FILE_TYPE_ATTACHMENT{"ATTACHMENT"};
inline constexpr QLatin1String FILE_TYPE_SIGN{"SIGN"}; // signature
inline constexpr QLatin1String FILE_TYPE_PHOTO{"PHOTO"};
} // namespace FileConstant

// ID is a kind of picture. The other constants are the kinds of records that a picture can belong to.
namespace InterfacePictureConstant {
inline constexpr QLatin1String ID{"ID"};

inline constexpr QLatin1String RESRV_GUEST{"RESRVGUEST"};
inline constexpr QLatin1String MASTER_GUEST{"MASTERGUEST"};
inline constexpr QLatin1String GUEST{"GUEST"};
inline constexpr QLatin1String COMPANY{"COMPANY"};
inline constexpr QLatin1String VIPCARD{"VIPCARD"};
} // namespace InterfacePictureConstant
