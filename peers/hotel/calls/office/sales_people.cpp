#include "practice_hotel.h"

#include "hotel/sales/sales_man.h"

// The practice hotel simulates the hotel's server for tests.

namespace {

std::optional<SalesManDto> findSalesPerson(Call &call, const QString &code, Ignored, double hotel)
{
    const auto person = call.database.first<SalesMan>("code = ?", {code});
    if (!person)
        return {};
    SalesManDto result;
    result.salesman = *person;
    result.salesmanBusiness = call.database.first<SalesManBusiness>("sales_man = ? and hotel_id = ?", {code, hotel})
                                  .value_or(SalesManBusiness());
    return result;
}

void saveSalesPerson(Call &call, SalesManDto person)
{
    if (person.salesman.isNew() && call.database.first<SalesMan>("code = ? collate nocase", {person.salesman.code}))
        throw CallRejected{call.localized("代码已存在", "This code already exists")};
    person.salesmanBusiness.salesMan = person.salesman.code;
    call.database.save(person.salesman);
    call.database.save(person.salesmanBusiness);
}

CallHandler createSalesPersonStatusHandler(const QString &sta)
{
    return [sta](Call &call, const SalesManDto &person) {
        call.database.run("update sales_man_business set sta = ?, modify_user = ?, modify_datetime = now() "
                          "where sales_man = ? and hotel_id = ?",
                          {sta, call.session->userCode, person.salesman.code, hotelId});
    };
}

void saveSalesGroup(Call &call, SalesGroup group)
{
    const auto existing =
        call.database.first<SalesGroup>("code = ? collate nocase and id <> ?", {group.code, group.id.orZero()});
    if (existing)
        throw CallRejected{call.localized("代码已存在", "This code already exists")};
    call.database.save(group);
}

} // namespace

CallHandlers salesPeopleCallHandlers()
{
    return {
        {"superSalesManFacadeService.findSalesManDtoByCode", findSalesPerson},
        {"superSalesManFacadeService.saveSalesManDto", saveSalesPerson},
        {"superSalesManFacadeService.updateSalesManDto", saveSalesPerson},
        // Lets a salesperson of another hotel also work for this one, unless this is already the case.
        {"superSalesManFacadeService.updateExpandSalesmanBusiness",
         [](Call &call, Ignored, double hotel, const QString &code) {
             call.database.run(
                 "insert into sales_man_business(hotel_group_id, hotel_id, sales_man, sta, dept, sales_group) "
                 "select hotel_group_id, ?1, sales_man, ?3, dept, sales_group "
                 "from sales_man_business "
                 "where sales_man = ?2 and "
                 "    not exists (select 1 from sales_man_business where sales_man = ?2 and hotel_id = ?1) limit 1",
                 {hotel, code, SalesManBusiness::Active});
         }},
        {"superSalesManFacadeService.updateSalesManStop", createSalesPersonStatusHandler(SalesManBusiness::Stopped)},
        {"superSalesManFacadeService.updateSalesManRecovery", createSalesPersonStatusHandler(SalesManBusiness::Active)},
        {"superSalesManFacadeService.findSalesGroupByCode",
         [](Call &call, const QString &code) { return call.database.first<SalesGroup>("code = ?", {code}); }},
        {"superSalesManFacadeService.saveSalesGroup", saveSalesGroup},
        {"superSalesManFacadeService.updateSalesGroup", saveSalesGroup},
        {"superSalesManFacadeService.deleteSalesGroupByCode",
         [](Call &call, const QString &code) {
             if (call.database.queryBool("select 1 from sales_man_business where sales_group = ?1 "
                                         "union all select 1 from sales_group where parent_code = ?1",
                                         {code}))
                 throw CallRejected{call.localized("该销售组仍在使用", "This group is still in use")};
             call.database.run("delete from sales_group where code = ?", {code});
         }},
    };
}
