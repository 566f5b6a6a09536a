// The camera jolts with each beat; red and blue lag behind.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
uniform float uTime;
vec2 joltAt(float seconds) {
  float beat = seconds / beatSeconds, since = fract(beat) * beatSeconds, strong = mod(floor(beat), 4.0) < 0.5 ? 1.0 : 0.65;
  float force = strong * exp(-since * 7.5) * smoothstep(0.0, 0.02, since);
  return uIntensity * 0.055 * force * vec2(wander(1.0, seconds * 15.0), wander(2.0, seconds * 15.0));
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec2 middle = pictureSize() * 0.5, jolt = joltAt(uTime), way = jolt - joltAt(uTime - 0.022);
  vec2 from = (place - middle) / (1.0 + length(jolt) * 1.6) + middle + jolt;
  vec3 made = vec3(0.0); float shift = randomAt(vec2(at));
  for (float step = 0.0; step < 5.0; step++) {
    vec2 late = from - way * (step + shift) / 5.0;
    made += vec3(mirroredAt(late - way * 0.4).r, mirroredAt(late).g, mirroredAt(late + way * 0.4).b) / 5.0;
  }
  imageStore(outputImage, at, vec4(made, color.a));
}
