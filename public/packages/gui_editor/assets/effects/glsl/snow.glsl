// Flakes near the lens are large and soft.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
float flakeAt(vec2 place, float layer) {
  vec2 cells = place * (4.0 + 7.0 * layer) + layer * 5.3;
  vec2 middle = vec2(randomAt(cells + 2.0), randomAt(cells + 4.0)) * 0.5 + 0.25;
  float size = 0.07 + 0.14 * pow(randomAt(cells + 6.0), 2.0);
  vec2 away = (fract(cells) - middle) * mat2(0.94, 0.34, -0.34, 0.94) * vec2(1.25, 0.85);
  float soft = layer < 2.0 ? 0.1 : 0.45;
  float flake = 1.0 - smoothstep(size * soft, size, length(away));
  return flake * (0.35 + 0.6 * randomAt(cells + 8.0)) * step(0.5, randomAt(cells));
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec4 color = imageLoad(inputImage, at);
  // White flakes show on nothing white.
  vec3 made = color.rgb * (0.97 - 0.13 * smoothstep(0.6, 1.0, lightOf(color.rgb)));
  for (float layer = 0.0; layer < 2.0; layer++)
    made = mix(made, vec3(0.97, 0.98, 1.0), 0.75 * flakeAt(placeOf(at), layer));
  imageStore(outputImage, at, vec4(mix(color.rgb, made, uIntensity), color.a));
}
