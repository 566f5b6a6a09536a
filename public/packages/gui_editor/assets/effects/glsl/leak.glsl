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
  float wave = noiseAt(share * vec2(1.2, 1.7) + 4.0);
  // From the lower left corner upwards, and a little at the right.
  float near = share.x * 3.2 + (1.0 - share.y) * 1.1 - 1.1 * wave;
  float left = exp(-max(near, 0.0) * 1.5) * smoothstep(-0.5, 0.5, near + 0.75);
  float right = exp(-((1.0 - share.x) * 7.0 + share.y * 2.2));
  vec3 light = left * mix(vec3(0.8, 0.13, 0.06), vec3(1.0, 0.72, 0.34), left * left) + 0.8 * right * vec3(0.9, 0.24, 0.3);
  vec3 made = 1.0 - (1.0 - color.rgb) * (1.0 - 0.88 * light);
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
