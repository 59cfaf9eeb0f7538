// A voxel model that a cart defines for itself, as operations in the order in which they are carved.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

enum class ModelMaterial : uint8_t { matte, satin, metal, glass };
enum class ModelCap : uint8_t { none = 0, snow = 1, moss = 2, wet = 3, not_given = 255 };

// Colours are 24-bit, red lowest.
namespace model_op {

struct Box { std::array<uint32_t, 3> from{}; std::array<uint32_t, 3> to{}; uint32_t color = 0; bool emissive = false; };
struct Cut { std::array<uint32_t, 3> from{}; std::array<uint32_t, 3> to{}; };
struct Cylinder { float cx = 0, cy = 0, r = 0; uint32_t z0 = 0, z1 = 0; uint32_t color = 0; bool emissive = false; };
struct Cone { float cx = 0, cy = 0, r = 0, r_top = 0; uint32_t z0 = 0, z1 = 0; uint32_t color = 0; bool emissive = false; };
struct Dome { float cx = 0, cy = 0, r = 0; uint32_t z0 = 0, h = 0; uint32_t color = 0; bool emissive = false; };
struct Ellipsoid { float cx = 0, cy = 0, cz = 0, rx = 0, ry = 0, rz = 0; uint32_t color = 0; bool emissive = false; };
struct Material { ModelMaterial material = ModelMaterial::matte; };
struct RoundedRect {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    uint32_t z0 = 0, z1 = 0;
    float r = 0;
    uint32_t color = 0;
    bool emissive = false;
};
struct Loft {
    uint32_t z0 = 0, z1 = 0;
    float c0x = 0, c0y = 0, r0x = 0, r0y = 0, c1x = 0, c1y = 0, r1x = 0, r1y = 0, roundness = 0;
    uint32_t color = 0;
    bool emissive = false;
};
struct Limb {
    float p0x = 0, p0y = 0, p0z = 0, p1x = 0, p1y = 0, p1z = 0, r0 = 0, r1 = 0;
    uint32_t color = 0;
    bool emissive = false;
};
struct Foliage { float cx = 0, cy = 0, cz = 0, rx = 0, ry = 0, rz = 0; uint32_t seed = 0; uint32_t color = 0; };
struct Panel { std::array<uint32_t, 3> from{}; std::array<uint32_t, 3> to{}; std::array<uint32_t, 3> step{}; uint32_t darken = 0; };

} // namespace model_op

using ModelOp = std::variant<model_op::Box, model_op::Cut, model_op::Cylinder, model_op::Cone, model_op::Dome,
                             model_op::Ellipsoid, model_op::Material, model_op::RoundedRect, model_op::Loft,
                             model_op::Limb, model_op::Foliage, model_op::Panel>;

// Four pictures of a model, row by row; 0 is an empty cell, other colours are opaque pixels.
struct ModelFaces {
    std::vector<uint32_t> top;   // x columns, y rows
    std::vector<uint32_t> side;  // y columns, z rows
    std::vector<uint32_t> front; // x columns, z rows
    std::vector<uint32_t> back;
    std::vector<uint32_t> emissive; // colours that glow
};

struct CustomModel {
    std::string name; // lower case
    std::optional<uint32_t> bevel;
    std::optional<float> wear;
    std::vector<ModelOp> ops;
    std::optional<ModelFaces> faces;
    std::array<uint32_t, 3> size{}; // x, y, z (up)
    bool mirror_x = false;
    ModelCap cap = ModelCap::not_given;
};
