// A hole with a glowing, charred rim eats its way out from below the middle.
#define seconds 1.2
float hill(float x) { return exp(-x * x); }
vec4 transition(vec2 uv) {
  vec2 q = uv * vec2(ratio, 1.0), start = vec2(ratio * 0.5, 0.35);
  float rough = 0.6 * noiseAt(q * 4.0) + 0.3 * noiseAt(q * 11.0) + 0.1 * noiseAt(q * 27.0) - 0.5;
  float burnt = progress * 1.4 - 0.16 - distance(q, start) / length(vec2(ratio * 0.5, 0.65)) - 0.42 * rough;
  vec3 film = getFromColor(uv).rgb * (1.0 - 0.92 * smoothstep(-0.16, -0.01, burnt));
  film += vec3(1.3, 0.55, 0.1) * hill(burnt / 0.012) + vec3(0.4, 0.1, 0.01) * hill((burnt + 0.02) / 0.05);
  return mix(vec4(film, 1.0), getToColor(uv), smoothstep(0.0, 0.008, burnt));
}
