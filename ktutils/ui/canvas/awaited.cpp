// Lets the library load until the canvas window's code is in; delete it then.
extern "C" {
[[gnu::weak]] void* _ZTI8uiCanvas[3];
}
