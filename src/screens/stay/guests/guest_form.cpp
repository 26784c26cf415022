#include "screens/stay/guests/guest_form.h"

#include "hotel/guest/guest_matching.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/codes/code_lists.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/fields/sex_button_bar.h"

#include <QPushButton>

namespace {

constexpr CodeListDefinition countryListDefinition; // has the default columns, code and description

// Returns the field's path in a stay's record: "masterGuest.name" for "name". A few fields, such as
// "masterBase.memberNo", already have a path, because they belong to the stay.
QByteArray guestFieldPath(QByteArrayView name)
{
    return name.startsWith("masterBase.") ? name.toByteArray() : "masterGuest." + name.toByteArray();
}

const FieldRules fieldRulesWithStayLock{.possibleLockReasons = {"stay"}};

FormField makeGuestField(const char *name, QWidget *control, const FieldRules &rules = {})
{
    return {guestFieldPath(name), GuestMatching::fieldCaptionKey(name), control, rules};
}

FormField makeSexField()
{
    auto *sex = new SexButtonBar;
    sex->allowsNoSelection = true;
    const auto clearError = [sex] { clearFieldError(sex); }; // other fields clear their errors themselves
    return makeGuestField("sex", sex, {.possibleLockReasons = {"stay"}, .onEdited = clearError});
}

} // namespace

CommonGuestFormFields::CommonGuestFormFields(QWidget *name)
    : name(makeGuestField("name", name, fieldRulesWithStayLock))
    , idCode(makeGuestField("idCode", new CodeBaseInput("idcode"), fieldRulesWithStayLock))
    , idNo(makeGuestField("idNo", makeIdNumberLineEdit(),
                          {.requiredPermission = "recept!idNo!input", .possibleLockReasons = {"stay"}}))
    , nation(makeGuestField("nation",
                            new SuggestDataInput(countryListDefinition, [] { return LocalDBUtil::getCodeCountry(); }),
                            fieldRulesWithStayLock))
    , mobile(makeGuestField("mobile", makeMobileNumberLineEdit(), fieldRulesWithStayLock))
    , memberNo(makeGuestField("masterBase.memberNo", new MemberCardNumberInput,
                              {.requiredPermission = "recept!memberNo!input",
                               .possibleLockReasons = {"stay", "card"},
                               // RoomGuests stores the number when the server has found the member.
                               .isSetByServer = true}))
{
    // A number that is invalid for one type of document may be valid for another.
    idCode.rules.onEdited = [idNoInput = idNo.control] { clearFieldError(idNoInput); };
}

GuestForm::GuestForm(SuggestDataInput *name)
    : moreBtn(new QPushButton)
    , mainFieldsPanel(new QWidget)
    , otherFieldsPanel(new QWidget)
{
    const CommonGuestFormFields guestFields(name);
    const QList<FormField> frequentFields{
        guestFields.name,     makeGuestField("name2", makeLatinNameLineEdit(), fieldRulesWithStayLock),
        guestFields.idCode,   guestFields.idNo,
        makeSexField(),       makeGuestField("birth", makeBirthdayField()),
        guestFields.nation,   makeGuestField("street", new QLineEdit, fieldRulesWithStayLock),
        guestFields.mobile,   makeGuestField("email", makeLatinLineEdit(), fieldRulesWithStayLock),
        guestFields.memberNo,
    };
    const QList<FormField> lessCommonFields{
        makeGuestField("language", new CodeBaseInput("language")),
        makeGuestField("race", new CodeBaseInput("race")),
        makeGuestField("interest", new QLineEdit),
        makeGuestField("masterBase.amenities", new CodeBaseInput("amenities")),
        makeGuestField("plateNo", new QLineEdit),
    };
    mainFields = new FieldTable(this, frequentFields);
    otherFields = new FieldTable(this, lessCommonFields);
    mainFields->form(TwoFieldsPerLine).attachTo(mainFieldsPanel);
    otherFields->form(TwoFieldsPerLine).attachTo(otherFieldsPanel);
    Column{noMargin, mainFieldsPanel, otherFieldsPanel}.attachTo(this);
    for (auto *fields : {mainFields, otherFields})
        connect(fields, &FieldTable::edited, this, &GuestForm::edited);
    connect(moreBtn, &QPushButton::clicked, this, [this] {
        setOtherFieldsShown(otherFieldsPanel->isHidden());
        findFirstFocusableWidget(this)->setFocus(Qt::TabFocusReason);
    });
    setOtherFieldsShown(false);
}

void GuestForm::setOtherFieldsShown(bool showsOtherFields)
{
    mainFieldsPanel->setVisible(!showsOtherFields);
    otherFieldsPanel->setVisible(showsOtherFields);
    setText(moreBtn, showsOtherFields ? "guest_info1_title" : "more");
}

FieldTable *GuestForm::fieldTableContaining(QByteArrayView name) const
{
    return mainFields->control(guestFieldPath(name)) ? mainFields : otherFields;
}

QWidget *GuestForm::inputOfField(QByteArrayView name) const
{
    return fieldTableContaining(name)->control(guestFieldPath(name));
}

QString GuestForm::fieldText(QByteArrayView name) const
{
    return fieldTableContaining(name)->text(guestFieldPath(name));
}

void GuestForm::showGuest(const FMasterDto &guest)
{
    for (auto *fields : {mainFields, otherFields})
        fields->show(guest);
}

void GuestForm::showChangesMadeOutsideForm(const FMasterDto &guest)
{
    for (auto *fields : {mainFields, otherFields})
        fields->showChangesMadeOutsideForm(guest);
}

void GuestForm::writeEditsTo(FMasterDto &guest)
{
    for (auto *fields : {mainFields, otherFields})
        fields->writeEditsTo(guest);
}

void GuestForm::updateFieldLocks(const StayFieldLocks &locks)
{
    mainFields->lock("stay", locks.areAllFieldsLocked);
    mainFields->lock("card", locks.isMemberCardLocked);
}

void GuestForm::clearErrorsFromSaving()
{
    for (auto *fields : {mainFields, otherFields})
        fields->clearErrorsFromSaving();
}

void GuestForm::setFieldSpacing(const FormLayout::Measures &measures)
{
    for (const auto *panel : {mainFieldsPanel, otherFieldsPanel})
        static_cast<FormLayout *>(panel->layout())->measures = measures;
}
