// Fog rolls in, hides the first clip, and clears over the next.
#define seconds 1.3
float cloudAt(vec2 p) { return 0.57 * noiseAt(p) + 0.28 * noiseAt(p * 2.1 + 5.2) + 0.15 * noiseAt(p * 4.3 + 9.1); }
vec4 transition(vec2 uv) {
  vec2 p = uv * vec2(ratio, 1.0) * vec2(2.2, 3.6) + vec2(1.6 * progress, 0.0);
  float cloud = cloudAt(p + 1.8 * cloudAt(p * 0.8 + vec2(0.0, progress)));
  float thick = smoothstep(0.0, 0.7, 1.65 * sin(3.14159265 * progress) - 0.35 - 1.2 * cloud);
  vec3 c = mix(getFromColor(uv), getToColor(uv), smoothstep(0.4, 0.6, progress + 0.25 * (cloud - 0.5))).rgb;
  return vec4(mix(c, vec3(0.84, 0.87, 0.9) * (0.66 + 0.5 * cloud), 0.94 * thick), 1.0);
}
