#pragma once

// Starting and ending the chart library, its options and its error reports.

#include <string>
#include <vector>

class Error;
class wxConfigBase;
class wxWindow;

/// Must precede the first chart. Without an error object the library uses one of its own; the folder may be null.
void vzInitialise(const char* folder, Error* errorObject);
/// Reads the options under `key` first.
void vzInitialise(wxConfigBase& config, const char* key, const char* folder, Error* errorObject);
bool vzIsInitialised();
/// Releases the library's own error object. The library still counts as initialised.
void vzCleanUp();
/// Ends the library: no chart can be made until the next vzInitialise.
void vzCloseDown();

/// Where the library's own files are; empty when none was given.
const std::string& vzLibraryFolder();
Error& vzErrorObject();

/// Values that are missing, or that no chart could be drawn with, leave the defaults as they are.
void vzReadOptions(wxConfigBase& config, const char* key);
void vzWriteOptions(wxConfigBase& config, const char* key);

/// The dialog of the chart defaults.
void vzConfig(wxWindow* parent);

/// 0 when `expected` is the library's version; else 1 and a text in `message`, which holds at least 80 bytes.
int vzCheckVersion(char* message, int expected);

/// Raises the error flag and queues a message box, which opens from the event loop: so it may be called while
/// painting or half-way through a graph. A message that is waiting or showing is not queued again.
void vzError(const char* message, wxWindow* parent = nullptr);
bool vzErrorFlag();
void vzClearErrorFlag();
/// Takes the queued messages away, so that they are not shown.
std::vector<std::string> vzTakeQueuedErrors();
