/*
 * Generates variants of one pair of GLSL ES shaders and builds them into OpenGL programs.
 * compile() writes the source and hands both parts to the driver, link() joins them, and finish()
 * checks the result and sets up the uniforms. They must run in this order with the drawing context
 * current. Errors are not queried before finish(), because asking can force the program to wait
 * for the driver.
 */
#include "engine/render/shader.h"

#include <GLES3/gl3.h>

#include <string>
#include <utility>

#include "engine/base/log.h"

namespace engine {

// Texture 0 is the glyph atlas. It holds distances to the glyph's edge, which `a_edge` converts to opacity. Shapes
// without a texture use it too, but `a_edge` alone sets their opacity.
static const char* vertexSource = R"(
layout(location = 0) in vec2 a_position;
layout(location = 1) in vec2 a_pixel;
layout(location = 2) in vec4 a_color;
layout(location = 3) in vec4 a_flash;
layout(location = 4) in vec4 a_effect;
layout(location = 5) in vec2 a_edge;
layout(location = 6) in vec4 a_texture;
uniform vec2 u_toClip;
uniform vec2 u_sizes[TEXTURES + 1];
out vec2 v_place;
out vec4 v_color;
out vec2 v_edge;
flat out int v_texture;
flat out float v_glow;
#ifdef EFFECTS
out vec2 v_pixel;
flat out vec4 v_flash;
flat out vec4 v_effect;
#endif
void main() {
    gl_Position = vec4(a_position * u_toClip - vec2(1.0, sign(u_toClip.y)), 0.0, 1.0);
    v_texture = int(a_texture.x + 0.5);
    v_glow = a_texture.y / 255.0;
    v_place = a_pixel / u_sizes[v_texture];
    v_color = vec4(a_color.rgb * a_color.a, a_color.a);
    v_edge = a_edge;
#ifdef EFFECTS
    v_pixel = a_pixel;
    v_flash = a_flash;
    v_effect = a_effect;
#endif
}
)";

// Colours are already multiplied by alpha, so white and the flash colour are scaled by color.a to
// keep transparent pixels transparent. A brightness byte of 128 changes nothing and 255 gives
// white. Full glow outputs alpha 0, so that blending can add the colour to what lies behind. For
// `gone`, noise 0.5 at 0.5 gives left = 0.5 - 0.53 + 0.06 = 0.03, which is half faded and fully
// rim-coloured. The offset 0.06 keeps the picture whole when `gone` is just above 0.
static const char* pixelSource = R"(
in vec2 v_place;
in vec4 v_color;
in vec2 v_edge;
flat in int v_texture;
flat in float v_glow;
uniform sampler2D u_texture[TEXTURES + 1];
out vec4 o_color;
#ifdef EFFECTS
in vec2 v_pixel;
flat in vec4 v_flash;
flat in vec4 v_effect;

// Smooth noise: interpolates between random numbers at the four corners of a cell.
float smoothNoise(vec2 at) {
    vec2 cell = floor(at), f = fract(at);
    f = f * f * (3.0 - 2.0 * f);
    vec4 x = fract((cell.x + vec4(0, 1, 0, 1)) * 0.1031), y = fract((cell.y + vec4(0, 0, 1, 1)) * 0.1031);
    vec4 more = x * (y + 33.33) + y * (x + 33.33) + x * (x + 33.33);
    vec4 spots = fract((x + y + 2.0 * more) * (x + more));
    vec2 sides = mix(spots.xz, spots.yw, f.x);
    return mix(sides.x, sides.y, f.y);
}
#endif

#ifdef OUTLINE
// Returns how steeply the opacity changes around this pixel (Sobel operator), and 0 inside the shape.
float outlineOpacity() {
    vec2 far = v_edge.x / vec2(textureSize(u_texture[1], 0));
    float around[9];
    for (int i = 0; i < 9; ++i)
        around[i] = textureLod(u_texture[1], v_place + far * vec2(i % 3 - 1, i / 3 - 1), 0.0).a;
    float x = around[2] + 2.0 * around[5] + around[8] - around[0] - 2.0 * around[3] - around[6];
    float y = around[6] + 2.0 * around[7] + around[8] - around[0] - 2.0 * around[1] - around[2];
    return min(length(vec2(x, y)), 1.0) * (1.0 - around[4]);
}
#endif

void main() {
    vec4 color;
    PICK
    color *= v_color;
#ifdef EFFECTS
    float grey = v_effect.x, brightness = (v_effect.y * 255.0 - 128.0) / 127.0, gone = v_effect.z;
    color.rgb = mix(color.rgb, vec3(dot(color.rgb, vec3(0.299, 0.587, 0.114))), grey);
    color.rgb = brightness > 0.0 ? mix(color.rgb, vec3(color.a), brightness) : color.rgb * (1.0 + brightness);
    color.rgb = mix(color.rgb, v_flash.rgb * color.a, v_flash.a);
    if (gone > 0.0) {
        float left = 0.7 * smoothNoise(v_pixel * 0.07) + 0.3 * smoothNoise(v_pixel * 0.21) - gone * 1.06 + 0.06;
        float rim = (1.0 - smoothstep(0.03, 0.14, left)) * min(gone * 12.0, 1.0);
        color.rgb = mix(color.rgb, vec3(1.0, 0.86, 0.45) * color.a, rim);
        color *= gone >= 1.0 ? 0.0 : smoothstep(0.0, 0.06, left);
    }
#endif
#ifdef CUT
    if (color.a < 0.5) discard;
#endif
    o_color = vec4(color.rgb, color.a * (1.0 - v_glow));
}
)";

static unsigned compilePart(unsigned kind, const std::string& source) {
    const unsigned shader = glCreateShader(kind);
    const char* text = source.c_str();
    // OpenGL copies the text, so the string may be destroyed after this call.
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    return shader;
}

Shader Shader::compile(int textures, bool effects, bool mask, bool outline) {
    // The version must be the first line of a shader. Both parts get the same head, so that their
    // shared variables and array sizes match.
    std::string head =
        "#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2D;\n#define TEXTURES " +
        std::to_string(textures) + "\n";
    if (effects) head += "#define EFFECTS\n";
    // A mask has no half-transparent pixels: those below half opacity are discarded and leave the
    // stencil buffer untouched.
    if (mask) head += "#define CUT\n";
    if (outline) head += "#define OUTLINE\n";
    // GLSL ES allows only constant indices for samplers, so generate a condition for each texture.
    std::string pick =
        "if (v_texture == 0) color = vec4(clamp(texture(u_texture[0], v_place).r * v_edge.x + v_edge.y, 0.0, 1.0));\n";
    // The last texture gets a plain "else", so that a colour is set for whatever number arrives.
    // With two textures, the conditions are 0, 1 and "else".
    for (int i = 1; i <= textures; ++i) {
        const std::string number = std::to_string(i);
        pick += i < textures ? "else if (v_texture == " + number + ")" : "else";
        // The bias delays the change to a smaller mipmap, so that a figure that shrinks a little stays sharp.
        pick += " color = texture(u_texture[" + number + "], v_place, -0.3);\n";
    }
    // An outline replaces the whole choice and reads texture 1, so it needs at least one texture.
    // `v_edge.x` is then the distance of the samples in texels, not a factor for glyph opacity.
    if (outline) pick = "color = vec4(outlineOpacity());\n";
    std::string pixel = head + pixelSource;
    // This replaces the first "PICK" in the text, so the word must not appear in the head or in
    // the functions before main().
    pixel.replace(pixel.find("PICK"), 4, pick);

    Shader shader;
    shader.m_parts[0] = compilePart(GL_VERTEX_SHADER, head + vertexSource);
    shader.m_parts[1] = compilePart(GL_FRAGMENT_SHADER, pixel);
    shader.m_textures = textures;
    return shader;
}

// Linking doesn't check whether the parts compiled. If one didn't, linking fails too, and finish()
// notices it.
void Shader::link() {
    program = glCreateProgram();
    for (const unsigned part : m_parts) glAttachShader(program, part);
    glLinkProgram(program);
}

void Shader::finish() {
    int good = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    char reason[1000] = "";
    for (const unsigned part : m_parts) {
        // Keep the first message that isn't empty, since either part may have failed.
        if (!good && !*reason) glGetShaderInfoLog(part, sizeof reason, nullptr, reason);
        // A shader that is attached to a program is only marked here, and OpenGL frees it together
        // with the program.
        glDeleteShader(part);
    }
    if (!good) {
        Log::error(std::string("The graphics driver can't compile a shader: ") + reason);
        // The name becomes 0, so that the deleted program can't be used by mistake.
        glDeleteProgram(std::exchange(program, 0));
        return;
    }
    // glUniform1i() changes the program in use, so this one must be selected first. It stays
    // selected afterwards.
    glUseProgram(program);
    // The sign of its y part decides which way up the frame is. A negative one puts y = 0 at 1,
    // the top of clip space, and a positive one puts it at -1. For a width of 800, x is scaled by
    // 2 / 800, so 400 becomes 1 - 1 = 0, the middle.
    toClipSpace = glGetUniformLocation(program, "u_toClip");
    sizes = glGetUniformLocation(program, "u_sizes");
    const int first = glGetUniformLocation(program, "u_texture");
    // Texture unit i belongs to u_texture[i]. The loop includes m_textures itself because of the
    // glyph atlas: two textures use the units 0, 1 and 2.
    for (int i = 0; i <= m_textures; ++i) glUniform1i(first + i, i);
}

}  // namespace engine
