// Few flat colours with dark outlines.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec3 sum = vec3(0.0);
  for (int side = 0; side < 9; side++) sum += loadAt(place + vec2(side % 3 - 1, side / 3 - 1) * 0.0014).rgb;
  vec3 flatColor = sum / 9.0;
  float light = lightOf(flatColor);
  float steps = light * 5.0;
  float level = (floor(steps) + smoothstep(0.35, 0.65, fract(steps))) / 5.0;
  vec3 made = mix(vec3(level), flatColor * (level + 0.04) / (light + 0.04), 1.2);
  float edge = lightOf(softLoad(at).rgb) - light;
  made *= 1.0 - 0.75 * smoothstep(0.07, 0.2, edge);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
