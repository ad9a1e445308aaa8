// Writes a node and what hangs below it as one line.
#pragma once

#include <string>
#include <string_view>

class CXMLNode;

void WriteNode(std::u16string& out, const CXMLNode& node);

// "&", "<" and ">" become entities; quotes stay.
void AppendEscaped(std::u16string& out, std::u16string_view text);
