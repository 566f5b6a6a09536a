// The next clip opens as a circle, while the first one comes nearer.
#define seconds 0.7
vec4 transition(vec2 uv) {
  float now = mix(progress * progress, smoothstep(0.0, 1.0, progress), 0.6), edge = 1.5 * fwidth(uv.y);
  float away = length((uv - 0.5) * vec2(ratio, 1.0)) - now * (0.5 * length(vec2(ratio, 1.0)) + edge);
  vec3 leaving = getFromColor((uv - 0.5) / (1.0 + 0.3 * now) + 0.5).rgb * (1.0 - 0.45 * smoothstep(0.0, 0.1, now) * exp(-max(away, 0.0) * 9.0));
  vec3 coming = getToColor((uv - 0.5) / (1.0 + 0.2 * (1.0 - now) * (1.0 - now)) + 0.5).rgb;
  return vec4(mix(coming, leaving, smoothstep(-edge, edge, away)), 1.0);
}
