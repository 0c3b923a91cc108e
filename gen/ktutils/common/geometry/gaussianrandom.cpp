#include "common/geometry/gaussianrandom.h"

#include <cmath>
#include <cstdlib>

// The polar form of the Box-Muller method: a uniform point of the unit disc, pushed along its radius.
void ktGaussianRandom(double& g1, double& g2) {
    const auto uniform = [] { return 2.0 * std::rand() / RAND_MAX - 1; };
    double u, v, radiusSquared;
    do {
        u = uniform();
        v = uniform();
        radiusSquared = u * u + v * v;
    } while (radiusSquared >= 1 || radiusSquared == 0);
    const double scale = std::sqrt(-2 * std::log(radiusSquared) / radiusSquared);
    g1 = scale * u;
    g2 = scale * v;
}
