#pragma once

struct tModuleImage;

// What loadModule of the platform takes to bring the module up.
const tModuleImage& getModuleImage();
