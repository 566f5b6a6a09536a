// Flakes near the lens are large and soft.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec3 made = color.rgb * 0.97;
  for (float layer = 0.0; layer < 4.0; layer++) {
    vec2 cells = place * (8.0 + 8.0 * layer) + layer * 5.3;
    vec2 middle = vec2(randomAt(cells + 2.0), randomAt(cells + 4.0)) * 0.5 + 0.25;
    float size = 0.08 + 0.16 * pow(randomAt(cells + 6.0), 2.0);
    float flake = 1.0 - smoothstep(size * (0.35 + 0.1 * layer), size, length(fract(cells) - middle));
    made = mix(made, vec3(0.97, 0.98, 1.0), flake * (0.5 + 0.12 * layer) * step(0.62, randomAt(cells)));
  }
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
