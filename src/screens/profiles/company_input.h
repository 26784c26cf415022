#pragma once

#include "hotel/rate/rate_kind.h"
#include "ui/fields/amount_inputs.h"

class QCheckBox;
class QLabel;

// Input field for the company, travel agent or booking centre to which a stay is sold. With check boxes in the
// drop-down list, the user can also search other kinds of profiles or the whole hotel group. The check boxes are reset
// when the list closes. Details of the highlighted profile are displayed beside the list. The field's value is the id
// of the profile.
class CompanyInput : public SuggestDataInputNumber
{
    Q_OBJECT

public:
    // `rateKind` returns the current rate kind of the stay, which determines the type of profile to search. If
    // `isForNewBookings` is false, the field also finds companies whose contract has ended.
    explicit CompanyInput(std::function<const RateKind &()> rateKind, bool isForNewBookings = true);
    ~CompanyInput() override;

    // Returns the selected company. If it couldn't be fetched, the result contains only the id that the user entered.
    QVariant selectedCompany() const;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    static const CodeListDefinition &listDefinition();
    // Creates the bar above the list, with check boxes for further types of profiles and for the whole group.
    QWidget *createFilterCheckBoxes();
    void showDetailsWhenRowIsHighlighted();
    void showFilterCheckBoxesForRateKind();
    void resetDropDown();
    void searchCompanies(const QString &typed, const SuggestedRecordsCallback &answer);
    void showHighlightedCompany();
    void createDetailsLabel();
    void moveDetailsBesideList();

    std::function<const RateKind &()> rateKindOfStay;
    const bool isForNewBookings;
    struct ProfileTypeCheckBox
    {
        QLatin1String profileType; // such as CompanyType::TravelAgent
        QCheckBox *box;
    };
    QList<ProfileTypeCheckBox> profileTypeCheckBoxes;
    QCheckBox *isGroupSearchBtn = nullptr; // searches the whole hotel group; null until the list opens the first time
    QPointer<QLabel> companyDetailsLabel;
};
