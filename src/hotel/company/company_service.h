#pragma once

#include "remote/remote.h"

struct CompanyProfileDto;
struct CompanyType;

// Profiles of companies, travel agents and booking centres. If the hotel's id is 0, the profile belongs to the hotel
// group.
namespace CompanyProfileFacadeService {
inline constexpr auto destination = "superCompanyProfileFacadeService";
inline constexpr Remote<std::optional<CompanyProfileDto>(HotelIds, Num company)> findCompanyProfileDtoById{
    destination, "findCompanyProfileDtoById"};
// Checks whether a company with this name exists. Returns an empty map if there is none. Otherwise `location` is
// "HOTEL" and `cprDto` contains the profile, or `location` is "GROUP" and `companyId` contains its id.
inline constexpr Remote<QVariantMap(QString name)> findCompanyByName{destination, "findCompanyByName"};

// Copies a profile of the hotel group to this hotel, and returns the copy.
inline constexpr Remote<std::optional<CompanyProfileDto>(HotelIds, QString company)> copyGroupToHotel{
    destination, "copyGroupToHotel"};
inline constexpr Remote<void(CompanyProfileDto)> saveCompanyProfile{destination, "saveCompanyProfile"},
    updateCompanyProfile{destination, "updateCompanyProfile"};
// `group` and `hotel` are the ids of the hotel group and of the hotel that the profile belongs to.
inline constexpr Remote<void(Num company, Num group, Num hotel)> deleteCompanyProfile{destination,
                                                                                      "deleteCompanyProfile"};
// Stores `mark` at a position of CompanyType::extraFlag, which is a text. Position "1" contains the number of files
// that are attached to the company.
inline constexpr Remote<void(QString companyType, QString position, QString mark, Num group, Num hotel)>
    updateExtraFlag{destination, "updateExtraFlag"};
inline constexpr Remote<QString(HotelIds)> getRandomManualNo{destination, "getRandomManualNo"};

// Not called by this program. Of some parameters, only the type is known.
inline constexpr Remote<void(CompanyProfileDto)> saveOrUpdateCompanyProfileDto{destination,
                                                                               "saveOrUpdateCompanyProfileDto"},
    haltCompanyProfile{destination, "haltCompanyProfile"};
inline constexpr Remote<void(CompanyProfileDto, QString)> updateMergedProfiles{destination, "updateMergedProfiles"};
inline constexpr Remote<QVariantList(Num, Num, QString, QString)> listCompanyProfiles{destination,
                                                                                      "listCompanyProfiles"};
inline constexpr Remote<QVariant(Num, Num, QString)> findCompanyTypeByBaseId{destination, "findCompanyTypeByBaseId"};
inline constexpr Remote<QVariant(Num)> getExtraInfo{destination, "getExtraInfo"};
inline constexpr Remote<void(CompanyType)> updateCompanyType{destination, "updateCompanyType"};
inline constexpr Remote<void(QString company, Num group, Num hotel)> deleteCompanyProfileById{destination,
                                                                                              "deleteCompanyProfile"};
} // namespace CompanyProfileFacadeService
