#pragma once

/// Writes "context: message" to the standard error stream. For the string classes, which lie below the error record.
void ReportTextFault(const char* context, const char* message);
