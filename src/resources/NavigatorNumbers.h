// The numbers of the navigator's menu.
#pragma once

enum NavigatorMenu { IDM_NAVIGATOR = 3226, IDM_SHOW_BY_ITSELF = 3227, IDM_SHOW_BY_HAND = 3228 };
