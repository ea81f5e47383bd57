/*
 * Declares factories that each build one kind of user for the stress test and hand its ownership
 * to the caller as a tUser. The scene goes in by reference, so several users can share it; random
 * sources and line groups are passed by value.
 */
#pragma once

#include "stress/tUser.h"

// One for each function of a board.
namespace nStress {

std::unique_ptr<tUser> makeAnalogReader(tScene& scene, tRandom random);
std::unique_ptr<tUser> makeAnalogWriter(tScene& scene, tRandom random);
std::unique_ptr<tUser> makeLineReader(tScene& scene, tRandom random, tLineGroup lines);
std::unique_ptr<tUser> makeLineWriter(tScene& scene, tRandom random, tLineGroup lines);
std::unique_ptr<tUser> makeStaticUser(tScene& scene, tRandom random, bool isOutput, tLineGroup lines);
std::unique_ptr<tUser> makeFrequencyUser(tScene& scene, tRandom random);
std::unique_ptr<tUser> makeChangeWatcher(tScene& scene, tRandom random);
std::unique_ptr<tUser> makeCalibrationUser(tScene& scene, tRandom random);

}  // namespace nStress
