#include "screens/stay/guests/guest_form.h"

#include "hotel/guest/known_guest.h"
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

FormField guestRow(const char *name, QWidget *control, const FieldRules &rules = {})
{
    return {pathOf(name), MasterUtil::captionOf(name), control, rules};
}

FormField sexField()
{
    auto *sex = new SexButtonBar;
    sex->isAsked = true;
    return guestRow("sex", sex, {.locks = {"stay"}, .edited = [sex] { acceptField(sex); }});
}

} // namespace

GuestFields::GuestFields(QWidget *name)
    : name(guestRow("name", name, stay))
    , idCode(guestRow("idCode", new CodeBaseInput("idcode"), stay))
    , idNo(guestRow("idNo", idNumberLine(), {.right = "recept!idNo!input", .locks = {"stay"}}))
    , nation(
          guestRow("nation", new SuggestDataInput(SuggestCountry, [] { return LocalDBUtil::getCodeCountry(); }), stay))
    , mobile(guestRow("mobile", mobileLine(), stay))
    , memberNo(guestRow("masterBase.memberNo", new CardNumberInput,
                        {.right = "recept!memberNo!input", .locks = {"stay", "card"}, .isConfirmed = true}))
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
    main = new FieldTable(this, {
                                    guest.name,
                                    guestRow("name2", latinNameLine(), stay),
                                    guest.idCode,
                                    guest.idNo,
                                    sexField(),
                                    guestRow("birth", birthdayField()),
                                    guest.nation,
                                    guestRow("street", new QLineEdit, stay),
                                    guest.mobile,
                                    guestRow("email", latinLine(), stay),
                                    guest.memberNo,
                                });
    other = new FieldTable(this, {
                                     guestRow("language", new CodeBaseInput("language")),
                                     guestRow("race", new CodeBaseInput("race")),
                                     guestRow("interest", new QLineEdit),
                                     guestRow("masterBase.amenities", new CodeBaseInput("amenities")),
                                     guestRow("plateNo", new QLineEdit),
                                 });
    main->form(2).attachTo(mainInfo);
    other->form(2).attachTo(otherInfo);
    Column{noMargin, mainInfo, otherInfo}.attachTo(this);
    for (auto *fields : {main, other})
        connect(fields, &FieldTable::edited, this, &GuestForm::edited);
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
