#pragma once

class TextBlock;
class WGuideNode;

/// The hook of waveguide nodes for the old record "rwg_wguide", which holds a rectangular guide as a plain list of
/// slices. False for any other block, and when this one is damaged, which is reported.
bool ReadLegacyRWGuide(WGuideNode& node, TextBlock& block);
