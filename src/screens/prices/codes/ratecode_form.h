#pragma once

#include "screens/prices/days/price_screen_view.h"

template <class T>
class RecordForm;
struct FormField;

// The definition of a rate code, which is a price list: its name, its validity, and the values that it sets in a stay.
// The form is read-only until the user starts to edit it.
class RatecodeForm : public PriceScreenView
{
    Q_OBJECT

public:
    explicit RatecodeForm(SelectedRatecodePrices &selection);

    // The form is empty until the rate code's data has arrived.
    void showSelectedRatecode();
    // Opens the form for a new rate code. Cancel then also closes the view, because it was opened only for this.
    void startNewRatecode();

private:
    static QList<FormField> createFields();
    void createDefinitionForm();
    CodeRatecode createDefaultRatecode() const;
    void revertToSavedRatecode();
    void handleActionFinished();
    void updateLocksAndNotes();
    void checkRatecodeExistsInGroup();

    SelectedRatecodePrices &selectedRateAndRoomType;
    const int rateCodeMaxDay;        // how many days from today a rate code may end at the latest
    bool closesOnCancel = false;     // Cancel also closes the view: see startNewRatecode()
    bool existsInHotelGroup = false; // the hotel group has a rate code of this name
    StaleReplyFilter latestGroupRatecodeRequest;

    RecordForm<CodeRatecode> *definitionForm;
    QLabel *isX; // a note, visible while the rate code waits for approval, that is, while its `isHalt` is "X"
    QLabel *managedByGroupOrHotelNote;
};
