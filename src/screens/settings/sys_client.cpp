#include "screens/settings/sys_client.h"

#include "screens/settings/code_view.h"
#include "screens/settings/settings_tabs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/lists/tabs.h"

SysClient::SysClient()
    : tabs(new Tabs({{"catalogue_title", [] { return new CodeView; }},
                     {"settings_workstation", workstationTab},
                     {"settings_options", optionsTab},
                     {"settings_printers", billPrintersTab},
                     {"bills_set", billScenesTab},
                     {"settings_texts", screenTextsTab},
                     {"settings_translations", translationsTab}}))
{
    setRefreshEnable(true);
    Column{Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
}

void SysClient::refresh()
{
    if (auto *codes = tabs->page<CodeView>())
        codes->refresh();
    else if (auto *page = tabs->page<HistroyClient>())
        page->refresh();
}
