// A warm, uneven band of light crosses the picture; the clips change while it is brightest.
#define seconds 1.2
vec4 transition(vec2 uv) {
  vec3 c = mix(getFromColor(uv), getToColor(uv), smoothstep(0.35, 0.65, progress)).rgb;
  float strength = sin(3.14159265 * progress), x = uv.x - 1.6 * progress + 0.3 + 0.25 * (uv.y - 0.5);
  float band = exp(-7.0 * x * x) * (0.35 + 0.6 * noiseAt(vec2(uv.y * 2.0 + progress * 3.0, progress * 2.0)));
  band = strength * (band + 0.4 * noiseAt(uv * 1.3 + progress * 2.0));
  vec3 light = vec3(1.0, 0.42, 0.14) * band + vec3(0.7, 0.6, 0.4) * pow(band, 3.0);
  return vec4(1.0 - (1.0 - c) * (1.0 - clamp(light, 0.0, 1.0)), 1.0);
}
