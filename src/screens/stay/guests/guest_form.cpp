#include "screens/stay/guests/guest_form.h"

#include "hotel/stay/stay_locks.h"
#include "local/codes/code_lists.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/fields/sex_button_bar.h"

#include <QPushButton>

namespace {

constexpr CodeList SuggestCountry;

// Fields are named as in the record of a guest, those of the stay itself with their part.
QByteArray pathOf(QByteArrayView name)
{
    return name.startsWith("masterBase.") ? name.toByteArray() : "masterGuest." + name.toByteArray();
}

const FieldRules stay{.locks = {"stay"}};

FormField sexField()
{
    auto *sex = new SexButtonBar;
    sex->isAsked = true;
    return {"masterGuest.sex", "sex_colon", sex, {.locks = {"stay"}, .edited = [sex] { acceptField(sex); }}};
}

} // namespace

GuestFields::GuestFields(QWidget *name)
    : name{"masterGuest.name", "name_colon", name, stay}
    , idCode{"masterGuest.idCode", "card_no_type_colon", new CodeBaseInput("idcode"), stay}
    , idNo{"masterGuest.idNo", "id_card_no", idNumberLine(), {.right = "recept!idNo!input", .locks = {"stay"}}}
    , nation{"masterGuest.nation", "nationality_colon",
             new SuggestDataInput(SuggestCountry, [] { return LocalDBUtil::getCodeCountry(); }), stay}
    , mobile{"masterGuest.mobile", "cellphone_colon", mobileLine(), stay}
    , memberNo{"masterBase.memberNo",
               "vip_no_colon",
               new CardNumberInput,
               {.right = "recept!memberNo!input", .locks = {"stay", "card"}, .isConfirmed = true}}
{
    // A number that is wrong for one kind of document may be right for another.
    idCode.rules.edited = [number = idNo.control] { acceptField(number); };
}

GuestForm::GuestForm(SuggestDataInput *name)
    : moreBtn(new QPushButton)
    , mainInfo(new QWidget)
    , otherInfo(new QWidget)
{
    const GuestFields guest(name);
    main = new FieldTable(this, {guest.name,
                                 {"masterGuest.name2", "name2_colon", latinNameLine(), stay},
                                 guest.idCode,
                                 guest.idNo,
                                 sexField(),
                                 {"masterGuest.birth", "birthday_colon", birthdayField()},
                                 guest.nation,
                                 {"masterGuest.street", "address_colon", new QLineEdit, stay},
                                 guest.mobile,
                                 {"masterGuest.email", "email_colon", latinLine(), stay},
                                 guest.memberNo});
    other = new FieldTable(this, {{"masterGuest.language", "lang_colon", new CodeBaseInput("language")},
                                  {"masterGuest.race", "nation_colon", new CodeBaseInput("race")},
                                  {"masterGuest.interest", "interest_fav_colon", new QLineEdit},
                                  {"masterBase.amenities", "guest_house_fix_colon", new CodeBaseInput("amenities")},
                                  {"masterGuest.plateNo", "plate_no", new QLineEdit}});
    main->form(2).attachTo(mainInfo);
    other->form(2).attachTo(otherInfo);
    Column{noMargin, mainInfo, otherInfo}.attachTo(this);
    connect(moreBtn, &QPushButton::clicked, this, [this] {
        showMore(!mainInfo->isHidden());
        nextField(this, this)->setFocus(Qt::TabFocusReason);
    });
    showMore(false);
}

void GuestForm::showMore(bool more)
{
    mainInfo->setVisible(!more);
    otherInfo->setVisible(more);
    setText(moreBtn, more ? "guest_info1_title" : "more");
}

FieldTable *GuestForm::tableOf(QByteArrayView name) const { return main->control(pathOf(name)) ? main : other; }

QWidget *GuestForm::control(QByteArrayView name) const { return tableOf(name)->control(pathOf(name)); }

QString GuestForm::text(QByteArrayView name) const { return tableOf(name)->text(pathOf(name)); }

void GuestForm::show(const FMasterDto &guest)
{
    for (auto *fields : {main, other})
        fields->show(guest);
}

void GuestForm::follow(const FMasterDto &guest)
{
    for (auto *fields : {main, other})
        fields->follow(guest);
}

void GuestForm::take(FMasterDto &guest)
{
    for (auto *fields : {main, other})
        fields->take(guest);
}

void GuestForm::lock(const StayLocks &locks)
{
    main->lock("stay", locks.all);
    main->lock("card", locks.card);
}

void GuestForm::acceptValues()
{
    for (auto *fields : {main, other})
        fields->acceptValues();
}

void GuestForm::setMeasures(const FormLayout::Measures &measures)
{
    for (const auto *info : {mainInfo, otherInfo})
        static_cast<FormLayout *>(info->layout())->measures = measures;
}
