// Drawn in lines that swell where the picture is dark.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
#define sampleZoom 2.5
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float around = lightOf(softLoad(at).rgb);
  // Dark faces need their features more than their shade.
  float dark = 1.0 - clamp(0.08 + 0.92 * sqrt(around) * around / (around + 0.02) + 1.6 * (lightOf(color.rgb) - around), 0.0, 1.0);
  vec2 wave = place + 0.006 * sin(place.yx * 21.0);
  float first = abs(fract(dot(wave, vec2(112.0, 112.0))) - 0.5) * 2.0;
  float second = abs(fract(dot(wave, vec2(112.0, -112.0))) - 0.5) * 2.0;
  float lines = smoothstep(-0.22, 0.22, dark * 0.95 - first) + smoothstep(-0.22, 0.22, dark * 1.5 - 0.85 - second);
  vec3 made = mix(vec3(0.96, 0.93, 0.85), vec3(0.13, 0.14, 0.2), clamp(lines, 0.0, 1.0));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
