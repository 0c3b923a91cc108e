#pragma once

// Lets the library load until the script manager has arrived; it goes when it has.
asm(".weak _ZTI15ktScriptManager");
