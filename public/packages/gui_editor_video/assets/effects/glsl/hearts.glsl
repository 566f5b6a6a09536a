// Hearts rise from below, sway, and grow soft the nearer they are.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
uniform float uTime;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  // What is near and soft passes at the sides: in the middle it would lie on faces like a stain.
  float aside = smoothstep(0.16, 0.36, abs(place.x / pictureSize().x - 0.5));
  vec3 made = color.rgb * vec3(1.02, 0.98, 0.99);
  for (float layer = 0.0; layer < 5.0; layer++) {
    float near = layer / 4.0, size = mix(0.13, 0.46, near * near);
    // Columns stand upright, so that no heart leaves its own; each rises at its own pace.
    vec2 cells = vec2(place.x / size + layer * 7.3, 0.0);
    float column = floor(cells.x), pace = (0.07 + 0.12 * near) * (0.8 + 0.5 * randomAt(vec2(column, layer)));
    cells.y = (place.y + uTime * pace) / size + 9.0 * randomAt(vec2(column, layer + 20.0));
    vec2 cell = floor(cells);
    float own = randomAt(cell + 1.0), sway = uTime * (0.7 + 0.6 * own) + own * 40.0;
    vec2 away = fract(cells) - 0.5 - vec2(0.2 * sin(sway), 0.12 * (randomAt(cell + 2.0) - 0.5));
    away = turnBy(0.35 * cos(sway)) * away / (0.1 + 0.1 * randomAt(cell + 3.0));
    vec2 o = vec2(abs(away.x), -away.y) * 1.05;
    // The upper half is two circles, the lower one runs to a point.
    float shape = o.x + o.y > 1.0 ? length(o - vec2(0.25, 0.75)) - 0.354 : min(length(o - vec2(0.0, 1.0)), length(o - 0.5 * max(o.x + o.y, 0.0))) * sign(o.x - o.y);
    float blur = 0.03 + 0.35 * near * near;
    float heart = (1.0 - smoothstep(-blur, blur, shape)) * step(0.62, randomAt(cell + 4.0));
    vec3 tint = mix(vec3(0.93, 0.1, 0.26), vec3(1.0, 0.5, 0.64), randomAt(cell + 5.0));
    tint += 0.3 * exp(-14.0 * dot(away - vec2(-0.3, -0.75), away - vec2(-0.3, -0.75))) * (1.0 - near);
    made = mix(made, tint, heart * mix(0.95, 0.6 * aside, near));
  }
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
