// Specks and scratches of a print that lay around.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
#define sampleZoom 2.0
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec3 made = mix(color.rgb, vec3(0.5, 0.47, 0.42), 0.08);
  for (float layer = 0.0; layer < 3.0; layer++) {
    vec2 cells = place * (9.0 + 7.0 * layer) + layer * 17.3;
    vec2 spot = vec2(randomAt(cells + 3.0), randomAt(cells + 5.0)) * 0.6 + 0.2;
    float size = 0.02 + 0.07 * pow(randomAt(cells + 7.0), 4.0);
    vec2 away = (fract(cells) - spot) * vec2(1.0, 0.5 + randomAt(cells + 9.0));
    float speck = 1.0 - smoothstep(size * 0.5, size, length(away) + 0.02 * noiseAt(place * 300.0));
    made = mix(made, vec3(0.95, 0.93, 0.88), 0.75 * speck * step(0.45, randomAt(cells)));
  }
  float line = place.x * 26.0 + 0.12 * noiseAt(vec2(place.y * 3.0, floor(place.x * 26.0)));
  float scratch = 1.0 - smoothstep(0.01, 0.035, abs(fract(line) - 0.5));
  scratch *= step(0.82, randomAt(vec2(line, 2.0))) * smoothstep(0.55, 0.95, noiseAt(vec2(line, place.y * 5.0)));
  made += 0.2 * scratch;
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
