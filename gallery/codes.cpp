/*
 * Builds the gallery page for fields that suggest codes, and for a tile that edits a list, with
 * example data in place of a server. Most of the fields get a function that returns a fixed list,
 * while the guest field gets one that answers later through a callback. The tile keeps its rows in
 * memory: saving or deleting changes them and then passes them to the grid again. The fields are
 * put into one form with their normal, disabled, read-only and invalid looks, and the form and the
 * tile are stacked on the returned page.
 */
#include "pages.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/inputs.h"
#include "ui/grids/grid.h"
#include "ui/theme/icon.h"
#include "ui/tiles/tile_with_list.h"

#include <QApplication>
#include <QTimer>

namespace {

// Examples of the codes, rooms and rates from which the user selects.

QVariantMap createCode(const char *code, const char *descript, const char *english)
{
    return {{"code", code}, {"descript", descript}, {"descriptEn", english}};
}

// Created before main() runs, as are the other constant lists here. They may therefore hold plain
// values only, since widgets need an existing application object.
const QVariantList marketCodes{createCode("FIT", "散客", "Walk-in guests"),
                               createCode("COR", "协议公司", "Contract companies"),
                               createCode("GRP", "旅行团", "Travel groups"), createCode("MEM", "会员", "Members"),
                               createCode("WEB", "网上预订", "Web bookings")};

QVariantList createRooms()
{
    QVariantList rooms;
    for (const char *number : {"0301", "0302", "0305", "0811", "0812", "1208", "1209", "1622"}) {
        const auto roomNumber = QString(number);
        // Room numbers that end in 2 are shown as dirty, which gives both flags in one list: 0302,
        // 0812 and 1622 get "VD", the other five "VC".
        const bool isClean = !roomNumber.endsWith('2');
        constexpr auto vacantAndClean = "VC", vacantAndDirty = "VD";
        rooms.append(QVariantMap{{"code", roomNumber},
                                 {"descript", "豪华大床房"},
                                 {"descriptEn", "Deluxe king"},
                                 {"rmtype", "DLK"},
                                 {"floor", roomNumber.first(2)},
                                 {"flag", isClean ? vacantAndClean : vacantAndDirty}});
    }
    return rooms;
}

QVariantList createWorkstations()
{
    QVariantList stations;
    constexpr auto inUse = "R", paused = "S", noLongerUsed = "H";
    for (const auto &[code, status] : {std::pair("DESK1", inUse), std::pair("DESK2", inUse), std::pair("NIGHT", paused),
                                       std::pair("OFFICE", noLongerUsed)})
        stations.append(QVariantMap{{"code", code}, {"descript", "前台"}, {"descriptEn", "Lobby"}, {"status", status}});
    return stations;
}

// Written out as maps, because createCode() fills only the code and the two descriptions, and
// these rows also carry a price, a number of hours and a market.
const QVariantList hourlyRateCodes{QVariantMap{{"code", "H4"},
                                               {"descript", "四小时"},
                                               {"descriptEn", "Four hours"},
                                               {"baseRate", 88},
                                               {"baseHour", 4},
                                               {"market", "FIT"}},
                                   QVariantMap{{"code", "H6"},
                                               {"descript", "六小时"},
                                               {"descriptEn", "Six hours"},
                                               {"baseRate", 128},
                                               {"baseHour", 6},
                                               {"market", "FIT"}}};

// The two accounts of a member's card: one for money ("BASE"), and one for prepaid uses ("TIMES").
const QVariantList accounts{QVariantMap{{"accnt", 20417},
                                        {"name", "林晓雯"},
                                        {"tag", "BASE"},
                                        {"pay", 1200},
                                        {"charge", 430.5},
                                        {"credit", 0},
                                        {"freeze", 200}},
                            QVariantMap{{"accnt", 20418},
                                        {"name", "林晓雯"},
                                        {"tag", "TIMES"},
                                        {"pay", 0},
                                        {"charge", 0},
                                        {"times_pay", 10},
                                        {"times_charge", 3}}};

QVariantList createPaymentMethods()
{
    auto cards = createCode("CC", "银行卡", "Bank cards"), cash = createCode("CA", "现金", "Cash");
    // Nests two cards below "CC", which turns the flat list into a tree of two levels. The form
    // below passes this list to two kinds of field.
    cards["children"] =
        QVariantList{createCode("9100", "国内卡", "Domestic card"), createCode("9110", "国外卡", "Foreign card")};
    return {cash, cards, createCode("AR", "转应收", "Accounts receivable")};
}

// Replies with a delay, as a server does.
void findGuests(const QString &text, const SuggestedRecordsCallback &answer)
{
    // Copies the text and the callback, because the references are no longer valid when the timer
    // fires 400 ms later. With qApp as its context, the call is dropped if the application object
    // is gone by then.
    QTimer::singleShot(400, qApp, [text, answer] {
        QVariantList matchingGuests;
        // A guest matches if the name contains the text in upper or lower case, or if the id is
        // equal to it. So "lin" and "10241" both find Grace Lin, "102" finds nobody, and an empty
        // text finds all four.
        for (const auto &guest : {QVariantMap{{"id", 10241}, {"name", "Grace Lin"}},
                                  {{"id", 10242}, {"name", "林晓雯"}},
                                  {{"id", 10307}, {"name", "김지우"}},
                                  {{"id", 10388}, {"name", "Oliver Brandt"}}})
            if (guest["name"].toString().contains(text, Qt::CaseInsensitive) || guest["id"].toString() == text)
                matchingGuests.append(guest);
        // Also called with an empty list, so the field gets an answer when nobody matches.
        answer(matchingGuests);
    });
}

// Shows a list, and a form for its selected row. TileWithList calls the overridden functions.
struct FrozenAmountsTile : TileWithList
{
    FrozenAmountsTile()
        : TileWithList("freeze", new Grid({{"amount", "amount", 90}, {"remark", "remark", 180}}), icon("lock"))
    {
        FullWidthForm{"amount", amount, lineBreak, "remark", remark}.attachTo(content());
    }
    // Gives the grid its first rows. The constructor doesn't do this, so the grid isn't filled
    // before the tile is opened.
    void opened() override { refresh(); }
    // The grid is given the rows anew here, so each change of exampleRows has to be followed by
    // this call.
    void refresh() override { setDgDataProvider(exampleRows); }
    void bindingVO() override { fill(datagrid->selectedItem().toMap()); } // the user has selected a row
    void reset() override { fill({}); }
    void doOk() override // saves the form
    {
        // A new id for each save keeps rows with the same amount and remark apart. That matters
        // because removeAll() compares whole rows, including the id, and removes each equal one.
        const auto uniqueId = QDateTime::currentMSecsSinceEpoch();
        const QVariantMap row{{"id", uniqueId}, {"amount", amount->text()}, {"remark", remark->text()}};
        // An edit is a removal and an addition, so the changed row gets a new id and moves to the
        // end of the list. The selected row has to be read before refresh() replaces the rows of
        // the grid.
        if (Mode() == MODIFY_MODE)
            exampleRows.removeAll(datagrid->selectedItem());
        exampleRows.append(row);
        refresh();
    }
    void delButton_clickHandler() override
    {
        exampleRows.removeAll(datagrid->selectedItem());
        refresh();
    }

private:
    void fill(const QVariantMap &row)
    {
        // A key that is missing from the constant map gives an empty value and thus an empty text.
        // That's why reset() can clear both fields by passing an empty map.
        amount->setText(row["amount"].toString());
        remark->setText(row["remark"].toString());
    }
    QVariantList exampleRows{QVariantMap{{"id", 1}, {"amount", "200.00"}, {"remark", "Deposit for a bicycle"}},
                             QVariantMap{{"id", 2}, {"amount", "50.00"}, {"remark", "小酒吧"}}};
    // Initialized before the body of the constructor runs, which already places both fields in the
    // form.
    QLineEdit *amount = new QLineEdit, *remark = new QLineEdit;
};

} // namespace

QWidget *createCodeFieldsPage()
{
    // Returns the field it was given, so a field can be created and filled within the list of the
    // form.
    const auto withText = [](SuggestDataInput *field, const char *text) {
        field->setText(text);
        return field;
    };
    // The inner function keeps its own copy of the rows. It has to, because callers such as
    // functionReturning(createRooms()) pass a temporary list that is gone after the statement.
    const auto functionReturning = [](const QVariantList &rows) { return [rows] { return rows; }; };
    auto *disabledField = withText(new SuggestDataInput(SuggestCodeBase, functionReturning(marketCodes)), "FIT");
    disabledField->setEnabled(false);
    auto *readOnlyField = withText(new SuggestDataInput(SuggestCodeBase, functionReturning(marketCodes)), "MEM");
    readOnlyField->setEditable(false);

    // "OLD" isn't one of the market codes. The error style is still set explicitly, so the look
    // doesn't depend on a check by the field.
    auto *invalidField = withText(new SuggestDataInput(SuggestCodeBase, functionReturning(marketCodes)), "OLD");
    setErrorStyle(invalidField, true);

    // The captions are keys of translated texts, which belong to real screens.
    auto *page = new QWidget;
    // The preset texts refer to the example rows: "COR" is a market code, "DESK1,NIGHT" names two
    // workstations separated by a comma, and "20417" is the accnt of the first account. If those
    // rows change, these texts have to change too.
    FullWidthForm form{
        "market",
        withText(new SuggestDataInput(SuggestCodeBase, functionReturning(marketCodes)), "COR"),
        "room_no",
        new SuggestDataInput(SuggestRmno, functionReturning(createRooms())),
        lineBreak,
        "guest_name",
        new SuggestDataInput(SuggestGuestProfie, findGuests),
        "pay_gridColumn_vy_acc_list",
        new SuggestDataInput(SuggestAdvancedPayMent, functionReturning(createPaymentMethods())),
        lineBreak,
        "station",
        withText(new SuggestDataInput(SuggestMultWorkStations, functionReturning(createWorkstations())), "DESK1,NIGHT"),
        "clazz",
        new SuggestDataInput(SuggestSingleTree, functionReturning(createPaymentMethods())),
        lineBreak,
        "mem_rate_code",
        new SuggestDataInput(SuggestHourRateCode, functionReturning(hourlyRateCodes)),
        "accounts",
        withText(new SuggestDataInput(SuggestCodeDescriptSta, functionReturning(accounts)), "20417"),
        lineBreak,
        "guest_name",
        new NameTextInput,
        "market",
        invalidField,
        lineBreak,
        "market",
        disabledField,
        "market",
        readOnlyField};
    Column{createTitledFrame("Codes", form),
           createTitledFrame("A list in a tile", new TileLayout({new FrozenAmountsTile})), stretch}
        .attachTo(page);
    return page;
}
