// Now and then the camera whips round and lands on the same picture.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
uniform float uTime;
float wayAt(float seconds) {
  float turn = beatSeconds * 4.0, since = fract(seconds / turn) * turn - turn + 0.5;
  float share = clamp(since / 0.5, 0.0, 1.0), far = share < 0.5 ? 8.0 * pow(share, 4.0) : 1.0 - 8.0 * pow(1.0 - share, 4.0);
  return (floor(seconds / turn) + far) * 2.0;
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  // Two mirrored widths further stands the same picture again.
  float width = pictureSize().x, now = wayAt(uTime), smear = now - wayAt(uTime - 0.022);
  vec3 made = color.rgb;
  if (abs(smear) > 0.0005) {
    made = vec3(0.0);
    float shift = randomAt(vec2(at));
    for (float step = 0.0; step < 16.0; step++)
      made += mirroredAt(place + vec2((fract(now * 0.5) * 2.0 - smear * (step + shift) / 16.0) * width, 0.0)).rgb / 16.0;
  }
  imageStore(outputImage, at, vec4(mix(color.rgb, made, uIntensity), color.a));
}
