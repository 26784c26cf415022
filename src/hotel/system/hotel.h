/*
 * Describes a hotel, the group it belongs to, the programs and the workstations as records with Qt
 * meta-objects. A hotel names its group through hotelGroupId. Flags such as isHalt are texts that
 * start as "F", so they can't be tested like a bool. Q_GADGET needs the moc code, which hotel.cpp
 * includes.
 */
#pragma once

#include "base/entity.h"
#include "base/record.h"

// The hotel's own data and its contact details. Some texts are given an empty default and others
// none, so keep a field in its group unless its starting value may change. The score is a text
// too, and starts as "5.0".
struct Hotel : BaseEntity
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(Num, 0, id, hotelGroupId)
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELD(QString, descriptShort)
    FIELD(QByteArray, logo)
    FIELDS(QString, brandCode, districtCode)
    FIELDS_WITH_DEFAULT(QString, "", address1, address2)
    FIELD(int, listOrder)
    FIELDS_WITH_DEFAULT(QString, "0", sta, audit)
    FIELD(QString, score, QStringLiteral("5.0"))
    FIELDS_WITH_DEFAULT(QString, "", country, city, phone, fax, email)
    FIELDS(QString, phoneRsv, website, dns, remark, photo, htmlInfo, provinceCode, cityCode, townCode,
           shoppingDistrictCode, scenicSpotCode, bookListOrder, startLevelCode, categoryCode, manageType, mapHtml,
           pairPic, appType, clientType, clientVersion, area1, area2, serverName, onlineCheck)
    FIELD(QString, createUser, QStringLiteral(""))
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser, QStringLiteral(""))
    FIELD(QDateTime, modifyDatetime)
};

// The company that runs the hotel, and often further hotels.
struct HotelGroup : BaseEntity
{
    // Here audit starts empty, but in Hotel it starts as "0"; sta starts as "0" in both.
    Q_GADGET
    FIELD(Num, id, 0)
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELD(QString, descriptShort)
    FIELD(QByteArray, logo)
    FIELD(QString, isSingle, QStringLiteral("F"))
    FIELD(int, listOrder)
    FIELD(QString, sta, QStringLiteral("0"))
    FIELDS_WITH_DEFAULT(QString, "", audit, country, city, address1, address2, phone, fax, email)
    FIELDS(QString, phoneRsv, website, dns, remark, photo, htmlInfo, appType, serverName)
    FIELD(QString, createUser, QStringLiteral(""))
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser, QStringLiteral(""))
    FIELD(QDateTime, modifyDatetime)
};

// A program that works with the hotel's server. This one has the code "1".
struct App : BaseEntity
{
    // Like the two records above, it declares its own id and its creation and change fields on top
    // of BaseEntity.
    Q_GADGET
    FIELD(Num, id, 0)
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELD(QString, appType, QStringLiteral("HOTEL"))
    FIELD(QString, remark)
    FIELD(QString, exeName, QStringLiteral(""))
    FIELD(QString, isHalt, QStringLiteral("F"))
    FIELD(int, listOrder)
    FIELD(QString, createUser, QStringLiteral(""))
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser, QStringLiteral(""))
    FIELD(QDateTime, modifyDatetime)
};

// A computer of the hotel on which this program runs.
struct WorkStation : OperationInfo
{
    // This record builds on OperationInfo, not BaseEntity, and declares no id, creation or change
    // fields of its own.
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn, mac)
    FIELD(QString, computerInfo) // "name[address;address]"
    FIELD(QString, isHalt, QStringLiteral("F"))
    FIELD(int, listOrder)
    // This program doesn't use the remaining fields.
    FIELDS(QString, principal, phone, appCodes, appCodesMustRun, loginUsers, notifyUsers, codeType, groupCode, isGroup,
           feecode)
};
