#pragma once

// Lines for the toolkit's log, to look at geometry while debugging.

#include <wx/gdicmn.h>

#include "common/containers/points.h"

void ktDumpMsg(const wxString& text);
void ktDumpPoint(const wxPoint& p, const wxString& label);
void ktDumpPoint(const PointT<double>& p, const wxString& label);
void ktDumpRect(const wxRect& r, const wxString& label);
void ktDumpRect(const RectT<double>& r, const wxString& label);
void ktDumpAngle(double radians, const wxString& label);
