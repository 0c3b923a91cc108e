#pragma once

/// A port of an engine section or joint.
struct PortPlace {
    bool onSection = true;
    int element = 0;  ///< the number of the section or of the joint, from 1
    int port = 0;     ///< from 1, left-hand ports first
};

/// Which of the two waves at a port is meant, seen from its element.
enum FieldDirection : int { kLeavingField = 1, kEnteringField = 2 };
