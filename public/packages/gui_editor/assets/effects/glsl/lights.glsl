// Lamps of a city, far out of focus.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  // Lamps show on nothing white.
  vec3 made = color.rgb * (1.0 - 0.16 * smoothstep(0.55, 1.0, lightOf(color.rgb)));
  float height = place.y * float(max(imageSize(inputImage).x, imageSize(inputImage).y)) / float(imageSize(inputImage).y);
  for (float layer = 0.0; layer < 3.0; layer++) {
    vec2 cells = place * (5.0 + 2.5 * layer) + layer * 9.7;
    for (int side = 0; side < 9; side++) {
      vec2 cell = floor(cells) + vec2(side % 3 - 1, side / 3 - 1);
      vec2 middle = cell + vec2(randomAt(cell + 2.0), randomAt(cell + 4.0));
      float size = 0.25 + 0.3 * randomAt(cell + 6.0);
      float away = length(cells - middle) / size;
      float disc = (1.0 - smoothstep(0.93, 1.0, away)) * (0.6 + 0.4 * smoothstep(0.6, 0.95, away));
      vec3 lamp = mix(vec3(1.0, 0.62, 0.25), vec3(1.0, 0.36, 0.5), randomAt(cell + 8.0));
      float strength = 0.5 * step(0.62, randomAt(cell)) * (1.0 - smoothstep(0.15, 0.75, height));
      made = 1.0 - (1.0 - made) * (1.0 - lamp * disc * strength);
    }
  }
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
