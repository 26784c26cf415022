/*
 * Pairs the caption key of each settings tab with a function that creates its page, and sends a
 * refresh either to the code catalogue or to the base class.
 */
#include "screens/settings/sys_client.h"

#include "screens/settings/code_catalogue_view.h"
#include "screens/settings/settings_tabs.h"

// The catalogue needs a lambda, because a constructor can't be passed as a function.
SysClient::SysClient()
    : TabbedScreen({{"catalogue_title", [] { return new CodeCatalogueView; }},
                    {"settings_workstation", createWorkstationTab},
                    {"settings_options", createOptionsTab},
                    {"settings_printers", createBillPrintersTab},
                    {"bills_set", createBillsPerScreenTab},
                    {"settings_texts", createScreenTextsTab},
                    {"settings_translations", createNameTranslationsTab}})
{}

void SysClient::refresh()
{
    if (auto *codes = tabs->page<CodeCatalogueView>()) // the only tab that TabbedScreen can't refresh
        codes->refresh();
    else
        TabbedScreen::refresh();
}
