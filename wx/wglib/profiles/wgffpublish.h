#pragma once

#include <memory>

#include "common/containers/arrays.h"
#include "common/objects/ktobject.h"

class wgEval;

/// The far field of a mode on a grid.
struct wgFFData {
    Array2d<float> data;
    Array1d<float> xdata;
    Array1d<float> ydata;
    double hpeakwidth = 0;  ///< degrees or um
    double vpeakwidth = 0;
};

/// What scripts see of a mode's far field: the options and, after "update", a record for the results.
class wgFFPublish : public KTObject {
    KT_DECLARE_CLASS(wgFFPublish)
public:
    explicit wgFFPublish(wgEval* owner) : owner_(owner) {}

protected:
    /// The commands take the mode's list from the publisher's data.
    void OnPublish() override;

private:
    wgEval* owner_;
    std::unique_ptr<wgFFData> record_;
};
