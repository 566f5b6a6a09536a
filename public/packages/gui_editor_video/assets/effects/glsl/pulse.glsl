// The picture leaps towards us with each beat and smears from its middle.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
uniform float uTime;
float nearAt(float seconds) {
  float beat = seconds / beatSeconds, since = fract(beat) * beatSeconds;
  return 1.0 + 0.2 * uIntensity * smoothstep(0.0, 0.05, since) * exp(-since * 8.0);
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec2 middle = pictureSize() * 0.5, away = place - middle;
  float near = nearAt(uTime), smear = abs(near - nearAt(uTime - 0.025)) * 1.2 + (near - 1.0) * 0.25;
  vec3 made = vec3(0.0);
  float shift = randomAt(vec2(at));
  for (float step = 0.0; step < 9.0; step++) {
    float far = (step + shift) / 9.0;
    made += loadAt(middle + away / (near + smear * far)).rgb / 9.0;
  }
  imageStore(outputImage, at, vec4(made * (1.0 + 0.5 * (near - 1.0)), color.a));
}
