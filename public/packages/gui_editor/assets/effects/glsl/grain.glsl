// The grain of a fast film: strongest between black and white.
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
  float light = lightOf(color.rgb);
  float grain = noiseAt(place * 520.0) * 0.6 + noiseAt(place * 760.0 + 31.7) * 0.4 - 0.5;
  vec3 made = color.rgb + grain * 0.3 * (1.0 - 0.7 * abs(2.0 * light - 1.0));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
