// One function for each kind of resource that has a form of its own. Each reads its statement behind the name
// of the kind and answers the resource's bytes.
#pragma once

#include <cstdint>
#include <vector>

class Script;

std::vector<uint8_t> ReadDialog(Script& script, bool extended);
std::vector<uint8_t> ReadMenu(Script& script);
std::vector<uint8_t> ReadToolBar(Script& script);
std::vector<uint8_t> ReadVersion(Script& script);
