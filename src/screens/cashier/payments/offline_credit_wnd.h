#pragma once

struct FMasterDto;

// What the marketplace guarantees for a stay on credit, and how that is extended, settled or given up.
void openOfflineCredit(const FMasterDto &stay);
