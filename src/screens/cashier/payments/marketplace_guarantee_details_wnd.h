#pragma once

struct FMasterDto;

// Shows the guarantee of an online marketplace to pay for a stay. The user can extend or cancel it.
void openMarketplaceGuaranteeDetails(const FMasterDto &stay);
