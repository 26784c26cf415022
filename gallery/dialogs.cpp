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

struct RenameRoomPanel : DialogWithResult<QString>
{
    explicit RenameRoomPanel(QWidget *owner)
        : DialogWithResult("rmno_gridColumn_vy_now_arrive", owner)
        , roomNumberField(new QLineEdit)
    {
        arrowStyle = "top";
        Column{Form{"rmno_gridColumn_vy_now_arrive", roomNumberField, lineBreak, "remark", new QLineEdit},
               createOkCancelButtons([this] {
                   if (validateFields(
                           {{roomNumberField, !roomNumberField->text().isEmpty(), "rmno_gridColumn_vy_now_arrive"}}))
                       closeWithResult(roomNumberField->text());
               })}
            .attachTo(content());
    }
    void opened() override { roomNumberField->clear(); }
    QLineEdit *roomNumberField;
};

struct GuestStep : Step
{
    GuestStep()
        : Step("guest", "name")
        , name(new QLineEdit)
    {
        FullWidthForm{
            "name",        name,      lineBreak, "arr_date",          new QLineEdit, "rmno_gridColumn_vy_now_arrive",
            new QLineEdit, lineBreak, "remark",  new TextAreaCanEnter}
            .attachTo(this);
    }
    bool validate() override { return validateFields({{name, !name->text().isEmpty(), "name"}}); }
    QLineEdit *name;
};

struct StayStep : Step
{
    StayStep()
        : Step("stay", "check_in")
    {
        FullWidthForm{"rmno_gridColumn_vy_now_arrive", new QLineEdit, lineBreak, "day", new QSpinBox}.attachTo(this);
    }
};

struct WakeUpTile : Tile
{
    WakeUpTile()
        : Tile("wakeup", icon("clock"), 'W')
    {
        Form{"datetime", new QLineEdit, lineBreak, "remark", new QLineEdit}.attachTo(content());
    }
};

QPushButton *button(const char *textKey, const std::function<void(QWidget *)> &press)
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
    for (const char *name : {"guest", "stay"}) {
        auto *panel = new StepPanel(name, name == QLatin1String("guest") ? "name" : "check_in");
        auto *guest = new TextLabel("name");
        guest->setText("Grace Lin");
        Column{guest, stretch}.attachTo(panel->content());
        steps->addSummaryPanel(panel);
        panels->addWidget(panel);
    }
    steps->setSelected("guest");
    steps->setMinimumHeight(Theme::size(280));

    auto *tiles = new QWidget;
    auto *layout = new TileLayout({new WakeUpTile, new Tile("message", icon("message"), 'M'), new Tile("remark")});
    static_cast<Tile *>(layout->itemAt(1)->widget())->isDoubleWidth = true;
    layout->columns = 6;
    tiles->setLayout(layout);

    Column{
        Row{button("message", [](QWidget *) { TheAlert::show(Language::text("check_in_success")); }),
            button("delete_gridColumn_vy_opera_item",
                   [](QWidget *from) {
                       TheAlert::confirm(Language::text("delete_alert"), {from, [from] { from->setEnabled(false); }});
                   }),
            button("rmno_gridColumn_vy_now_arrive",
                   [](QWidget *from) {
                       (new RenameRoomPanel(from))->open(from, {from, [from](const QString &room) {
                                                                    static_cast<QPushButton *>(from)->setText(room);
                                                                }});
                   }),
            stretch},
        {createTitledFrame("Steps", Row{{steps, 1}, panels}), 1},
        createTitledFrame("Tiles", Column{tiles}),
    }
        .attachTo(page);
    return page;
}
