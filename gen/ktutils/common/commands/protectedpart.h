#pragma once

inline char ktProtectedPartMark = 0;

/// The publisher data of a read-only sub-object that functions cannot change either. Of those that statements find in
/// it they can call the queries, which are known by their names: "getlayer", "wgrefcopy", "copyobjects".
inline void* const kProtectedPart = &ktProtectedPartMark;
