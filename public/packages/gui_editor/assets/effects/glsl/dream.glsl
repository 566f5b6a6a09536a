// A soft lens: the sharp picture and a blurred one above each other.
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
  vec3 shine = 1.0 - (1.0 - color.rgb) * (1.0 - soft * 0.45);
  vec3 made = mix(mix(color.rgb, soft, 0.35), shine, 0.45) * 0.97 + 0.02;
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
