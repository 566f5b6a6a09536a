// The sun stands just outside of the upper corner.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec2 away = place + vec2(0.08, 0.12);
  float turn = atan(away.y, away.x);
  float beams = 0.15 + 0.6 * smoothstep(0.25, 0.85, noiseAt(vec2(turn * 11.0, 1.0))) + 0.25 * noiseAt(vec2(turn * 27.0, 5.0));
  float reach = pow(clamp(1.3 - length(away), 0.0, 1.0), 1.3);
  vec3 base = color.rgb * (1.0 - 0.18 * reach);
  vec3 made = 1.0 - (1.0 - base) * (1.0 - vec3(1.0, 0.8, 0.5) * beams * reach * 0.95);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
