// Lamps far out of focus rise slowly and leave the middle free.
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
  vec2 size = pictureSize();
  float edge = smoothstep(0.45, 1.05, length((place / size - vec2(0.5, 0.42)) * vec2(1.7, 1.6)));
  vec3 light = vec3(0.0);
  for (float layer = 0.0; layer < 4.0; layer++) {
    // Each layer is turned its own way, so that no rows show.
    float large = 0.15 + 0.08 * layer;
    vec2 cells = turnBy(0.7 + 1.3 * layer) * (place + vec2(0.02 * wander(layer, uTime * 0.2), 0.012 * uTime * (1.0 + 0.5 * layer))) / large + layer * 7.7;
    vec2 cell = floor(cells);
    vec2 middle = 0.5 + 0.14 * vec2(wander(randomAt(cell) * 90.0, uTime * 0.3), wander(randomAt(cell + 3.0) * 90.0, uTime * 0.3));
    float radius = 0.16 + 0.17 * randomAt(cell + 5.0), away = length(fract(cells) - middle) / radius;
    // The nearer a lamp, the softer its disc; a lens draws the rim a little lighter.
    float disc = (1.0 - smoothstep(0.86 - 0.12 * layer, 1.0 + 0.05 * layer, away)) * (0.78 + 0.22 * smoothstep(0.3, 0.95, away));
    float lit = step(0.42, randomAt(cell + 9.0)) * (0.55 + 0.35 * sin(uTime * (0.5 + randomAt(cell + 11.0)) + 40.0 * randomAt(cell + 13.0)));
    vec3 tint = mix(vec3(1.0, 0.68, 0.34), vec3(1.0, 0.42, 0.36), randomAt(cell + 15.0) * randomAt(cell + 17.0) * 1.6);
    light += disc * lit * tint * (0.75 - 0.1 * layer);
  }
  vec3 made = shineOn(color.rgb * (1.0 - 0.3 * edge), light * edge + 0.08 * edge * vec3(1.0, 0.5, 0.25));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
