#include "screens/checkin/guest_form.h"

#include "hotel/guest/known_guest.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_locks.h"
#include "local/code_lists.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/sex_button_bar.h"
#include "ui/forms/form.h"
#include "ui/forms/layout.h"

#include <QLabel>

namespace {

constexpr CodeList SuggestCountry;

QVariant typed(const QWidget *control)
{
    const auto value = control->metaObject()->userProperty().read(control);
    return value.typeId() == QMetaType::QString ? QVariant(value.toString().trimmed()) : value;
}

QLineEdit *latinLine()
{
    auto *line = new QLineEdit;
    line->setInputMethodHints(Qt::ImhLatinOnly);
    return line;
}

} // namespace

GuestForm::GuestForm(SuggestDataInput *name)
    : moreBtn(new QPushButton)
    , mainInfo(new QWidget)
    , otherInfo(new QWidget)
{
    const QList<Field> main{
        {"name", "name_colon", name},
        {"name2", "name2_colon", new QLineEdit},
        {"idCode", "card_no_type_colon", new CodeBaseInput("idcode")},
        {"idNo", "id_card_no", latinLine()},
        {"sex", "sex_colon", new SexButtonBar},
        {"birth", "birthday_colon", new DateField},
        {"nation", "nationality_colon",
         new SuggestDataInput(SuggestCountry, [] { return LocalDBUtil::getCodeCountry(); })},
        {"street", "address_colon", new QLineEdit},
        {"mobile", "cellphone_colon", latinLine()},
        {"email", "email_colon", latinLine()},
        {"masterBase.memberNo", "vip_no_colon", latinLine(), true},
    };
    const QList<Field> other{
        {"language", "lang_colon", new CodeBaseInput("language")},
        {"race", "nation_colon", new CodeBaseInput("race")},
        {"interest", "interest_fav_colon", new QLineEdit},
        {"masterBase.amenities", "guest_house_fix_colon", new CodeBaseInput("amenities")},
        {"plateNo", "plate_no", new QLineEdit},
    };
    fields = main + other;
    layOut(main, mainInfo);
    layOut(other, otherInfo);
    Column{noMargin, mainInfo, otherInfo}.attachTo(this);
    connect(moreBtn, &QPushButton::clicked, this, [this] {
        showMore(!mainInfo->isHidden());
        nextField(this, this)->setFocus(Qt::TabFocusReason);
    });
    // Long names are read from their beginning, unless they are being typed.
    for (auto *line : findChildren<QLineEdit *>()) {
        const auto showStart = [line] {
            if (!line->hasFocus())
                line->home(false);
        };
        connect(line, &QLineEdit::textChanged, this, showStart);
        connect(line, &QLineEdit::editingFinished, this, showStart);
    }
    showMore(false);
}

// Two a row.
void GuestForm::layOut(const QList<Field> &fields, QWidget *group)
{
    WideForm form{};
    for (int i = 0; i < fields.size(); ++i) {
        auto *caption = LayoutItem(fields[i].caption).widget;
        static_cast<QLabel *>(caption)->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        form->addPair(caption, fields[i].control, nullptr);
        if (i % 2)
            form->endRow();
    }
    form.attachTo(group);
}

void GuestForm::showMore(bool more)
{
    mainInfo->setVisible(!more);
    otherInfo->setVisible(more);
    setText(moreBtn, more ? "guest_info1_title" : "more");
}

QWidget *GuestForm::control(QByteArrayView name) const
{
    return std::find_if(fields.begin(), fields.end(), [&](const Field &field) { return field.name == name; })->control;
}

QString GuestForm::text(QByteArrayView name) const { return typed(control(name)).toString(); }

void GuestForm::show(const FMasterDto &guest)
{
    for (auto &field : fields) {
        if (const auto value = MasterUtil::guestField(guest, field.name); typed(field.control) != value)
            field.control->metaObject()->userProperty().write(field.control, value);
        field.shown = typed(field.control);
    }
}

void GuestForm::take(FMasterDto &guest)
{
    for (auto &field : fields)
        if (const auto now = typed(field.control); now != field.shown && !field.isConfirmed) {
            MasterUtil::setGuestField(guest, field.name, now);
            field.shown = now;
        }
}

void GuestForm::lock(const StayLocks &locks)
{
    const auto lacks = [](const char *right) { return UserManager::checkAuth(right) != u"1"; };
    const std::pair<const char *, bool> reasons[] = {
        {"name", false},
        {"name2", false},
        {"idCode", false},
        {"idNo", lacks("recept!idNo!input")},
        {"nation", false},
        {"street", false},
        {"mobile", false},
        {"email", false},
        {"masterBase.memberNo", locks.card || lacks("recept!memberNo!input")},
    };
    for (const auto &[name, own] : reasons) {
        if (auto *line = qobject_cast<QLineEdit *>(control(name)))
            line->setReadOnly(locks.all || own);
        else
            static_cast<DropField *>(control(name))->setEditable(!locks.all);
    }
    control("sex")->setEnabled(!locks.all);
}

void GuestForm::acceptFields()
{
    for (const auto &field : std::as_const(fields))
        acceptField(field.control);
}
