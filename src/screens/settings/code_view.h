#pragma once

#include "ui/panels/oc_container.h"

class Grid;
class QStackedWidget;

// The hotel's own lists, such as floors, room types and payment codes: the catalogues at the left, and the codes of the
// chosen one with the form of their kind.
class CodeView : public OCContainer
{
    Q_OBJECT

public:
    CodeView();
    void opened() override;
    void refresh();

private:
    void handleSelection();
    void open(int catalogue);

    Grid *catalogues;
    QStackedWidget *pages;
    int shownCatalogue = 0;                        // of the catalogues
    std::array<class CodePage *, 8> pagesByKind{}; // as they are needed
};
