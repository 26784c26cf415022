/*
 * Builds the gallery page for a paged list, for various input fields and choices, and for the
 * buttons of a workstation. The list needs no server: a local function makes up the rows of
 * whichever page the bar requests and hands them back through a callback. The other controls are
 * given example values and are then arranged in three frames on the returned page.
 */
#include "pages.h"
#include "ui/fields/add_sub.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/fields/sex_button_bar.h"
#include "ui/fields/workstation_buttons.h"
#include "ui/grids/grid.h"
#include "ui/grids/page_bar.h"
#include "ui/theme/icon.h"
#include "ui/theme/label.h"

QWidget *createControlsPage()
{
    // The captions are keys of translated texts, which belong to real screens.
    auto *list = new Grid({{"id", "rmno_gridColumn_vy_now_inlive", 80}, {"name", "guest_name"}});
    constexpr int rowsPerPage = 5;
    auto *pages = new PageBar(list, rowsPerPage);
    pages->fetchRows = [](int page, int size, auto show) {
        Container answer;
        answer.totalRows = 48;
        // Pages count from 1. Page 5 with 5 rows covers i = 20 to 24, which are the ids 1221 to
        // 1225 and "Guest 21" to "Guest 25". The minimum cuts off the last page: page 10 ends at
        // 48 instead of 50 and has three rows.
        for (int i = (page - 1) * size; i < std::min(page * size, answer.totalRows); ++i)
            answer.results.append(QVariantMap{{"id", 1201 + i}, {"name", QString("Guest %1").arg(i + 1)}});
        show(answer);
    };
    constexpr int headerHeight = 32, rowHeight = 28, frameHeight = 4;
    // Leaves room for the header and exactly one page of rows: 32 + 5 * 28 = 172, which is scaled
    // by the theme. The frame's 4 pixels are added unscaled.
    list->setFixedHeight(Theme::size(headerHeight + rowsPerPage * rowHeight) + frameHeight);
    // fetchRows has to be set before this, as it supplies the rows.
    pages->fetchFirstPage();
    // With 48 rows there are ten pages, so page 5 has others on both sides.
    pages->goToPage(5);

    auto *partlyChecked = new CheckBox("name");
    partlyChecked->setValue(CheckBox::INDETERMINATE);
    auto *checked = new CheckBoxX("check_in");
    checked->setValue("T");
    auto *numbers = new AddSub;
    for (int i = 0; i < 3; ++i)
        numbers->add();
    auto *sex = new SexButtonBar;
    sex->setCodeRows({QVariantMap{{"descript", "男"}, {"descriptEn", "Male"}},
                      QVariantMap{{"descript", "女"}, {"descriptEn", "Female"}}});
    auto *room = new TextLabel("rmno_gridColumn_vy_now_inlive");
    room->setText("1208");
    auto *action = new ExtendButton("check_in", icon("walkIn"));
    action->showMoreButton("remark");

    auto *page = new QWidget;
    Column{createTitledFrame("Pages from the server", Column{{list, 1}, pages}),
           createTitledFrame(
               "Fields and choices",
               Column{Row{new TextInputEx(icon("search"), "guest_name"), new CusNumericStepper(1, 99), room, stretch},
                      Row{partlyChecked, checked, sex, numbers, stretch}, Row{action, stretch}}),
           createTitledFrame("Workstation", Row{new ResetCacheButton, new SwitchLanguageButton, stretch}), stretch}
        .attachTo(page);
    return page;
}
