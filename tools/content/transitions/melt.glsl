// The first clip runs down like wet paint, each streak at its own time.
vec4 transition(vec2 uv) {
  float x = uv.x * ratio / max(ratio, 1.0) * 7.0;
  float streak = 0.75 * noiseAt(vec2(x, 3.0)) + 0.25 * noiseAt(vec2(x * 2.7, 7.0));
  float run = max(progress * 1.7 - 0.9 * streak, 0.0), drop = 1.5 * run * run;
  // Paint that runs pulls long what hangs on it.
  vec2 p = vec2(uv.x, 1.0 - (1.0 - uv.y - drop) / (1.0 + 2.5 * drop));
  float deep = 1.0 - uv.y - drop, edge = fwidth(deep);
  vec3 next = getToColor(uv).rgb * (1.0 - 0.5 * exp(min(deep, 0.0) * 18.0) * (1.0 - progress));
  vec3 paint = getFromColor(p).rgb;
  paint += 0.3 * exp(-pow((deep - 0.02) * 70.0, 2.0)) * smoothstep(0.0, 0.05, drop);
  return vec4(mix(next, paint, smoothstep(-edge, edge, deep)), 1.0);
}
