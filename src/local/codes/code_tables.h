#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// The hotel's codes as the workstation keeps them: one table a record, filled by the synchronisation alone.
//
// In all of them isHalt "T" takes a code out of use, isGroup "T" marks one that the hotel group defines, and
// `descript` is shown while the program speaks Chinese, `descriptEn` otherwise.

// The general catalogues; parentCode names the catalogue.
struct CodeBase : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,parentCode,code")
    FIELDS(QString, "", code, parentCode, descript, descriptEn)
    FIELD(QString, flag, "")         // the code's class within its catalogue
    FIELD(QString, codeCategory, "") // of a market: its rate-code categories, separated by ","
    FIELDS(QString, "F", isSys, isGroup, isHalt)
    FIELD(QString, groupCode, "")
    FIELD(QString, codeType)
    FIELDS(int, 0, maxLen, listOrder)
};

// Charges have an arrangeCode below "9", payments one above it.
struct CodeTransaction : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS(QString, "", code, descript, descriptEn, moduCode, arrangeCode)
    FIELD(QString, codeTag, "")      // one digit for each way to pay: cash, bank card, pre-authorisation, cheque
    FIELD(QString, categoryCode, "") // catalogue revenue_category or payment_category
    FIELD(QString, appScope, "")     // "F" front desk, "A" accounts receivable, "P" point of sale
    FIELD(QString, catPosting, "")   // of a payment: its kind, such as "TA" for transfers to receivables
    FIELD(QString, catDept, "")      // of a payment: "T" asks for the bank card
    FIELD(QString, catBal, "")       // of a payment: "T" is taken only at check-out
    FIELDS(QString, "", catSum, catInv, tailCode, arAccnt)
    FIELDS(QString, , extraCategroy1, extraCategroy2, extraCategroy4, codeType, groupCode, isGroup)
    FIELD(QString, extraCategroy3) // of a payment: the code that refunds it
    FIELDS(QString, "F", isNeedReason, isRebate, isHalt)
    FIELD(QString, isShow, "T")
    FIELDS(Money, 0, commission, creditLimit)
    FIELD(int, listOrder, 0)
};

struct SysOption : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,catalog,item")
    FIELDS(QString, "", catalog, item)
    FIELDS(QString, "''", setValue, defValue, licCode, descript, descriptEn, remark)
    FIELDS(QString, "F", isMod, isHalt)
    FIELD(QString, ctrlStr, "10")
    FIELD(int, listOrder, 0)
};

struct CodeArticle : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS(QString, , code, descript, descriptEn, price, taCode, remark, isHalt, listOrder, unit, storeConsumption,
           catalog, srvType, srvMon)
    FIELDS(QString, "", codeType, groupCode)
    FIELD(QString, isGroup, "F")
};

// The bank and the receivable account behind a card payment's code.
struct CodeBankcardLink : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,taCode")
    FIELDS(QString, "", taCode, bankCode)
    FIELD(QString, arno, "") // empty or "0": none
    FIELD(Money, commission, 0)
    FIELD(QString, isHalt, "F")
    FIELDS(QString, , groupCode, codeType, isGroup)
};

struct CodeCountry : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS(QString, "", code, descript, descriptEn, helpCode, language, shortCode, isoCode, worldRegion)
    FIELDS(QString, , addrFormat, flag1, flag2, flag3, flag4, descriptShort, descriptEnShort, pinyin, pinyinShort,
           phoneCode, isForeign, codeType, groupCode, isGroup)
    FIELD(QString, isHalt, "F")
    FIELD(int, listOrder, 0)
};

struct CodeReason : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,descript")
    FIELDS(QString, "", code, descript, descriptEn, codeCategory, groupCode)
    FIELDS(Money, 0, disc1, disc2, disc3, disc4, disc5)
    FIELDS(QString, "F", isGroup, isHalt)
    FIELD(QString, codeType)
    FIELD(int, listOrder, 0)
};

struct CodePackage : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, codeCategory, taCode, quantity, amount, ruleCalc, rulePost, ruleParm,
           startingDays, closingDays, startingTime, closingTime, taCodes, taCodeExtra)
    FIELDS(QString, , amountLimit, accnt, taProfit, taLoss, isSys, isGroup, groupCode, isHalt, listOrder)
    Q_PROPERTY(QString codeType READ getCodeType WRITE setCodeType)

    QString getCodeType() const { return type; }
    // A package always has one.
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
    FIELDS(QString, "", code, descript, descriptEn, rmclass, tag, ratecode)
    FIELDS(QString, , descriptShort, descriptShortEn, abbreviationDescript, abbreviationDescriptEn)
    FIELD(int, quantity, 0) // rooms of this type
    FIELD(int, overQuan, 0) // rooms that may be sold beyond them
    FIELD(int, adjQuan, 0)
    FIELD(Money, rate, 0)
    FIELD(QDateTime, futDate) // from here on futRate holds
    FIELD(Money, futRate)
    FIELDS(int, 0, internals, crsThreshold, crsStep, listOrder)
    FIELDS(QString, "F", isYield, isHalt)
    FIELDS(QString, , yieldType, picture, codeType, groupCode, isGroup)
};

struct CardLevel : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, limitBalance, passwordValidate, isHalt)
};

// Telephone extensions.
struct PhoneExtno : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,extno")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,rmno")
    FIELD(QString, extno, "")
    FIELD(QString, extnoLong)
    FIELD(QString, extnoType, "") // "A": of a guest room
    FIELD(QString, rmno, "")
    FIELD(QString, siteName)
};

// Door-card encoders in the network.
struct DoorcardDevice : OperationInfo
{
    Q_GADGET
    FIELD(QString, ip, "") // 127.0.0.1 stands for each workstation itself
    FIELDS(QString, , descript, writerParms)
};

// The hotel's lists, as the server selects them.
struct SysListMeta : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELD(Num, saveId)
    FIELDS(QString, , code, descriptEn, countSql, sqlDefine, columnSta, columnKey, formatDefine, isHalt)
    FIELD(QString, descript, "")
    FIELDS(int, 0, pageSize, listOrder)
};

// What a code field offers as help, by the field's help key.
struct SysHelp : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELD(QString, descript, "")
    FIELD(QString, helpType)     // "win": a window of its own; otherwise a list
    FIELD(QString, helpDefine)   // the window's name, or the id of a SysListMeta
    FIELD(QString, translateSql) // selects the descriptions of typed codes
    FIELDS(QString, , code, descriptEn, appCodes, isHalt)
    FIELD(int, listOrder, 0)
};

// Descriptions of codes that have no catalogue.
struct TranslateTable : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,catalog,code")
    FIELDS(QString, , catalog, code, descript, descriptEn, isHalt)
};

// How current a table is: modifyDatetime is the server's last change of it that the workstation holds.
struct CodeCache : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,modifyDatetime")
    Q_CLASSINFO("index_2", "hotelGroupId,hotelId,entityName")
    FIELD(QString, entityName) // "com.ostrel.entity.CodeBase"
    FIELDS(QString, , flexService, flexMethod)
};

// These travel and are not kept here.

struct CodeDictionary : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , parentId, appCodes, code, parentCode, descript, descriptEn, logType, dataType, length, pricision,
           codeLink, remark, isHalt, listOrder, masterTable, helpCode, helpMode)
};

struct CodeBrief : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , briefType, codeType)
    FIELDS(QString, "", langCode, content)
    FIELDS(QString, "F", isSys, isGroup, isHalt)
    FIELD(QString, sta, "I")
    FIELD(QString, groupCode, " ")
    FIELD(int, listOrder, 100)
};

// A numbering sequence of the server.
struct SysExtraId : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , code, descript, descriptEn, pointerType, prefix1, prefix2, prefix3, posCur, posBegin, posInterval,
           posMax, isHalt, listOrder)
};

// The types of the tables that the server keeps up to date here.
const QList<const RecordType *> &codeTables();
