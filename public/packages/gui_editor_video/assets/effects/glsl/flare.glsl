// A lamp or the sun sends a streak and rings of light through the lens.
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
  vec2 size = pictureSize();
  vec2 lamp = size * vec2(0.86, 0.09) + 0.005 * vec2(wander(8.0, uTime * 0.9), wander(9.0, uTime * 0.8));
  vec2 away = place - lamp, axis = size * 0.5 - lamp;
  float strength = 0.92 + 0.08 * wander(1.0, uTime * 4.0);
  vec3 light = vec3(0.25, 0.5, 1.0) * exp(-abs(away.y) * 190.0) * exp(-abs(away.x) * 2.6) * 0.85;
  light += vec3(1.0, 0.75, 0.5) * (0.6 * exp(-length(away) * 9.0) + 0.3 * exp(-length(away) * 2.6));
  float turn = atan(away.y, away.x) + 0.12 * wander(2.0, uTime * 0.7), spikes = noiseAt(vec2((turn + 3.2) * 7.0, uTime * 0.5));
  light += vec3(1.0, 0.85, 0.65) * exp(-length(away) * 6.0) * 0.5 * spikes * spikes;
  for (float ghost = 0.0; ghost < 6.0; ghost++) {
    vec2 middle = lamp + axis * (0.55 + 0.36 * ghost + 0.03 * wander(ghost + 3.0, uTime * 0.6));
    float radius = 0.02 + 0.055 * randomAt(vec2(ghost, 3.0)), ring = length(place - middle) / radius;
    vec3 tint = 0.5 + 0.5 * cos(ghost * 1.7 + vec3(0.0, 2.1, 4.2) + ring * 0.6);
    light += 0.24 * tint * (1.0 - smoothstep(0.9, 1.0, ring)) * (0.45 + 0.55 * smoothstep(0.5, 0.95, ring));
  }
  vec3 made = shineOn(color.rgb * 0.94, light * strength);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
