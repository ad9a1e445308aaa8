// Times a piece of work by hand and shows the result in a message box. There is one watch for the whole
// process.
#pragma once

void StartTickStopwatch();
void ShowTickStopwatch();
