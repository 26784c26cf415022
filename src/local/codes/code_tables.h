#pragma once

#include "base/entity.h"
#include "base/record.h"

// The workstation's copy of the hotel's codes. Each record type has a table. Only the synchronisation with the server
// changes these tables. OperationInfo adds the id, the hotel, and the time of the last change.
//
// isHalt is "T" if a code is disabled, and isGroup is "T" if the code is defined by the hotel group. `descript` is
// displayed in Chinese, `descriptEn` in other languages. The server also sends fields that this program doesn't use,
// such as groupCode and codeType.
//
// Q_CLASSINFO("index_1", ...) creates an index of the local table.

// Codes of general catalogues, such as markets, which classify guests by their origin. parentCode is the code of the
// catalogue.
struct CodeBase : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,parentCode,code")
    FIELDS_WITH_DEFAULT(QString, "", code, parentCode, descript, descriptEn)
    FIELD(QString, flag, "")         // divides the codes of a catalogue into groups
    FIELD(QString, codeCategory, "") // for a market: its rate-code categories, separated by ","
    FIELD(QString, isSys, "F")       // "F" for the hotel's own codes
    FIELDS_WITH_DEFAULT(QString, "F", isGroup, isHalt)
    FIELD(QString, groupCode, "")
    FIELD(QString, codeType)
    FIELDS_WITH_DEFAULT(int, 0, maxLen, listOrder) // maxLen isn't used
};

// A transaction code, under which a charge or a payment is posted (entered in an account). The field arrangeCode
// separates the two: compared as texts, that of a charge is less than "9", such as "10", and that of a payment greater,
// such as "98".
struct CodeTransaction : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn, moduCode, arrangeCode)
    FIELD(QString, codeTag, "")      // for a payment: four digits; "2000" means cash during the stay
    FIELD(QString, categoryCode, "") // from the catalogue revenue_category for charges, or payment_category
    FIELD(QString, appScope, "")     // "F" front desk, "A" accounts receivable, "P" point of sale
    // These three fields have another meaning for payments than for charges.
    FIELD(QString, catPosting, "") // charge: posting category; payment: its kind, such as "TA" for receivables
    FIELD(QString, catDept, "")    // charge: department; payment: "T" asks for the details of a bank card
    FIELD(QString, catBal, "")     // charge: category in the balance; payment: "T" if only allowed at check-out
    FIELD(QString, catSum, "")     // charge: category in the statistics
    FIELDS_WITH_DEFAULT(QString, "", catInv, tailCode, arAccnt) // not used
    // For a pre-authorisation, which only reserves an amount on the guest's card: the code that charges this amount.
    FIELD(QString, extraCategroy1)
    FIELD(QString, extraCategroy2) // for a payment: the kind of card terminal, such as "ICBC"
    FIELDS(QString, extraCategroy4, codeType, groupCode, isGroup)     // not used
    FIELD(QString, extraCategroy3)                                    // for a payment: the code that refunds it
    FIELDS_WITH_DEFAULT(QString, "F", isNeedReason, isRebate, isHalt) // only isHalt is used
    FIELD(QString, isShow, "T")                                       // "F" hides the code in lists for the user
    FIELDS_WITH_DEFAULT(Money, 0, commission, creditLimit)            // not used
    FIELD(int, listOrder, 0)
};

// A setting of the hotel. It is identified by `catalog` and `item`, and its value is `setValue`.
struct SysOption : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,catalog,item")
    FIELDS_WITH_DEFAULT(QString, "", catalog, item)
    // licCode is the program to which the option belongs. A new option has the SQL text '' (two apostrophes) in each of
    // these fields.
    FIELDS_WITH_DEFAULT(QString, "''", setValue, defValue, licCode, descript, descriptEn, remark)
    FIELD(QString, isMod, "F") // "T" if the hotel may change the option
    FIELD(QString, isHalt, "F")
    FIELD(QString, ctrlStr, "10") // not used
    FIELD(int, listOrder, 0)
};

// Articles that the front desk sells. taCode is the transaction code for their charges.
struct CodeArticle : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    // storeConsumption, srvType and srvMon aren't used.
    FIELDS(QString, code, descript, descriptEn, price, taCode, remark, isHalt, listOrder, unit, storeConsumption,
           catalog, srvType, srvMon)
    FIELDS_WITH_DEFAULT(QString, "", codeType, groupCode)
    FIELD(QString, isGroup, "F")
};

// Defines the bank and the receivable account for a payment by card.
struct CodeBankcardLink : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,taCode")
    FIELDS_WITH_DEFAULT(QString, "", taCode, bankCode)
    FIELD(QString, arno, "") // the receivable account that is charged; empty or "0" if there is none
    FIELD(Money, commission, 0)
    FIELD(QString, isHalt, "F")
    FIELDS(QString, groupCode, codeType, isGroup)
};

struct CodeCountry : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn, helpCode, language, shortCode, isoCode, worldRegion)
    // Not used.
    FIELDS(QString, addrFormat, flag1, flag2, flag3, flag4, descriptShort, descriptEnShort, pinyin, pinyinShort,
           phoneCode, isForeign, codeType, groupCode, isGroup)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder, 0)
};

// The reasons from which the user selects, for example when a charge is corrected.
struct CodeReason : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn, codeCategory, groupCode)
    FIELDS_WITH_DEFAULT(Money, 0, disc1, disc2, disc3, disc4, disc5) // not used
    FIELDS_WITH_DEFAULT(QString, "F", isGroup, isHalt)
    FIELD(QString, codeType)
    FIELD(int, listOrder, 0)
};

// Services that are sold together with a room, such as breakfast. The program only checks whether there is a package
// with a certain code.
struct CodePackage : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, codeCategory, taCode, quantity, amount, ruleCalc, rulePost, ruleParm,
           startingDays, closingDays, startingTime, closingTime, taCodes, taCodeExtra)
    FIELDS(QString, amountLimit, accnt, taProfit, taLoss, isSys, isGroup, groupCode, isHalt, listOrder)
    Q_PROPERTY(QString codeType READ getCodeType WRITE setCodeType)

    QString getCodeType() const { return type; }
    // Ignores an empty type, since a package always has one.
    void setCodeType(const QString &codeType)
    {
        if (!codeType.trimmed().isEmpty())
            type = codeType;
    }

private:
    QString type = QStringLiteral("1");
};

struct RoomType : OperationInfo
{
    Q_GADGET
    // rmclass is the class to which the room type belongs.
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn, rmclass, tag, ratecode)
    FIELDS(QString, descriptShort, descriptShortEn, abbreviationDescript, abbreviationDescriptEn)
    FIELD(int, quantity, 0) // number of rooms of this type
    FIELD(int, overQuan, 0) // number of rooms that may be overbooked
    FIELD(int, adjQuan, 0)  // not used
    FIELD(Money, rate, 0)
    FIELD(QDateTime, futDate) // futRate applies from this date on
    FIELD(Money, futRate)
    FIELDS_WITH_DEFAULT(int, 0, internals, crsThreshold, crsStep, listOrder) // only listOrder is used
    FIELDS_WITH_DEFAULT(QString, "F", isYield, isHalt)                       // only isHalt is used
    FIELDS(QString, yieldType, picture, codeType, groupCode, isGroup)
};

// Levels of member cards. If a card's balance is below limitBalance, the user is reminded. passwordValidate is "T" if
// cardholders are verified by password.
struct CardLevel : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, limitBalance, passwordValidate, isHalt)
};

// Telephone extensions.
struct PhoneExtno : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,extno")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,rmno")
    FIELD(QString, extno, "")
    FIELD(QString, extnoLong)
    FIELD(QString, extnoType, "") // "A": in a guest room
    FIELD(QString, rmno, "")      // the number of this room
    FIELD(QString, siteName)      // where the telephone is; "客房" (guest room) for all guest rooms
};

// Devices that write door cards.
struct DoorcardDevice : OperationInfo
{
    Q_GADGET
    FIELD(QString, ip, "") // 127.0.0.1 means the workstation itself
    FIELD(QString, descript)
    FIELD(QString, writerParms) // parameters for the program that writes the cards
};

// A list that the hotel defines, with the SQL statement that selects its rows.
struct SysListMeta : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELD(Num, saveId) // not used
    // Only sqlDefine selects the rows. countSql, columnSta, columnKey and formatDefine aren't used.
    FIELDS(QString, code, descriptEn, countSql, sqlDefine, columnSta, columnKey, formatDefine, isHalt)
    FIELD(QString, descript, "")
    FIELDS_WITH_DEFAULT(int, 0, pageSize, listOrder)
};

// Defines the suggestions for an input field. The field refers to this record by its code.
struct SysHelp : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELD(QString, descript, "")
    FIELD(QString, helpType)     // "win" opens a window, anything else a list
    FIELD(QString, helpDefine)   // name of the window, or id of the SysListMeta that defines the list
    FIELD(QString, translateSql) // SQL that returns the descriptions of the entered codes
    FIELDS(QString, code, descriptEn, appCodes, isHalt)
    FIELD(int, listOrder, 0)
};

// Descriptions of codes that have no catalogue.
struct TranslateTable : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,catalog,code")
    FIELDS(QString, catalog, code, descript, descriptEn, isHalt)
};

// Says how old the local copy of a table is. The inherited field modifyDatetime is the time of the last change on the
// server that the copy includes.
struct CodeCache : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,modifyDatetime")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,entityName")
    FIELD(QString, entityName)               // the table's class on the server: "com.ostrel.entity.CodeBase"
    FIELDS(QString, flexService, flexMethod) // not used
};

// The following records are only sent to and from the server, not stored locally.

// CodeDictionary and CodeBrief aren't used. Their default values are those of the server.
struct CodeDictionary : OperationInfo
{
    Q_GADGET
    FIELDS(QString, parentId, appCodes, code, parentCode, descript, descriptEn, logType, dataType, length, pricision,
           codeLink, remark, isHalt, listOrder, masterTable, helpCode, helpMode)
};

struct CodeBrief : OperationInfo
{
    Q_GADGET
    FIELDS(QString, briefType, codeType)
    FIELDS_WITH_DEFAULT(QString, "", langCode, content)
    FIELDS_WITH_DEFAULT(QString, "F", isSys, isGroup, isHalt)
    FIELD(QString, sta, "I")
    FIELD(QString, groupCode, " ")
    FIELD(int, listOrder, 100)
};

// A sequence of numbers that the server assigns, for example to bills. posCur is the current number.
struct SysExtraId : OperationInfo
{
    Q_GADGET
    FIELDS(QString, code, descript, descriptEn, pointerType, prefix1, prefix2, prefix3, posCur, posBegin, posInterval,
           posMax, isHalt, listOrder)
};

// All tables that are synchronised with the server.
const QList<const RecordType *> &codeTableTypes();
