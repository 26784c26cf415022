#include "screens/cards/card_screen.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/member/card_service.h"
#include "hotel/shared/event_types.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_field.h"
#include "ui/lists/list_search_bar.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

constexpr CodeListDefinition hotelSuggestionListDefinition{.acceptsMultipleCodes = true};

QString cardStateName(const CardInfoDto &card)
{
    constexpr auto cardStatesTextKey = "code_u_desc_res_2161_arr";
    const auto &sta = card.cardBase.sta;
    for (const auto &state : Language::itemsOfListText(cardStatesTextKey))
        if (value(state, "code") == sta)
            return value(state, "descript").toString();
    return sta;
}

QString codeWithDescription(const QString &code, const QVariant &record)
{
    return QStringList{code, localizedValue(record, "descript|descriptEn").toString()}.join(u' ').trimmed();
}

QString shownCardTypeText(const CardInfoDto &card)
{
    return codeWithDescription(card.cardType.code, QVariant::fromValue(card.cardType));
}

QString shownCardLevelText(const CardInfoDto &card)
{
    return codeWithDescription(card.cardLevel.code, QVariant::fromValue(card.cardLevel));
}

} // namespace

QString ShownCard::cardDescription() const
{
    return QStringList{card.cardBase.cardNo, card.cardBase.cardName, selectedAccount.name}.join("  ").trimmed();
}

FormField ShownCard::createCardDescriptionField() const
{
    return {noFieldName, "card_no", new QLabel(cardDescription())};
}

CardBalanceChangeRequest ShownCard::makeBalanceChangeRequest(const char *descriptionKey, const QString &amount,
                                                             const QDateTime &formOpenedAt,
                                                             const QVariantMap &formValues) const
{
    // If the reply to this request is lost, the time and the values show whether the user enters the same change again.
    return {.subject = card.cardBase.innerCardNo,
            .description = Language::text(descriptionKey, amount, card.cardBase.cardNo),
            .formOpenedAt = formOpenedAt,
            .formValues = formValues};
}

void sendBalanceChange(const CardBalanceChangeRequest &request, const CompletionHandler &done)
{
    request(done, done.failureCallback()); // calls request.send, but doesn't book the same change twice
}

Action<ShownCard> addCardPermissionChecks(CardOperation operation, const char *right, Action<ShownCard> action)
{
    action.permission = right;
    action.isEnabled = [ownCondition = action.isEnabled](const ShownCard &shownCard) {
        if (!shownCard.isLoaded())
            return false;
        return !ownCondition || ownCondition(shownCard);
    };
    action.refusalReason = [=, ownRefusalReason = action.refusalReason](const ShownCard &shownCard) {
        const auto refusalReasonOfHotelGroup = MemberCardRules::cardOperationError(shownCard.card.cardType, operation);
        // By default, an action's own reason is an empty text: it isn't refused.
        return refusalReasonOfHotelGroup.isEmpty() ? ownRefusalReason(shownCard) : refusalReasonOfHotelGroup;
    };
    return action;
}

CardScreen::CardScreen(const QList<HeaderField> &additionalHeaderFields,
                       const QList<Action<ShownCard>> &actionDefinitions)
    : actions(new ContextActionList<ShownCard>(this, actionDefinitions, [this] { return shownCard; }))
    , header(new QFrame)
    , headerFieldDefinitions(
          QList<HeaderField>{{"card_no", [](const CardInfoDto &card) { return card.cardBase.cardNo; }},
                             {"name", [](const CardInfoDto &card) { return card.cardBase.cardName; }},
                             {"card_type_gridColumn", shownCardTypeText},
                             {"card_level_gridColumn", shownCardLevelText},
                             {"status", cardStateName}} +
          additionalHeaderFields)
{
    setRefreshButtonEnabled(true);
    createHeaderLayout();
    connect(actions, &ActionList::actionFinished, this, &CardScreen::refresh);
    callNowAndOnLanguageChange(this, [this] { showCardHeaderAndRefreshActions(); });
}

void CardScreen::createHeaderLayout()
{
    setStyleClass(header, "card");
    auto *grid = new QGridLayout(header);
    grid->setHorizontalSpacing(Theme::size(Theme::Gap));
    constexpr int fieldsPerRow = 5, columnsPerField = 3; // the caption, the text, and a column that only takes space
    for (int i = 0; i < headerFieldDefinitions.size(); ++i) {
        auto *captionLabel = new ElidedLabel;
        setText(captionLabel, headerFieldDefinitions[i].captionKey);
        setStyleClass(captionLabel, "muted");
        auto *textLabel = new ElidedLabel;
        headerFieldLabels << textLabel;
        const int row = i / fieldsPerRow, column = i % fieldsPerRow * columnsPerField;
        grid->addWidget(captionLabel, row, column);
        grid->addWidget(textLabel, row, column + 1);
        grid->setColumnStretch(column + 2, 1);
    }
}

// Receives the card that the screen will show when it opens. Without one, it shows the previous card again.
void CardScreen::dealWithData(const QVariant &row)
{
    if (row.isValid())
        shownCard = {.cardListRow = row};
}

void CardScreen::opened()
{
    // Sent when the program has found out what became of a request without a reply. It may have changed this card.
    EventLocator::listen(EventTypes::CARD_REFRESH, contextWhileOpen(), [this] { refresh(); });
    refresh();
}

void CardScreen::closed()
{
    latestCardRequest.discardPending();
    entryListView->searchBar->reset();
    shownCard = {.cardListRow = shownCard.cardListRow}; // the card is loaded again when the screen opens
    // Without a card, these functions clear the header and the lists.
    showCardHeaderAndRefreshActions();
    reloadOrClearCardLists();
}

void CardScreen::refresh()
{
    // Guests know the card number. The server identifies the card by its inner number, which some lists don't contain.
    const auto innerCardNo = valueToText(value(shownCard.cardListRow, "inner_card_no")),
               cardNo = value(shownCard.cardListRow, "card_no").toString();
    const auto showCard =
        latestCardRequest([this](const std::optional<CardInfoDto> &card) { showCardIfComplete(card); });
    if (!innerCardNo.isEmpty())
        CardFacadeService::findCardInfoDtoByInnerCardNo(innerCardNo, {contextWhileOpen(), showCard});
    else if (!cardNo.isEmpty())
        CardFacadeService::findCardInfoDtoByCardNo(cardNo, {contextWhileOpen(), showCard});
    // Without any number, the screen stays empty.
}

// Without a type and a level, it is unknown which actions the card allows. The screen stays empty then.
void CardScreen::showCardIfComplete(const std::optional<CardInfoDto> &card)
{
    const bool isComplete = card && card->hasNumberTypeAndLevel();
    shownCard.card = isComplete ? *card : CardInfoDto();
    showCardHeaderAndRefreshActions();
    reloadOrClearCardLists();
}

void CardScreen::showCardHeaderAndRefreshActions()
{
    for (int i = 0; i < headerFieldDefinitions.size(); ++i)
        headerFieldLabels[i]->setText(shownCard.isLoaded() ? headerFieldDefinitions[i].text(shownCard.card)
                                                           : QString());
    actions->refresh();
}

void CardScreen::createEntryList(const EntryListDefinition &definition)
{
    const auto fetchEntries = [definition](const ListQuery &query, const ListCallback &answer) {
        const auto cardCondition = definition.createCardCondition();
        if (cardCondition.isEmpty())
            return answer(QVariantList());
        const auto searchCondition = query.condition.isEmpty() ? QString() : " and " + query.condition;
        FCommonFacadeService::listBySyslistMeta(definition.serverList, cardCondition + searchCondition, answer);
    };
    const auto defaultHotel = [] {
        const bool showsOnlyOwnHotel =
            SysOptionUtil::getStringSysOptionByCatalogAndItem("member", "account_point_hotel_filtrate") == "1";
        return showsOnlyOwnHotel ? QVariant(UserManager::getHotelId().toString()) : QVariant();
    };
    const auto isEntryOfDay = [](const QVariant &row, const QVariant &day) { // filters the entries that are loaded
        return DateUtils::dateCompare(value(row, "biz_date").toDateTime(), day.toDateTime()) == 0;
    };
    const SearchFieldDefinition hotelFilter{
        .caption = "hotel_gridColumn",
        .field = new SuggestDataInput(hotelSuggestionListDefinition, createServerListSource("hotelGroupHelp")),
        .conditionOrFieldName =
            QStringLiteral("FIND_IN_SET(%1, ?)").arg(definition.hotelField), // accepts several hotels
        .initialValue = defaultHotel,
        .searchesOnEdit = true};
    const SearchFieldDefinition dayFilter{.caption = "biz_date", .field = new DateField, .matches = isEntryOfDay};
    entryListView = new ListView({.source = fetchEntries,
                                  .columns = definition.columns,
                                  .search = {hotelFilter, dayFilter},
                                  .startsUnselected = true,
                                  .summaries = definition.summaries});
    connect(entryListView->grid, &Grid::rowSelectionChanged, this, [this] {
        shownCard.selectedEntry = entryListView->selected().value(0);
        actions->refresh();
    });
}
