#pragma once

#include <gmock/gmock.h>

#include "support/scriptedprogram.h"

/// The fixture of tests that drive a project by statements.
class ScriptedProject : public testing::Test, public ScriptedProgram {};
