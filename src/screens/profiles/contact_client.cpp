#include "screens/profiles/contact_client.h"

#include "app/records/list_screen.h"
#include "hotel/guest/contact_service.h"
#include "hotel/guest/guest_profile.h"
#include "hotel/staff/session.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"

namespace {

// A Contact is an entry of the telephone directory for people and companies outside the hotel.
void fetchContact(const Contact &contact, const Callback<std::optional<Contact>> &found)
{
    auto query = createRecordWithHotelIds<Contact>();
    query.id = contact.id;
    CommonFacadeService::loadData(query, found);
}

const RecordStore<Contact> phoneDirectoryRecordStore{
    .find = fetchContact, .add = CommonFacadeService::saveData, .update = CommonFacadeService::saveData};

void openPhoneDirectoryEntryForm(const Contact &contact, const CompletionHandler &done)
{
    auto *dialog = new FormDialog("common_phone_edit", contact,
                                  {{"catalog", "ss_sort" /* "Category" */, new QLineEdit},
                                   {"code", "code", new QLineEdit, FieldRules{.check = required("input_code")}},
                                   {"descript", "descript", new QLineEdit},
                                   {"content", "phone_no", new QLineEdit, FieldRules{.check = required("not_is_null")}},
                                   {"listOrder", "order", new CusNumericStepper}},
                                  phoneDirectoryRecordStore);
    dialog->open(done);
}

void deleteContact(const QVariant &row, const CompletionHandler &done)
{
    CommonFacadeService::deleteData(toRecord<Contact>(row), done);
}

constexpr auto contactActionOnEnter = "modify_label";

// In the search conditions of these lists, "?" stands for the text that the user has entered. "descript|descript_en" is
// the description in the language of the program.

struct RoomPhoneListScreen : ListScreen<>
{
    RoomPhoneListScreen()
        : ListScreen({.source = "list_phoneExtno_f",
                      .columns = {{"rmno", "room_no", 110}, {"extno", "extension_number", 140}},
                      .search = {{"phone_room_or_extension", new QLineEdit, "a.rmno = ? or a.extno = ?"}}},
                     {createReturnToHomeScreenAction()})
    {}
};

struct StaffPhoneListScreen : ListScreen<>
{
    StaffPhoneListScreen()
        : ListScreen({.source = "list_userContact_f",
                      .columns = {{"code", "user", 90},
                                  {"name", "name", 140},
                                  {"descript|descript_en", "department_gridColumn", 160},
                                  {"phone", "phone_no", 130},
                                  {"mobile", "cellphone", 130}},
                      .search = {{"phone_person_or_number", new QLineEdit,
                                  "a.code = ? or a.name like ?% or a.phone like ?% or a.mobile like ?%"}}},
                     {createReturnToHomeScreenAction()})
    {}
};

struct ExternalContactPhoneListScreen : ListScreen<>
{
    ExternalContactPhoneListScreen()
        : ListScreen({.source = "list_contact_f",
                      .columns = {{"catalog", "ss_sort", 90},
                                  {"code", "code", 100},
                                  {"descript", "descript", 240},
                                  {"content", "phone_no", 240}},
                      .rowNameFields = "descript content",
                      .search = {{"phone_what_or_number", new QLineEdit,
                                  "a.code = ? or a.descript like %?% or a.content like %?%"}}},
                     {createAddAction([](const CompletionHandler &done) {
                          openPhoneDirectoryEntryForm(createRecordWithHotelIds<Contact>(), done);
                      }),
                      createModifyAction(phoneDirectoryRecordStore.createRowAction(openPhoneDirectoryEntryForm)),
                      {.caption = "delete_label",
                       .icon = "delete",
                       .isEnabled = &QVariant::isValid,
                       .question = "sure_delete",
                       .execute = deleteContact},
                      createReturnToHomeScreenAction()},
                     contactActionOnEnter)
    {}
};

} // namespace

ContactClient::ContactClient()
    : TabbedScreen({{"room_phone", [] { return new RoomPhoneListScreen; }},
                    {"employee_phone", [] { return new StaffPhoneListScreen; }},
                    {"common_phone", [] { return new ExternalContactPhoneListScreen; }}})
{}
