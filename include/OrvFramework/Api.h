#pragma once

// Marks what the framework library offers to other modules.
#if !defined(_WIN32)
#define ORV_API __attribute__((visibility("default")))
#elif defined(OrvFramework_EXPORTS)
#define ORV_API __declspec(dllexport)
#else
#define ORV_API __declspec(dllimport)
#endif
