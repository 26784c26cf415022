/*
 * Builds a page with alerts, a panel that returns a result, a form of two steps and a group of
 * tiles. Three buttons start the alerts and the panel, and each passes itself to its action, so
 * that the outcome can change the button. The steps and their summary panels are created
 * separately and share the names "guest" and "stay".
 */
#include "pages.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/step_form.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"
#include "ui/tiles/tile.h"

#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>

namespace {

constexpr auto roomNumberTextKey = "rmno_gridColumn_vy_now_arrive";

// Asks for a room number and returns it as a text. OK closes the panel only if validateFields()
// accepts the number; the remark isn't part of the result.
struct RenameRoomPanel : DialogWithResult<QString>
{
    explicit RenameRoomPanel(QWidget *owner)
        : DialogWithResult(roomNumberTextKey, owner)
        , roomNumberField(new QLineEdit)
    {
        arrowStyle = "top";
        Column{Form{roomNumberTextKey, roomNumberField, lineBreak, "remark", new QLineEdit},
               createOkCancelButtons([this] {
                   // Each entry gives the field, whether its value is valid, and the key of the
                   // text that names it.
                   if (validateFields({{roomNumberField, !roomNumberField->text().isEmpty(), roomNumberTextKey}}))
                       closeWithResult(roomNumberField->text());
               })}
            .attachTo(content());
    }
    // Removes an earlier number, so that a panel that is opened again starts empty.
    void opened() override { roomNumberField->clear(); }
    // A member, because the OK button and opened() need the field after the constructor has ended.
    QLineEdit *roomNumberField;
};

// Only the name is kept in a member, because validate() reads no other field.
struct GuestStep : Step
{
    GuestStep()
        : Step("guest", "name") // the step's name, and the language key of its title
        , name(new QLineEdit)
    {
        FullWidthForm{"name",        name,      lineBreak, "arr_date",          new QLineEdit, roomNumberTextKey,
                      new QLineEdit, lineBreak, "remark",  new TextAreaCanEnter}
            .attachTo(this);
    }
    bool validate() override { return validateFields({{name, !name->text().isEmpty(), "name"}}); }
    QLineEdit *name;
};

// Doesn't override validate(), so the base class decides whether the user can leave this step.
struct StayStep : Step
{
    StayStep()
        : Step("stay", "check_in")
    {
        FullWidthForm{roomNumberTextKey, new QLineEdit, lineBreak, "day", new QSpinBox}.attachTo(this);
    }
};

struct WakeUpTile : Tile
{
    WakeUpTile()
        : Tile("wakeup", icon("clock"), 'W') // Alt+W presses the tile
    {
        Form{"datetime", new QLineEdit, lineBreak, "remark", new QLineEdit}.attachTo(content());
    }
};

// The lambda holds its own copy of `press`, so the caller may pass a temporary. The button is also
// the context of the connection, which therefore ends with it.
QPushButton *createButton(const char *textKey, const std::function<void(QPushButton *)> &press)
{
    auto *button = new QPushButton;
    setText(button, textKey);
    QObject::connect(button, &QPushButton::clicked, button, [button, press] { press(button); });
    return button;
}

} // namespace

QWidget *createDialogsPage()
{
    auto *page = new QWidget;
    auto *steps = new StepContainer;
    steps->setSteps({new GuestStep, new StayStep});
    auto *panels = new QVBoxLayout;
    // These names must match the names that GuestStep and StayStep pass to their base class.
    for (const auto &[stepName, titleKey] : {std::pair("guest", "name"), std::pair("stay", "check_in")}) {
        auto *panel = new StepPanel(stepName, titleKey);
        auto *guest = new TextLabel("name");
        guest->setText("Grace Lin");
        Column{guest, stretch}.attachTo(panel->content());
        // The container gets to know the panel here, but the next line decides where it appears:
        // in a column beside the steps.
        steps->addSummaryPanel(panel);
        panels->addWidget(panel);
    }
    // Comes after the steps and panels have been added, so that the name "guest" already has a
    // step.
    steps->setSelected("guest");
    steps->setMinimumHeight(Theme::size(280));

    auto *tiles = new QWidget;
    auto *messageTile = new Tile("message", icon("message"), 'M');
    // The message tile has its own variable because it is changed after the layout has received
    // it.
    auto *layout = new TileLayout({new WakeUpTile, messageTile, new Tile("remark")});
    messageTile->isDoubleWidth = true;
    layout->columns = 6;
    tiles->setLayout(layout);

    const auto showMessage = [](QPushButton *) { TheAlert::show(Language::text("check_in_success")); };
    const auto disableAfterConfirmation = [](QPushButton *button) {
        // After a confirmation, the button is disabled, so this alert can't be opened from it a
        // second time.
        TheAlert::confirm(Language::text("delete_alert"), {button, [button] { button->setEnabled(false); }});
    };
    const auto renameRoom = [](QPushButton *button) {
        // Each press creates a new panel. Its result, for example "1208", replaces the caption of
        // the button.
        auto *panel = new RenameRoomPanel(button);
        panel->open(button, {button, [button](const QString &room) { button->setText(room); }});
    };
    // The factor 1 gives the spare height to the steps, and within their frame, the spare width.
    Column{
        Row{createButton("message", showMessage),
            createButton("delete_gridColumn_vy_opera_item", disableAfterConfirmation),
            createButton(roomNumberTextKey, renameRoom), stretch},
        {createTitledFrame("Steps", Row{{steps, 1}, panels}), 1},
        createTitledFrame("Tiles", Column{tiles}),
    }
        .attachTo(page);
    return page;
}
