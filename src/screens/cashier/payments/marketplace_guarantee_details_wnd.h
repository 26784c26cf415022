#pragma once

struct FMasterDto;

// Shows the online marketplace's credit guarantee for a stay. The user can extend or cancel it.
void openMarketplaceGuaranteeDetails(const FMasterDto &stay);
