// Filmed from a screen with thick lines.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
#define sampleZoom 3.0
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float line = 0.5 + 0.5 * cos(place.y * 900.0);
  vec3 dots = 0.86 + 0.14 * cos(place.x * 620.0 - vec3(0.0, 2.1, 4.2));
  vec3 shine = loadAt(place).rgb * 0.8 + softLoad(at).rgb * 0.35;
  vec3 made = shine * mix(0.68, 1.12, line) * dots * 1.15;
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
