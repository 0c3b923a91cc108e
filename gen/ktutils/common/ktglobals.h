#pragma once

// The global objects that belong to no class of the foundations.

class KTString;
class TextBlock;

/// The type name of a project node whose class has none registered.
extern const KTString emptyTypeName;

/// The node clipboard: a copied project node travels as its text block.
extern TextBlock localClipboardBlock;
