// The left half moves up, the right half down, and the next clip follows both.
vec4 transition(vec2 uv) {
  float side = uv.x < 0.5 ? 1.0 : -1.0;
  float now = rushing(progress), before = rushing(max(progress - 0.035, 0.0)), shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 12.0; n++) {
    vec2 p = uv - vec2(0.0, side * mix(now, before, (n + shift) / 12.0));
    sum += abs(p.y - 0.5) < 0.5 ? getFromColor(p) : getToColor(p + vec2(0.0, side));
  }
  // The slit lies in shadow while it is open.
  return vec4(sum.rgb / 12.0 * (1.0 - 0.5 * sin(3.14159 * now) * exp(-abs(uv.x - 0.5) * ratio * 60.0)), 1.0);
}
