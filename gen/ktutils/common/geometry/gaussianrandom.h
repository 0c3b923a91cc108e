#pragma once

/// Two independent standard normal numbers, drawn from the C library's generator and so following its seed.
void ktGaussianRandom(double& g1, double& g2);
