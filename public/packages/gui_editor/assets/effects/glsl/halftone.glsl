// Printed in dots, each colour at its own angle.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
#define sampleZoom 2.0
vec3 dots(vec2 place, float angle) {
  mat2 turn = mat2(cos(angle), sin(angle), -sin(angle), cos(angle));
  vec2 cells = turn * place * 135.0;
  vec3 ink = vec3(1.0);
  for (int part = 0; part < 9; part++)
    ink -= loadAt((floor(cells) + (vec2(part % 3, part / 3) + 0.5) / 3.0) * turn / 135.0).rgb / 9.0;
  vec3 size = sqrt(clamp(ink, 0.0, 1.0)) * 0.54 + 0.24 * ink * ink * ink * ink;
  return smoothstep(size - 0.2, size + 0.2, vec3(length(fract(cells) - 0.5)) + 0.2 * (1.0 - step(0.01, ink)));
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec3 made = vec3(dots(place, 0.26).r, dots(place, 1.31).g, dots(place, 0.78).b);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
