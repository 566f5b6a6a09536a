// Both clips step back a little and pass by like photos on a phone.
#define seconds 0.8
vec4 transition(vec2 uv) {
  float back = smoothstep(0.0, 0.3, progress) * (1.0 - smoothstep(0.7, 1.0, progress)), edge = fwidth(uv.y);
  float share = clamp((progress - 0.12) / 0.76, 0.0, 1.0), way = share * share * share * (share * (6.0 * share - 15.0) + 10.0);
  vec2 p = (uv - 0.5) * (1.0 + 0.22 * back) + vec2(0.5 + 1.08 * way, 0.5);
  // Behind them both lie dark and far out of focus.
  vec3 dark = vec3(0.0); float turn = 6.28 * randomAt(gl_FragCoord.xy);
  for (float n = 0.0; n < 8.0; n++) {
    vec2 at = uv + 0.16 * sqrt((n + 0.5) / 8.0) * vec2(cos(n * 2.4 + turn), sin(n * 2.4 + turn) * ratio);
    dark += mix(getFromColor(at), getToColor(at), way).rgb / 8.0;
  }
  vec2 next = p - vec2(1.08, 0.0);
  float corner = 0.035 * back;
  vec3 c = mix(getFromColor(p).rgb, dark * 0.3, smoothstep(-edge, edge, cardAt(p, corner)));
  return vec4(mix(getToColor(next).rgb, c, smoothstep(-edge, edge, cardAt(next, corner))), 1.0);
}
