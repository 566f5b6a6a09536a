// Red, green and blue swing apart and find together again.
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
  float beat = uTime / beatSeconds, since = fract(beat) * beatSeconds;
  float far = uIntensity * (0.004 + 0.03 * exp(-since * 5.0) * smoothstep(0.0, 0.05, since));
  float angle = 3.0 * wander(1.0, uTime * 0.5) + floor(beat) * 2.4;
  vec2 way = far * vec2(cos(angle), 0.6 * sin(angle));
  vec3 made = vec3(0.0);
  for (float step = 0.0; step < 5.0; step++) {
    float share = 0.55 + 0.45 * step / 4.0;
    made += vec3(mirroredAt(place + way * share).r, 0.0, mirroredAt(place - way * share).b) / 5.0;
  }
  made.g = mirroredAt(place + way.yx * 0.15).g;
  imageStore(outputImage, at, vec4(made, color.a));
}
