#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

#include <numeric>

namespace {

using Size = std::array<uint32_t, 3>;

std::vector<CustomModel> read_models(std::string_view json) {
    return cart::read_custom_models(json::parse(json).value());
}

CustomModel read_model(std::string_view fields) {
    return read_models(R"({" My Hut ": {)" + std::string(fields) + "}}").at(0);
}

template <class Op>
Op read_op(std::string_view op) {
    return std::get<Op>(read_model(R"("size": [16, 12, 14], "ops": [)" + std::string(op) + "]").ops.at(0));
}

TEST(CustomModels, FitIntoMemory) {
    const std::pair<const char*, Size> cases[] = {
        {"[64, 64, 96]", {58, 58, 58}}, {"[100, 2, 200]", {64, 4, 96}}, {"20", {16, 16, 16}}, {"[8.5]", {9, 16, 16}}};
    for (const auto& [size, expected] : cases) {
        EXPECT_EQ(read_model(R"("ops": [{"op": "box"}], "size": )" + std::string(size)).size, expected) << size;
    }
    std::string twelve = "{";
    for (int i = 0; i < 13; ++i) {
        twelve += text::format(R"({}"m{}": {{"size": [64, 64, 96], "ops": [{{"op": "box"}}]}})", i ? "," : "", i);
    }
    const std::vector<CustomModel> models = read_models(twelve + "}");
    ASSERT_EQ(models.size(), 12u);
    EXPECT_EQ(models[5].size, (Size{44, 44, 44}));
    EXPECT_EQ(models[6].size, (Size{44, 44, 42}));
    const std::string faces = R"("palette": {"a": 0}, "top": ["a"], "side": ["a"], "front": ["a"], "back": ["a"])";
    const std::string letters(9999, 'a');
    EXPECT_EQ(read_model(faces + R"(, "emissive": ")" + letters + '"').faces.value().emissive.size(), 4096u);
}

TEST(CustomModels, AreSkippedWhenEmpty) {
    EXPECT_TRUE(read_models(R"({"a": {"size": [9, 9, 9]}, " ": {"ops": [{"op": "box"}]}, "b": 5})").empty());
    EXPECT_TRUE(read_models(R"([{"ops": [{"op": "box"}]}])").empty());
    EXPECT_TRUE(read_models(R"({"a": {"top": ["x"], "side": ["x"], "front": ["x"], "back": []}})").empty());
    EXPECT_EQ(read_model(R"("ops": [{"mat": "glass"}])").name, "my hut");
}

TEST(CustomModels, HaveAFinish) {
    const CustomModel plain = read_model(R"("ops": [{"op": "box"}], "cap": "ice")");
    EXPECT_EQ(plain.cap, ModelCap::not_given);
    EXPECT_FALSE(plain.bevel || plain.wear || plain.mirror_x);
    const CustomModel model =
        read_model(R"("ops": [{"op": "box"}], "cap": "Snow", "bevel": 1.5, "wear": "7", "mirror_x": "yes")");
    EXPECT_EQ(model.cap, ModelCap::snow);
    EXPECT_EQ(model.bevel, 2u);
    EXPECT_EQ(model.wear, 1.0F);
    EXPECT_TRUE(model.mirror_x);
    EXPECT_EQ(read_model(R"("ops": [{"op": "box"}], "bevel": -3)").bevel, 0u);
}

TEST(CustomModels, ChangeMaterialBetweenOperations) {
    const auto materials = [](std::string_view ops) {
        std::string kinds; // a digit for a material, '#' for anything else
        for (const ModelOp& op : read_model(R"("ops": )" + std::string(ops)).ops) {
            const auto* const change = std::get_if<model_op::Material>(&op);
            kinds += change ? static_cast<char>('0' + static_cast<int>(change->material)) : '#';
        }
        return kinds;
    };
    EXPECT_EQ(materials(R"([{"op": "box", "mat": "Metal"}, {"op": "box"}, {"op": "box", "mat": "steel"}])"), "2#0#2#");
    EXPECT_EQ(materials(R"([{"op": "spin", "mat": "glass"}, {"op": "box"}])"), "30#");
    EXPECT_EQ(materials(R"([{"op": "box"}, {"op": "box", "min": [4, 4, 4], "max": [4, 8, 8]}])"), "#");
}

TEST(CustomModels, HaveOperationsWithDefaults) {
    const auto box = read_op<model_op::Box>(R"({"op": "Fill", "color": "#010203", "emissive": true})");
    EXPECT_EQ(box.from, (Size{0, 0, 0}));
    EXPECT_EQ(box.to, (Size{16, 12, 14}));
    EXPECT_EQ(box.color, 0x030201u);
    EXPECT_TRUE(box.emissive);
    EXPECT_EQ(read_op<model_op::Cylinder>(R"({"op": "cyl", "c": [8, 8, 12]})").z1, 14u);
    EXPECT_EQ(read_op<model_op::Cone>(R"({"op": "roof", "c": [8, 8, 12], "h": 40})").z1, 14u);
    EXPECT_EQ(read_op<model_op::Dome>(R"({"op": "dome", "r": 2.5})").h, 3u);
    EXPECT_EQ(read_op<model_op::Ellipsoid>(R"({"op": "ball", "r": 3, "ry": 99})").ry, 24.0F);
    EXPECT_EQ(read_op<model_op::RoundedRect>(R"({"op": "rounded box", "min": [1.5]})").x0, 1.5F);

    const auto loft = read_op<model_op::Loft>(R"({"op": "loft", "c0": [3], "r0": [5]})");
    EXPECT_EQ(loft.c1x, 3.0F);
    EXPECT_EQ(loft.c1y, 6.0F);
    EXPECT_EQ(loft.r0y, 5.0F);
    EXPECT_EQ(loft.r1y, 3.0F);
    const auto limb = read_op<model_op::Limb>(R"({"op": "tapered-limb", "r": 2, "p1": [99, 0]})");
    EXPECT_EQ(limb.r0, 2.0F);
    EXPECT_EQ(limb.r1, 1.4F);
    EXPECT_EQ(limb.p1x, 16.0F);
    EXPECT_EQ(limb.p1z, 7.0F);
    const auto panel = read_op<model_op::Panel>(R"({"op": "seam", "step": [null, 2.5], "darken": 9})");
    EXPECT_EQ(panel.step, (Size{4, 3, 0}));
    EXPECT_EQ(panel.darken, 128u);

    const std::vector<ModelOp> tufts =
        read_model(R"("ops": [{"op": "box"}, 0, 0, {"op": "tuft"}, {"op": "tuft", "seed": 7.9}])").ops;
    EXPECT_EQ(std::get<model_op::Foliage>(tufts.at(1)).seed, 68u);
    EXPECT_EQ(std::get<model_op::Foliage>(tufts.at(2)).seed, 7u);
}

TEST(CustomModels, HaveFaces) {
    const ModelFaces faces = read_model(R"("size": [4, 5, 6], "emissive": "b?b", "side": [7], "front": ["b"],
        "back": ["a"], "top": ["éa.b_bbb", 5, "a"], "palette": {"ab": "#010203", "b": 0, "é": [4, 5, 6], ".": "#fff"})")
                                 .faces.value();
    constexpr uint32_t A = 0xFF030201, B = 0xFFC8C8C8, E = 0xFF060504;
    std::vector<uint32_t> top(20);
    top[0] = E, top[1] = top[8] = A, top[3] = B;
    EXPECT_EQ(faces.top, top);
    EXPECT_EQ(faces.side, std::vector<uint32_t>(30));
    EXPECT_EQ(faces.front.size(), 24u);
    EXPECT_EQ(faces.emissive, (std::vector{B, B}));
}

TEST(CustomModels, HaveFacesAsWideAsTheShrunkModel) {
    std::string carts = "{";
    for (int i = 0; i < 12; ++i) {
        carts += text::format(R"({}"m{}": {{"size": [64, 64, 96], "palette": {{"a": "#fff"}}, )"
                              R"("top": ["a", "a"], "side": ["a"], "front": ["a"], "back": ["a"]}})", i ? "," : "", i);
    }
    for (const CustomModel& model : read_models(carts + "}")) {
        const auto& [x, y, z] = model.size;
        EXPECT_EQ(model.faces->top.size(), x * y);
        EXPECT_NE(model.faces->top[x], 0u); // the second row
    }
}

} // namespace
