#include "hotel/staff/login.h"

#include "moc_login.cpp"

RECORDS(UserDto, LoginAppDto, SessionDto, QRCodeRSDto, PropertiesLanDto)

namespace {

// Returns a record that only contains the fields in `names`. All others are null, so that they aren't sent.
template <IsRecord T>
T copySelectedFields(std::initializer_list<const char *> names, const T &source)
{
    T copy;
    clearToNull(copy);
    for (const auto *name : names) {
        const auto *field = RecordType::of<T>().field(name);
        field->setValue(&copy, field->value(&source));
    }
    return copy;
}

} // namespace

UserDto UserDto::simpleUserDto() const
{
    UserDto simple;
    simple.user = user;
    if (simple.user)
        simple.user->password = simple.user->authPassword = QString();
    simple.cashier = cashier;
    simple.bizDate = bizDate;
    simple.loginTimeClient = loginTimeClient;
    simple.loginTimeAppServer = loginTimeAppServer;
    simple.loginType = loginType;
    if (app)
        simple.app = copySelectedFields({"id", "code", "descript", "descriptEn"}, *app);
    if (hotelGroup)
        simple.hotelGroup = copySelectedFields({"id", "code", "descript", "descriptEn"}, *hotelGroup);
    if (hotel) {
        simple.hotel = copySelectedFields({"id", "code", "descript", "descriptEn"}, *hotel);
        simple.hotel->hotelGroupId = hotelGroup ? hotelGroup->id : 0;
    }
    if (workStation) {
        simple.workStation =
            copySelectedFields({"id", "code", "descript", "descriptEn", "mac", "computerInfo"}, *workStation);
        simple.workStation->hotelGroupId = hotelGroup ? hotelGroup->id : 0;
        simple.workStation->hotelId = hotel ? hotel->id : 0;
    }
    return simple;
}
