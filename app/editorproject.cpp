#include "app/editorproject.h"

KT_IMPLEMENT_CLASS(vqEditorProject, ktEditorProject)
