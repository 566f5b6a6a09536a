// Sunlight through a glass on the table.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float across = dot(place - vec2(0.1, 0.0), vec2(0.83, 0.56)) + 0.035 * noiseAt(place * 2.5);
  float band = fract(across * 1.35) * 3.2 - 0.6;
  vec3 colors = clamp(vec3(1.2 - abs(band - 0.25) * 2.6, 1.2 - abs(band - 0.6) * 2.6, 1.2 - abs(band - 0.95) * 2.6), 0.0, 1.0);
  float soft = 0.55 + 0.45 * noiseAt(place * vec2(3.0, 5.0) + 8.0);
  // Light on things: what is dark stays dark.
  vec3 made = 1.0 - (1.0 - color.rgb) * (1.0 - soft * colors * (0.05 + 0.6 * lightOf(color.rgb)));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
