#include "screens/checkin/one_page/master_live_item.h"

#include "hotel/stay/stay_field_locks.h"
#include "screens/stay/guests/guest_form.h"
#include "screens/stay/guests/identity_check.h"
#include "screens/stay/guests/room_guests.h"
#include "ui/fields/drop_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>

namespace {

// The columns of a row and their relative widths. The last one, for the delete button, has no caption.
constexpr struct
{
    const char *caption;
    int stretchFactor;
} columns[] = {{"name", 15},      {"card_no_type", 13}, {"id_card_no", 17},           {"nationality_colon", 11},
               {"cellphone", 12}, {"vip_no", 11},       {"card_level_gridColumn", 8}, {"check_in_times", 5},
               {nullptr, 3}};

void keepSpaceWhenHidden(QWidget *widget)
{
    auto policy = widget->sizePolicy();
    policy.setRetainSizeWhenHidden(true);
    widget->setSizePolicy(policy);
}

void layOutWidgetsInRow(QWidget *line, const QList<QWidget *> &widgets)
{
    Row row{};
    row->setContentsMargins(Theme::size(6), Theme::size(2), Theme::size(6), Theme::size(2));
    for (int i = 0; i < widgets.size(); ++i) {
        // Ignores the widgets' own widths, so that all rows are aligned.
        auto policy = widgets[i]->sizePolicy();
        policy.setHorizontalPolicy(QSizePolicy::Ignored);
        widgets[i]->setSizePolicy(policy);
        row->addWidget(widgets[i], columns[i].stretchFactor);
    }
    row.attachTo(line);
    line->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

} // namespace

QWidget *MasterLiveItem::createGuestColumnCaptions()
{
    QList<QWidget *> captions;
    for (const auto &column : columns) {
        auto *caption = new ElidedLabel;
        setStyleClass(caption, "muted");
        if (column.caption)
            setCaption(caption, column.caption);
        captions.append(caption);
    }
    auto *line = new QWidget;
    layOutWidgetsInRow(line, captions);
    return line;
}

MasterLiveItem::MasterLiveItem(RoomGuests *guests, int index)
    : index(index)
    , guests(guests)
    , cardLevel(new ElidedLabel)
    , timesIn(new ElidedLabel)
    , closeButton(new QPushButton(icon("delete"), {}))
{
    auto *nameTi = new QLineEdit;
    setPlaceholder(nameTi, "guest_unnamed");
    CommonGuestFormFields guestFields(nameTi);
    guestFields.mobile.rules.possibleLockReasons.clear(); // setEditable() doesn't lock the mobile number
    // The nationality is only shown for documents other than the national ID, which implies it.
    guestFields.nation.rules.isShown = [](const FieldTable &enteredGuest) {
        MasterGuest guest;
        guest.idCode = enteredGuest.text("masterGuest.idCode"); // the type of the document
        return !guest.idCode.isEmpty() && !IdentityCheck::hasNationalIdType(guest);
    };
    for (auto *widget : {guestFields.nation.control, static_cast<QWidget *>(closeButton)})
        keepSpaceWhenHidden(widget);
    fields = new FieldTable(this, {guestFields.name, guestFields.idCode, guestFields.idNo, guestFields.nation,
                                   guestFields.mobile, guestFields.memberNo});
    const QList<QWidget *> widgetsInColumnOrder{nameTi,
                                                guestFields.idCode.control,
                                                guestFields.idNo.control,
                                                guestFields.nation.control,
                                                guestFields.mobile.control,
                                                guestFields.memberNo.control,
                                                cardLevel,
                                                timesIn,
                                                closeButton};
    layOutWidgetsInRow(this, widgetsInColumnOrder);
    // The captions are above the first row, so screen readers get them from here.
    for (int i = 0; i < widgetsInColumnOrder.size(); ++i) {
        auto *widget = widgetsInColumnOrder[i];
        const char *caption = columns[i].caption;
        if (caption)
            callNowAndOnLanguageChange(widget,
                                       [widget, caption] { widget->setAccessibleName(captionWithoutColon(caption)); });
    }
    setStyleClass(this, "card");
    setTip(closeButton, "delete_label");
    closeButton->setFocusPolicy(Qt::NoFocus);
    bindShortcut(this, closeButton, Qt::ALT | Qt::Key_Delete);
    connectFields(guestFields);
}

void MasterLiveItem::connectFields(const CommonGuestFormFields &guestFields)
{
    connect(closeButton, &QPushButton::clicked, this, &MasterLiveItem::deleted);
    connect(qApp, &QApplication::focusChanged, this, [this](const QWidget *, const QWidget *focused) {
        if (focused && isAncestorOf(focused))
            Q_EMIT selected();
    });
    connect(static_cast<QLineEdit *>(guestFields.name.control), &QLineEdit::editingFinished, this,
            [this] { guests->handleNameEdited(index); });
    connect(static_cast<DropField *>(guestFields.nation.control), &DropField::changedByUser, this,
            [this] { guests->handleCountryEdited(index); });
    const auto shownGuestIndex = [this] {
        constexpr int noGuest = -1;
        return isVisible() ? index : noGuest; // the row stays hidden until another guest is added
    };
    guests->connectIdNoAndCardFields(static_cast<QLineEdit *>(guestFields.idNo.control),
                                     static_cast<MemberCardNumberInput *>(guestFields.memberNo.control),
                                     shownGuestIndex);
}

void MasterLiveItem::showGuest(const FMasterDto &guest)
{
    fields->show(guest);
    // If the room was ordered through the booking centre, the order may determine the member cards of all its guests.
    const auto &stayWithOrder = guests->at(0);
    fields->lock("card", StayFieldLocks(stayWithOrder).isMemberCardLocked);
    cardLevel->setText(guest.masterDes.cardLevelDes);
    timesIn->setText(guests->timesIn(index));
}

void MasterLiveItem::writeEditsToGuest(FMasterDto &guest) { fields->writeEditsTo(guest); }

void MasterLiveItem::setSelected(bool isOn) { ::setSelected(this, isOn); }

void MasterLiveItem::setDeleteButtonVisible(bool isOn) { closeButton->setVisible(isOn); }

void MasterLiveItem::setEditable(bool isOn)
{
    fields->lock("stay", !isOn); // one of the fields' possible lock reasons
    closeButton->setEnabled(isOn);
}

bool MasterLiveItem::validateDto()
{
    fields->clearErrors();
    const auto error = guests->validateBeforeSave(index);
    if (!error.field)
        return true;
    // `error.field` is a field's name in GuestForm, such as "masterBase.memberNo" or "idNo". Here, the latter is called
    // "masterGuest.idNo".
    QByteArray fieldName(error.field);
    if (!fieldName.startsWith("masterBase."))
        fieldName.prepend("masterGuest.");
    return rejectField(fields->control(fieldName), error.text);
}

void MasterLiveItem::focusNameField() { fields->control("masterGuest.name")->setFocus(Qt::TabFocusReason); }

QWidget *MasterLiveItem::memberCardField() const { return fields->control("masterBase.memberNo"); }

void MasterLiveItem::mousePressEvent(QMouseEvent *event)
{
    QFrame::mousePressEvent(event);
    Q_EMIT selected();
}
