// Light that fell into the camera from the side.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec2 size = vec2(imageSize(inputImage)) / float(max(imageSize(inputImage).x, imageSize(inputImage).y));
  vec2 share = place / size;
  float wave = 0.22 * noiseAt(share * vec2(1.5, 2.2) + 4.0) + 0.08 * noiseAt(share * 5.0);
  float left = pow(clamp(1.0 - share.x * 1.9 + wave, 0.0, 1.0), 2.0);
  float right = pow(clamp(1.0 - (1.0 - share.x) * 3.4 + wave - 0.3 * share.y, 0.0, 1.0), 2.0);
  vec3 light = left * mix(vec3(0.85, 0.16, 0.08), vec3(1.0, 0.62, 0.22), left) + right * vec3(0.75, 0.2, 0.34);
  vec3 made = 1.0 - (1.0 - color.rgb) * (1.0 - min(light, 0.92));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
