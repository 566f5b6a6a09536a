// Bright edges glow red, as on film without a dark back.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec3 soft = softLoad(at).rgb;
  float around = lightOf(soft);
  float glow = smoothstep(0.15, 0.7, around) * smoothstep(0.0, 0.22, around - 0.9 * lightOf(color.rgb));
  vec3 made = 1.0 - (1.0 - color.rgb) * (1.0 - glow * vec3(0.9, 0.24, 0.06));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
