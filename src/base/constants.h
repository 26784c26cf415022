#pragma once

#include <QString>

// Names that are defined by the server, the local tables and the device gateway. Their spelling can't be changed.
namespace StaticConst {

// Catalogues of codes
inline constexpr QLatin1String LANGUAGE{"language"};
inline constexpr QLatin1String HOTEL_JOB{"hotel_job"};
inline constexpr QLatin1String SEX{"sex"};
inline constexpr QLatin1String SALE_TERRITORY{"sale_territory"};
inline constexpr QLatin1String MARKET{"market_code"};
inline constexpr QLatin1String MARKET_CATEGORY{"market_category"};
inline constexpr QLatin1String SRC{"src_code"};
inline constexpr QLatin1String CHANNEL{"channel"};
inline constexpr QLatin1String RATECODE_CATEGROY{"ratecode_categroy"};

// Codes of the catalogue SEX
inline constexpr QLatin1String SEX_MALE{"1"};
inline constexpr QLatin1String SEX_FEMALE{"2"};

// Code of the ethnic group to which most people in China belong
inline constexpr QLatin1String RACE_HAN{"HA"};

// Flags that identify the categories of rate codes. The names abbreviate Chinese words.
inline constexpr QLatin1String CODE_MSJ{"1"}; // rack rate: the normal price
inline constexpr QLatin1String CODE_TDJ{"2"}; // travel agent (group)
inline constexpr QLatin1String CODE_XYJ{"3"}; // company
inline constexpr QLatin1String CODE_ZJJ{"4"}; // booking centre
inline constexpr QLatin1String CODE_HYJ{"5"}; // member
inline constexpr QLatin1String CODE_CXJ{"6"}; // promotion
inline constexpr QLatin1String CODE_LBJ{"7"}; // long stay
inline constexpr QLatin1String CODE_LFJ{"8"}; // free of charge
inline constexpr QLatin1String CODE_ZDF{"9"}; // hour room (day use)

// Options of the catalogues "walkin" and "reserve". Those that end in _C apply to companies, _S to booking centres, _M
// to members and _L to long stays.
inline constexpr QLatin1String DEFAULT_RMTYPE{"default_rmtype"};
inline constexpr QLatin1String DEFAULT_NAME{"default_name"};
inline constexpr QLatin1String DEFAULT_CARDTYPE{"default_card_type"};
inline constexpr QLatin1String DEFAULT_SEX{"default_sex"};
inline constexpr QLatin1String DEFAULT_CODERATE{"default_code_rate"};
inline constexpr QLatin1String DEFAULT_CODERATETYPE{"rate_code_category"};
inline constexpr QLatin1String DEFAULT_MARKET{"default_market"};
inline constexpr QLatin1String DEFAULT_PROMOTION{"default_promotion"};
inline constexpr QLatin1String DEFAULT_CHANNEL{"default_channel"};
inline constexpr QLatin1String DEFAULT_SRC{"default_src"};
inline constexpr QLatin1String DEFAULT_HOURMRAKET{"default_hourmarket"};
inline constexpr QLatin1String DEFAULT_HOUR_CODERATETYPE{"default_dayuse_ratecode"}; // a rate code, not its category
inline constexpr QLatin1String ROOMBASEHOUR{"hourRoom_basehour"};                    // hours of a new stay by the hour
inline constexpr QLatin1String CHECK_SAME_IDNO{"check_same_idno"}; // warn if two guests have the same ID number
inline constexpr QLatin1String DEFAULT_RATECODE_C{"default_ratecode_c"};
inline constexpr QLatin1String DEFAULT_DATECODE_S{"default_ratecode_s"};           // a rate code, despite the name
inline constexpr QLatin1String MAX_LIVEDAY_ITEM{"allow_live_maxday"};              // maximum number of nights
inline constexpr QLatin1String ALLOW_LIVE_MAXHOUSE_NUM{"allow_live_maxhouse_num"}; // maximum number of rooms
inline constexpr QLatin1String DEFAULT_ARR_TIME{"default_arr_time"};
inline constexpr QLatin1String DEFAULT_DEP_TIME{"default_dep_time"};
inline constexpr QLatin1String DEFAULT_KEEP_TIME{"default_keep_time"}; // until then, the room is kept for the guest
inline constexpr QLatin1String DEFAULT_MARKET_C{"default_market_c"};
inline constexpr QLatin1String DEFAULT_MARKET_S{"default_market_a"}; // really "_a"
inline constexpr QLatin1String DEFAULT_MARKET_M{"default_market_m"};
inline constexpr QLatin1String DEFAULT_MARKET_L{"default_market_l"};
inline constexpr QLatin1String DEFAULT_RATECODE_L{"default_ratecode_l"};
inline constexpr QLatin1String DEFAULT_CHANNEL_L{"default_channel_l"};

// The parts of the hotel's software in which a transaction code can be used. Such a code stands for a kind of charge or
// payment.
inline constexpr QLatin1String APP_SCOPE_FRONT{"F"}; // front desk
inline constexpr QLatin1String APP_SCOPE_AR{"A"};    // accounts receivable
// Restaurants and shops (point of sale). The codes contain "P", so the case must be ignored.
inline constexpr QLatin1String APP_SCOPE_POS{"p"};

// Fields with a record's name, in Chinese and in other languages
inline constexpr QLatin1String DESCRIPT{"descript"};
inline constexpr QLatin1String DESCRIPT_EN{"descriptEn"};

// The device gateway's reply if the requested service isn't running
inline constexpr QStringView SERVER_NOT_START{u"服务未开启"};

} // namespace StaticConst
