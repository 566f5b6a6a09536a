// Large squares, as in an old game.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
vec3 squareAt(vec2 cell) {
  vec3 sum = vec3(0.0);
  for (int part = 0; part < 16; part++) sum += loadAt((cell + (vec2(part % 4, part / 4) + 0.5) / 4.0) / 72.0).rgb;
  return sum / 16.0;
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  // A pixel on the border of two squares shows half of each.
  float quarter = 0.25 / float(max(imageSize(inputImage).x, imageSize(inputImage).y));
  vec3 made = vec3(0.0);
  for (int corner = 0; corner < 4; corner++)
    made += squareAt(floor((place + (vec2(corner % 2, corner / 2) * 2.0 - 1.0) * quarter) * 72.0)) / 4.0;
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
