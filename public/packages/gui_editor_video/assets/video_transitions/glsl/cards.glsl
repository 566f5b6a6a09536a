// The next clip slides over the first like a card, which steps back into the dark.
#define seconds 0.6
vec4 transition(vec2 uv) {
  float left = 1.0 - smoothstep(0.0, 1.0, progress), now = 1.0 - left * left, corner = 0.05 * sin(3.14159 * pow(progress, 0.5)), edge = fwidth(uv.y);
  vec2 behind = (uv - 0.5) / (1.0 - 0.12 * now) + 0.5, front = uv + vec2(0.0, 1.0 - now);
  vec3 c = getFromColor(behind).rgb * (1.0 - 0.75 * now) * (1.0 - smoothstep(-edge, edge, cardAt(behind, corner)));
  float away = cardAt(front, corner);
  c *= 1.0 - 0.6 * exp(-max(away, 0.0) * 14.0);
  return vec4(mix(getToColor(front).rgb, c, smoothstep(-edge, edge, away)), 1.0);
}
