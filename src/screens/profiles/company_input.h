#pragma once

#include "hotel/rate/rate_kind.h"
#include "ui/fields/amount_inputs.h"

class QCheckBox;
class QLabel;

// The company, travel agent or booking centre that a stay is sold to. Boxes above the list have other kinds of profiles
// searched, or those of the hotel group, until it closes; beside it stands what is known of the highlighted one.
class CompanyInput : public SuggestDataInputNumber
{
    Q_OBJECT

public:
    // Who isn't sold to is found after the end of the contract, too.
    explicit CompanyInput(std::function<const RateKind &()> kind, bool isSoldTo = true);
    ~CompanyInput() override;

    // The chosen one; of one that can't be looked up only the number, as typed.
    QVariant company() const;

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    static const CodeList &codeList();
    QWidget *createFilterBoxes();
    void updateFilterBoxes();
    void resetFilterBoxes();
    void search(const QString &typed, const SuggestCallback &answer);
    void showDetail();
    void placeDetail();

    std::function<const RateKind &()> kind;
    const bool isSoldTo;
    QList<QCheckBox *> kindBoxes; // by kind of profile
    QCheckBox *isGroupSearchBtn = nullptr;
    QPointer<QLabel> detail;
};
