// The signal breaks for moments: blocks jump and colours part.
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
  // Breaks come in bursts; between them the film rests.
  float tick = floor(uTime * 12.0), window = floor(uTime * 1.6);
  float since = fract(uTime * 1.6), burst = step(0.35, randomAt(vec2(window, 1.0))) * smoothstep(0.0, 0.08, since) * (1.0 - smoothstep(0.35, 0.55, since));
  float force = burst * (0.5 + 0.5 * randomAt(vec2(tick, 2.0))) * uIntensity;
  vec2 from = place;
  for (float size = 0.0; size < 3.0; size++) {
    vec2 block = floor(place * vec2(2.0 + 3.0 * size, 9.0 + 14.0 * size) + randomAt(vec2(tick, size)) * 9.0);
    float jump = step(0.74 + 0.05 * size, randomAt(block + tick * 3.7));
    from.x += jump * force * 0.16 * (randomAt(block + tick * 1.9 + 5.0) - 0.5);
  }
  float part = force * (0.012 + 0.03 * step(0.8, randomAt(vec2(floor(place.y * 26.0), tick)))) + 0.0012 * uIntensity;
  vec3 made = vec3(mirroredAt(from + vec2(part, 0.0)).r, mirroredAt(from).g, mirroredAt(from - vec2(part, 0.0)).b);
  vec2 square = floor(place * vec2(14.0, 22.0));
  if (force > 0.15 && randomAt(square + tick * 5.1) > 0.972) made = loadAt((floor(from * 40.0) + 0.5) / 40.0).rgb * 1.1;
  made *= 1.0 - force * 0.22 * step(0.5, fract(place.y * 170.0));
  imageStore(outputImage, at, vec4(clamp(made, 0.0, 1.0), color.a));
}
