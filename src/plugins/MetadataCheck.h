// Whether what a module says of a page can be used.
#pragma once

class MD_MetadataList;

// Reads through all items, which are the module's own objects, and so faults where one leads nowhere. False
// for a chain without an end.
bool HasWholeItems(MD_MetadataList& list);
