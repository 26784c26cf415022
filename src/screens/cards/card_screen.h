#pragma once

#include "app/records/action_views.h"
#include "app/window/module_area.h"
#include "hotel/member/card_changes.h"
#include "ui/forms/form_dialog.h"
#include "ui/lists/list_view.h"

class ElidedLabel;

// What is done on a card's screen is done with this.
struct CardView
{
    CardInfoDto card;
    CardAccountMaster account; // with money or uses; none for points
    QVariant entry;            // that is selected
    QVariant row;              // of the list that the card was chosen from

    bool isLoaded() const { return card.isComplete(); }
    // For a form that books on it.
    QString displayName() const;
    QStringList names() const { return {displayName()}; }
    // The form's first line.
    FormField cardField() const;
    // What the form sends; the text says so of the amount and the card.
    CardChange makeChange(const char *text, const QString &amount, const QDateTime &begun,
                          const QVariantMap &typed = {}) const;
};

// An action that the hotel's user needs a right for, and the card's group may keep for itself.
Action<CardView> withCardPermissions(CardOperation operation, const char *right, Action<CardView> action);

// One member's card, what it holds, and what can be done with it. Another card drops the former one at once.
class CardScreen : public HistroyClient
{
    Q_OBJECT

public:
    void dealWithData(const QVariant &row) override;
    void opened() override;
    void closed() override;
    void refresh() override;

protected:
    struct Fact
    {
        const char *caption;
        QString (*text)(const CardInfoDto &card);
    };
    CardScreen(const QList<Fact> &own, const QList<Action<CardView>> &table);
    // The card is here, or nothing is.
    virtual void cardChanged() = 0;
    void showCardHeader();
    // With a filter by hotel and by day, for one card. `whose` is their condition, or nothing while there is no card.
    void createEntryList(const char *hotelField, const char *list, const std::function<QString()> &whose,
                         const QList<GridColumn> &columns, const QList<ListSummary> &figures = {});

    CardView cardView;
    ListView *entries = nullptr;
    ActionList *const actions;
    QWidget *const header;

private:
    const QList<Fact> facts;
    QList<ElidedLabel *> factLabels;
    StaleReplyFilter latest;
};
