#pragma once

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "hotel/member/card_changes.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/list_view.h"

class ElidedLabel;

// The card that a screen displays, and what the user has selected there. The screen's actions receive this record. A
// card has points and one or more accounts, each for money or for prepaid uses. Entries are the changes of an account
// or of the points.
struct ShownCard
{
    CardInfoDto card;
    CardAccountMaster selectedAccount; // if none is selected, an empty record; the screen for points has no accounts
    QVariant selectedEntry;            // the selected row of the entry list, or an invalid value
    QVariant cardListRow; // the row from which the screen was opened; its card number is used to fetch `card`

    bool isLoaded() const { return card.hasNumberTypeAndLevel(); } // without them, the screen stays empty
    QString cardDescription() const;
    QStringList names() const { return {cardDescription()}; } // for the questions of actions
    FormField createCardDescriptionField() const;
    // Prepares the request for a change that the user entered in a form. The caller adds `send` and
    // `resultingEntryQuery`. `descriptionKey` is the key of a text with placeholders for the amount and the card
    // number.
    CardBalanceChangeRequest makeBalanceChangeRequest(const char *descriptionKey, const QString &amount,
                                                      const QDateTime &formOpenedAt,
                                                      const QVariantMap &formValues = {}) const;
};

// What the user has entered in a form that changes the balance of a card.
struct CardFormInput
{
    QDateTime formOpenedAt; // identifies the form, so that a repeated request isn't booked twice
    double amount;          // money, points or prepaid uses; negative if a correction reduces the balance
    QVariantMap values;     // the values of all fields
};
// Sends the request and passes its result to `done`, also if it fails.
void sendBalanceChange(const CardBalanceChangeRequest &request, const CompletionHandler &done);

// For arguments of remote methods that have no name, because they are always empty.
inline constexpr auto unusedText = "";
inline const QVariant unusedValue;
// For labels and other widgets in a form that aren't part of its values.
inline constexpr auto noFieldName = "";

// Returns the action with two more restrictions: the user needs the right `right`, and the hotel group must allow the
// operation for this type of card.
Action<ShownCard> addCardPermissionChecks(CardOperation operation, const char *right, Action<ShownCard> action);

// Base class for the screens of a member card, with its balance and actions. When another card is opened, the previous
// card's data disappears immediately, before the new data has loaded.
class CardScreen : public HistroyClient // the base class of all screens
{
    Q_OBJECT

public:
    // Sets the card that the screen shows when it opens. `row` is the card's row in a list.
    void dealWithData(const QVariant &row) override;
    void opened() override;
    void closed() override;
    void refresh() override;

protected:
    struct HeaderField
    {
        const char *captionKey;
        QString (*text)(const CardInfoDto &card);
    };
    CardScreen(const QList<HeaderField> &additionalHeaderFields, const QList<Action<ShownCard>> &actionDefinitions);
    // Called after the card was loaded or cleared.
    virtual void reloadOrClearCardLists() = 0;

    struct EntryListDefinition
    {
        const char *serverList;
        const char *hotelField; // the field of the hotel in the server's SQL
        // Returns an SQL condition that finds the entries of the current card, or an empty text if no card is open.
        std::function<QString()> createCardCondition;
        QList<GridColumn> columns;
        QList<ListSummaryDefinition> summaries{};
    };
    // Creates `entryListView`, which the user can filter by hotel and day. Every screen calls this in its constructor.
    void createEntryList(const EntryListDefinition &definition);

    ShownCard shownCard;
    ListView *entryListView = nullptr;
    ActionList *const actions;
    QWidget *const header;

private:
    void createHeaderLayout();
    void showCardIfComplete(const std::optional<CardInfoDto> &card);
    void showCardHeaderAndRefreshActions();

    const QList<HeaderField> headerFieldDefinitions;
    QList<ElidedLabel *> headerFieldLabels;
    StaleReplyFilter latestCardRequest; // ignores replies about a card that was open before
};
