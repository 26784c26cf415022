#include "screens/settings/sys_client.h"

#include "screens/settings/code_view.h"
#include "screens/settings/settings_tabs.h"

SysClient::SysClient()
    : TabScreen({{"catalogue_title", [] { return new CodeView; }},
                 {"settings_workstation", workstationTab},
                 {"settings_options", optionsTab},
                 {"settings_printers", billPrintersTab},
                 {"bills_set", billScenesTab},
                 {"settings_texts", screenTextsTab},
                 {"settings_translations", translationsTab}})
{}

void SysClient::refresh()
{
    if (auto *codes = tabs->page<CodeView>())
        codes->refresh();
    else
        TabScreen::refresh();
}
