#pragma once

class KTString;
class ktAppObject;

/// Tries statements for the document that holds the object, on a copy of it. False, with the reason in `error`, when
/// they would fail.
bool ktWouldRun(const ktAppObject& object, const KTString& statements);

/// Such statements are running. To be asked by what judges a statement more strictly than a drag.
bool ktIsTrialGoingOn();
