#pragma once

/// In all windows, present and future: scroll bars have room of their own, where they stay visible and cover nothing.
void ktGiveScrollBarsRoom();
