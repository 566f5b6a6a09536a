// A signal that slips: shifted strips and torn colours.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float strip = floor(place.y * 34.0);
  float slip = step(0.72, randomAt(vec2(strip, 3.0))) * (randomAt(vec2(strip, 7.0)) - 0.5) * 0.06;
  float wide = step(0.8, randomAt(vec2(floor(place.y * 7.0), 11.0))) * 0.02;
  vec2 from = place + vec2((slip + wide) * uIntensity, 0.0);
  float split = (0.004 + 0.12 * abs(slip)) * uIntensity;
  vec3 made = vec3(loadAt(from + vec2(split, 0.0)).r, loadAt(from).g, loadAt(from - vec2(split, 0.0)).b);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
