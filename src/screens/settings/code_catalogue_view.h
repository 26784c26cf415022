#pragma once

#include "ui/panels/oc_container.h"

class Grid;
class QStackedWidget;

// Lists the hotel's code catalogues, such as floors, room types and payment codes. A page beside the list shows the
// codes of the selected catalogue.
class CodeCatalogueView : public OCContainer
{
    Q_OBJECT

public:
    CodeCatalogueView();
    void opened() override;
    void refresh();

private:
    void openSelectedCatalogue();
    void openCatalogue(int catalogueIndex);

    Grid *catalogueSelectionGrid;
    QStackedWidget *pageStack;
    int shownCatalogueIndex = 0;                   // index in codeCatalogues()
    std::array<class CodePage *, 8> pagesByKind{}; // one for each CodeCatalogue::Kind, created when needed
};
