#pragma once

// A profile is costly, so equal modes share one. The pool knows the profiles that somebody holds; each ends with its
// last holder.

#include <complex>
#include <memory>

class CheckSum;
class wgVMProfile;

/// The profile that was built for these inputs and this propagation constant, or null.
std::shared_ptr<wgVMProfile> wgVMPFind(const CheckSum& inputs, std::complex<double> beta);
/// Offers a built profile to others. It must not change from now on.
void wgVMPShare(const CheckSum& inputs, const std::shared_ptr<wgVMProfile>& profile);
