// A heart pops up, beats once, and opens.
#define seconds 1
vec4 transition(vec2 uv) {
  float beat = 1.0 - exp(-9.0 * progress) * cos(16.0 * progress), open = max(progress - 0.38, 0.0) / 0.62;
  float size = 0.17 * beat + 2.2 * open * open * open * open;
  vec2 o = (uv - vec2(0.5, 0.6 - 0.12 * size)) * vec2(ratio, 1.0) / (1.35 * size), square = o * o;
  float a = square.x + square.y - 0.3, shape = a * a * a - square.x * square.y * o.y, edge = fwidth(shape);
  float inside = 1.0 - smoothstep(-edge, edge, shape);
  // Its edge throws a soft shadow on the first clip.
  float shade = 0.35 * (1.0 - open) * exp(-max(shape, 0.0) * 26.0) * smoothstep(0.0, 0.1, progress);
  return vec4(mix(getFromColor(uv).rgb * (1.0 - shade), getToColor((uv - 0.5) / (1.0 + 0.15 * (1.0 - open) * (1.0 - open)) + 0.5).rgb, inside), 1.0);
}
