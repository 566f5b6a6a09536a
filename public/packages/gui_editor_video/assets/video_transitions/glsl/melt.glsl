// The next clip runs down over the first like wet paint, in drips of their own length.
#define seconds 1.1
// How far down the paint is.
float frontAt(float x, float now) {
  float down = -0.08 + 1.16 * now * now, far = smoothstep(0.0, 0.5, now);
  for (float wide = 4.0; wide < 8.0; wide += 3.0) {
    float cell = floor(x * wide), own = randomAt(vec2(cell, wide));
    float side = (fract(x * wide) - 0.5) / (0.17 + 0.1 * own), square = side * side;
    down += far * 0.42 * own * own / (1.0 + square * square);
  }
  return down;
}
vec4 transition(vec2 uv) {
  float x = uv.x * ratio / min(ratio, 1.0), left = 1.0 - progress, wet = min(left * 4.0, 1.0), edge = fwidth(uv.y);
  float slope = (frontAt(x + 0.003, progress) - frontAt(x - 0.003, progress)) / 0.006;
  // As far from the rim as it looks, also where that is steep.
  float thick = (frontAt(x, progress) - 1.0 + uv.y) / sqrt(1.0 + slope * slope);
  float rim = exp(-max(thick, 0.0) * 45.0) * wet;
  vec3 paint = getToColor(uv - vec2(0.0, 0.1 * left * left + 0.03 * rim)).rgb * (1.0 - 0.3 * rim);
  float gleam = (thick - 0.014) * 170.0;
  paint += 0.45 * wet * exp(-gleam * gleam) * (1.0 - smoothstep(-2.0, 0.5, slope));
  vec3 below = getFromColor(uv).rgb * (1.0 - 0.45 * exp(min(thick, 0.0) * 40.0) * smoothstep(0.0, 0.15, progress));
  return vec4(mix(below, paint, smoothstep(-edge, edge, thick)), 1.0);
}
