// A drawing in pencil on rough paper.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float light = 0.0;
  for (int side = 0; side < 9; side++) light += lightOf(loadAt(place + vec2(side % 3 - 1, side / 3 - 1) * 0.0006).rgb) / 9.0;
  float around = lightOf(softLoad(at).rgb);
  float line = clamp((light + 0.03) / (around + 0.03), 0.0, 1.0);
  float paper = 0.94 + 0.06 * noiseAt(place * 420.0);
  float shade = 0.72 + 0.28 * smoothstep(0.0, 0.55, around + 0.14 * noiseAt(vec2(dot(place, vec2(300.0, 300.0)), dot(place, vec2(30.0, -30.0)))));
  vec3 made = vec3(0.99, 0.98, 0.95) * paper * shade * mix(0.1, 1.0, line * line * line);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
