#pragma once

#include "remote/remote.h"

struct CompanyProfileDto;
struct CompanyType;

// Companies, travel agents and booking centres. Those of hotel 0 belong to the group.
namespace CompanyProfileFacadeService {
inline constexpr auto destination = "superCompanyProfileFacadeService";
inline constexpr Remote<std::optional<CompanyProfileDto>(HotelIds, Num company)> findCompanyProfileDtoById{
    destination, "findCompanyProfileDtoById"};
// Empty for a new name. `location` is "HOTEL", with the profile in `cprDto`, or "GROUP", with its `companyId`.
inline constexpr Remote<QVariantMap(QString name)> findCompanyByName{destination, "findCompanyByName"};
inline constexpr Remote<QVariantList(Num, Num, QString, QString)> listCompanyProfiles{destination,
                                                                                      "listCompanyProfiles"};
inline constexpr Remote<QVariant(Num, Num, QString)> findCompanyTypeByBaseId{destination, "findCompanyTypeByBaseId"};
inline constexpr Remote<QVariant(Num)> getExtraInfo{destination, "getExtraInfo"};

// Makes a profile of the group known to the hotel.
inline constexpr Remote<std::optional<CompanyProfileDto>(HotelIds, QString company)> copyGroupToHotel{
    destination, "copyGroupToHotel"};
inline constexpr Remote<void(CompanyProfileDto)> saveCompanyProfile{destination, "saveCompanyProfile"},
    updateCompanyProfile{destination, "updateCompanyProfile"},
    saveOrUpdateCompanyProfileDto{destination, "saveOrUpdateCompanyProfileDto"},
    haltCompanyProfile{destination, "haltCompanyProfile"};
inline constexpr Remote<void(CompanyProfileDto, QString)> updateMergedProfiles{destination, "updateMergedProfiles"};
inline constexpr Remote<void(CompanyType)> updateCompanyType{destination, "updateCompanyType"};
// The ids are those of the profile's hotel; unset for none.
inline constexpr Remote<void(Num company, Num group, Num hotel)> deleteCompanyProfile{destination,
                                                                                      "deleteCompanyProfile"};
inline constexpr Remote<void(QString company, Num group, Num hotel)> deleteCompanyProfileById{destination,
                                                                                              "deleteCompanyProfile"};
// How many files are attached stands at position "1".
inline constexpr Remote<void(QString companyType, QString position, QString mark, Num group, Num hotel)>
    updateExtraFlag{destination, "updateExtraFlag"};
inline constexpr Remote<QString(HotelIds)> getRandomManualNo{destination, "getRandomManualNo"};
} // namespace CompanyProfileFacadeService
