// The skins that every cart knows by name, written as a cart would write them.
#include "engine/record/fields.h"
#include "engine/skin/spec.h"

#include <algorithm>

namespace skin {

namespace {

struct BuiltinSkin {
    std::string_view name;
    std::string_view json;
};

constexpr BuiltinSkin BUILTINS[] = {
    {"football", R"({"base":[246,246,240],"layers":[
        {"type":"dots","count":5,"size":0.62,"color":[34,36,44]},
        {"type":"lines","axis":"diag","count":5,"width":0.05,"color":[196,198,204]}]})"},
    {"basketball", R"({"base":[224,112,40],"layers":[
        {"type":"speckle","amount":0.12,"color":[196,92,32]},
        {"type":"lines","axis":"u","count":4,"width":0.09,"color":[42,28,22]},
        {"type":"ring","axis":"v","at":0.5,"width":0.08,"color":[42,28,22]}]})"},
    {"cricket ball", R"({"base":[176,34,40],"layers":[
        {"type":"speckle","amount":0.15,"color":[140,24,32]},
        {"type":"ring","axis":"u","at":0.25,"width":0.06,"color":[244,236,220]},
        {"type":"ring","axis":"u","at":0.75,"width":0.06,"color":[244,236,220]}]})"},
    {"tennis ball", R"({"base":[214,236,72],"layers":[
        {"type":"speckle","amount":0.2,"color":[190,214,58]},
        {"type":"waves","axis":"v","count":1,"width":0.08,"amp":0.18,"color":[246,248,236]}]})"},
    {"volleyball", R"({"base":[246,244,236],"layers":[
        {"type":"stripes","axis":"diag","count":3,"width":0.33,"color":[248,206,60]},
        {"type":"lines","axis":"diag","count":6,"width":0.05,"color":[60,96,170]}]})"},
    {"beach ball", R"({"base":[246,244,236],"layers":[
        {"type":"stripes","axis":"u","count":6,"width":0.16,"color":[226,64,58]},
        {"type":"stripes","axis":"u","count":6,"width":0.16,"phase":0.33,"color":[56,124,214]},
        {"type":"stripes","axis":"u","count":6,"width":0.16,"phase":0.66,"color":[246,206,60]},
        {"type":"ring","axis":"v","at":0.97,"width":0.08,"color":[246,244,236]}]})"},
    {"baseball", R"({"base":[244,240,230],"layers":[
        {"type":"waves","axis":"v","count":1,"width":0.09,"amp":0.2,"color":[200,48,48]}]})"},
    {"rugby ball", R"({"base":[150,84,46],"layers":[
        {"type":"lines","axis":"u","count":4,"width":0.05,"color":[96,52,30]},
        {"type":"patch","at":[0.0,0.5],"size":[0.06,0.36],"color":[246,240,226]}]})"},
    {"bowling ball", R"({"base":[40,46,96],"layers":[
        {"type":"spots","count":7,"size":0.22,"color":[70,58,140]},
        {"type":"dots","count":1,"size":0.14,"at":[0.0,0.72],"color":[18,18,28]}]})"},
    {"pool ball", R"({"base":[226,186,40],"layers":[
        {"type":"patch","at":[0.0,0.5],"size":[0.18,0.36],"shape":"round","color":[246,244,236]}]})"},
    {"golf ball", R"({"base":[246,246,244],"layers":[
        {"type":"dots","count":12,"size":0.35,"color":[214,216,220]}]})"},
    {"eight ball", R"({"base":[30,30,36],"layers":[
        {"type":"patch","at":[0.0,0.55],"size":[0.16,0.3],"shape":"round","color":[246,244,236]}]})"},
    {"watermelon", R"({"base":[70,140,58],"layers":[
        {"type":"waves","axis":"u","count":7,"width":0.3,"amp":0.05,"color":[34,90,40]}]})"},
    {"orange fruit", R"({"base":[240,146,40],"layers":[
        {"type":"speckle","amount":0.25,"color":[222,124,30]},
        {"type":"patch","at":[0.0,0.98],"size":[1.0,0.05],"color":[96,130,50]}]})"},
    {"pumpkin", R"({"base":[232,124,36],"layers":[
        {"type":"lines","axis":"u","count":8,"width":0.14,"color":[188,90,28]}]})"},
    {"strawberry", R"({"base":[214,48,56],"layers":[
        {"type":"dots","count":8,"size":0.22,"color":[250,226,120]},
        {"type":"fade","axis":"v","at":0.88,"color":[70,140,56]}]})"},
    {"earth", R"({"base":[52,110,190],"layers":[
        {"type":"spots","count":6,"size":0.34,"seed":3,"color":[78,148,72]},
        {"type":"ring","axis":"v","at":0.97,"width":0.08,"color":[240,244,250]},
        {"type":"ring","axis":"v","at":0.03,"width":0.08,"color":[240,244,250]}]})"},
    {"moon", R"({"base":[206,206,198],"layers":[
        {"type":"spots","count":9,"size":0.16,"color":[168,168,164]},
        {"type":"speckle","amount":0.1,"color":[186,186,180]}]})"},
    {"rock", R"({"base":[128,124,118],"layers":[
        {"type":"spots","count":8,"size":0.24,"color":[104,100,96]},
        {"type":"speckle","amount":0.2,"color":[150,146,138]}]})"},
    {"snow", R"({"base":[240,244,250],"layers":[
        {"type":"speckle","amount":0.12,"color":[206,220,238]}]})"},
    {"tiger", R"({"base":[226,128,42],"layers":[
        {"type":"waves","axis":"u","count":8,"width":0.22,"amp":0.06,"color":[34,26,24]},
        {"type":"fade","axis":"v","at":0.0,"to":0.25,"color":[244,232,210]}]})"},
    {"zebra", R"({"base":[244,242,236],"layers":[
        {"type":"waves","axis":"u","count":10,"width":0.42,"amp":0.05,"color":[28,28,32]}]})"},
    {"leopard", R"({"base":[222,176,96],"layers":[
        {"type":"spots","count":14,"size":0.2,"ring":true,"color":[60,40,28]}]})"},
    {"cheetah", R"({"base":[226,184,104],"layers":[
        {"type":"dots","count":10,"size":0.3,"color":[44,32,26]}]})"},
    {"giraffe", R"({"base":[240,214,150],"layers":[
        {"type":"cells","count":5,"width":0.18,"invert":true,"color":[176,104,48]}]})"},
    {"cow", R"({"base":[246,244,238],"layers":[
        {"type":"spots","count":6,"size":0.34,"color":[36,32,32]}]})"},
    {"dalmatian", R"({"base":[248,246,242],"layers":[
        {"type":"spots","count":16,"size":0.15,"color":[28,26,28]}]})"},
    {"panda", R"({"base":[248,246,242],"layers":[
        {"type":"half","axis":"v","at":0.42,"flip":true,"color":[28,28,32]}]})"},
    {"ladybug", R"({"base":[214,38,40],"layers":[
        {"type":"dots","count":4,"size":0.42,"color":[24,22,24]},
        {"type":"lines","axis":"u","count":2,"width":0.03,"color":[24,22,24]}]})"},
    {"bee", R"({"base":[244,194,40],"layers":[
        {"type":"stripes","axis":"v","count":3,"width":0.42,"color":[34,30,28]}]})"},
    {"fish scales", R"({"base":[96,150,200],"layers":[
        {"type":"scales","count":8,"color":[70,120,176]},
        {"type":"fade","axis":"v","at":0.0,"to":0.35,"color":[226,232,236]}]})"},
    {"snake scales", R"({"base":[96,140,64],"layers":[
        {"type":"scales","count":10,"color":[72,110,48]},
        {"type":"dots","count":4,"size":0.4,"color":[220,190,80]}]})"},
    {"dragon scales", R"({"base":[54,120,92],"layers":[
        {"type":"scales","count":7,"color":[34,84,66]},
        {"type":"fade","axis":"v","at":0.0,"to":0.3,"color":[214,180,96]}]})"},
    {"fur", R"({"base":[150,108,72],"layers":[
        {"type":"grain","axis":"u","count":12,"width":0.25,"color":[124,88,58]},
        {"type":"fade","axis":"v","at":0.0,"to":0.25,"color":[214,190,160]}]})"},
    {"wood", R"({"base":[166,118,72],"layers":[
        {"type":"grain","axis":"v","count":6,"width":0.2,"color":[136,94,56]}]})"},
    {"wood crate", R"({"base":[178,128,76],"layers":[
        {"type":"grain","axis":"v","count":5,"width":0.18,"color":[146,102,60]},
        {"type":"border","width":0.12,"color":[112,76,44]},
        {"type":"lines","axis":"diag","count":1,"width":0.08,"color":[112,76,44]}]})"},
    {"metal crate", R"({"base":[120,132,146],"layers":[
        {"type":"lines","axis":"u","count":5,"width":0.08,"color":[92,102,116]},
        {"type":"border","width":0.1,"color":[76,84,96]},
        {"type":"speckle","amount":0.06,"color":[160,108,72]}]})"},
    {"brick", R"({"base":[170,82,62],"layers":[
        {"type":"bricks","count":8,"width":0.12,"color":[214,200,180]}]})"},
    {"stone blocks", R"({"base":[150,146,138],"layers":[
        {"type":"bricks","count":4,"width":0.08,"color":[104,100,96]},
        {"type":"speckle","amount":0.12,"color":[128,124,118]}]})"},
    {"marble", R"({"base":[236,232,226],"layers":[
        {"type":"grain","axis":"diag","count":3,"width":0.12,"color":[170,166,166]}]})"},
    {"gold", R"({"base":[230,186,64],"layers":[
        {"type":"fade","axis":"v","at":0.72,"color":[252,230,140]},
        {"type":"speckle","amount":0.06,"color":[188,140,40]}]})"},
    {"camo", R"({"base":[110,120,78],"layers":[
        {"type":"spots","count":8,"size":0.24,"seed":1,"color":[70,78,52]},
        {"type":"spots","count":7,"size":0.18,"seed":2,"color":[146,132,96]}]})"},
    {"checkered", R"({"base":[246,246,242],"layers":[
        {"type":"checker","count":8,"color":[28,28,32]}]})"},
    {"tartan", R"({"base":[170,40,44],"layers":[
        {"type":"stripes","axis":"u","count":4,"width":0.3,"color":[40,60,110]},
        {"type":"stripes","axis":"v","count":4,"width":0.3,"color":[40,60,110]},
        {"type":"lines","axis":"u","count":4,"width":0.06,"phase":0.6,"color":[236,200,80]}]})"},
    {"polka dots", R"({"base":[220,60,80],"layers":[
        {"type":"dots","count":6,"size":0.55,"color":[250,246,236]}]})"},
    {"candy cane", R"({"base":[248,246,242],"layers":[
        {"type":"stripes","axis":"diag","count":5,"width":0.4,"color":[214,40,48]}]})"},
    {"denim", R"({"base":[62,92,150],"layers":[
        {"type":"lines","axis":"diag","count":16,"width":0.3,"color":[52,78,128]},
        {"type":"speckle","amount":0.1,"color":[120,146,190]}]})"},
    {"striped jersey", R"({"base":[220,50,50],"layers":[
        {"type":"stripes","axis":"u","count":6,"width":0.4,"color":[248,246,240]}]})"},
    {"hooped jersey", R"({"base":[40,120,70],"layers":[
        {"type":"stripes","axis":"v","count":4,"width":0.45,"color":[248,246,240]}]})"},
    {"numbered jersey", R"({"base":[40,80,170],"layers":[
        {"type":"ring","axis":"v","at":0.95,"width":0.1,"color":[248,246,240]}],
        "decal":{"rows":["111","1.1","1.1","1.1","111"],"palette":{"1":[248,246,240]},"at":[0.0,0.5],"size":0.4}})"},
    {"sash", R"({"base":[248,246,240],"layers":[
        {"type":"stripes","axis":"diag","count":1,"width":0.22,"color":[200,40,48]}]})"},
    {"armor", R"({"base":[150,158,170],"layers":[
        {"type":"stripes","axis":"v","count":5,"width":0.12,"color":[104,110,122]},
        {"type":"dots","count":6,"size":0.12,"color":[220,224,230]}]})"},
    {"robe", R"({"base":[120,60,140],"layers":[
        {"type":"ring","axis":"v","at":0.06,"width":0.1,"color":[230,190,80]},
        {"type":"lines","axis":"u","count":1,"width":0.05,"color":[230,190,80]}]})"},
};

struct Alias {
    std::string_view name;
    std::string_view builtin;
};

constexpr Alias ALIASES[] = {
    {"kit", "striped jersey"},
    {"jersey", "striped jersey"},
    {"soccer", "football"},
    {"soccer ball", "football"},
    {"football ball", "football"},
    {"tennis", "tennis ball"},
    {"planet", "earth"},
    {"globe", "earth"},
    {"world", "earth"},
    {"basket ball", "basketball"},
    {"basketball ball", "basketball"},
    {"rugby", "rugby ball"},
    {"american football", "rugby ball"},
    {"stone", "rock"},
    {"chess", "checkered"},
    {"chessboard", "checkered"},
    {"checkerboard", "checkered"},
    {"checker", "checkered"},
    {"cricket", "cricket ball"},
    {"snooker ball", "pool ball"},
    {"billiard ball", "pool ball"},
};

} // namespace

std::optional<std::string_view> builtin_skin_text(std::string_view name) {
    const std::string plain = cart::unify_separators(text::lower(text::trim(name)), '_', ' ');
    const Alias* const alias = std::ranges::find(ALIASES, plain, &Alias::name);
    const std::string_view wanted = alias != std::end(ALIASES) ? alias->builtin : plain;
    const BuiltinSkin* const skin = std::ranges::find(BUILTINS, wanted, &BuiltinSkin::name);
    if (skin == std::end(BUILTINS)) return std::nullopt;
    return skin->json;
}

std::vector<std::string_view> builtin_skin_names() {
    std::vector<std::string_view> names;
    for (const BuiltinSkin& skin : BUILTINS) names.push_back(skin.name);
    return names;
}

} // namespace skin
