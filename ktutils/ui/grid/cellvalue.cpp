/*
 * Builds a string cell value from UTF-8 text.
 */
#include "ui/grid/cellvalue.h"

#include "common/text/ktstring.h"
#include "ui/toolkit/wxtext.h"

wxPropCellValue::wxPropCellValue(const char* utf8) : wxPropCellValue(ToWx(TextView(utf8))) {}
