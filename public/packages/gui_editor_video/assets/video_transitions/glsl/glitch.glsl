// The signal breaks: strips slip aside, colours part, and more and more of them already show the next clip.
#define seconds 0.5
vec4 transition(vec2 uv) {
  float tick = floor(progress * 10.0), most = 1.0 - abs(2.0 * progress - 1.0), slip = 0.0, next = progress;
  for (float size = 6.0; size < 30.0; size *= 2.7) {
    vec2 strip = vec2(floor(uv.y * size + 7.0 * randomAt(vec2(tick, size))), tick + 40.0 * size);
    if (randomAt(strip) > 0.25 + 0.5 * most) continue;
    slip += (randomAt(strip + 100.0) - 0.5) * 0.4 * most * most / sqrt(size * 0.2);
    next += (randomAt(strip + 200.0) - 0.5) * 0.7 * most;
  }
  vec2 p = uv + vec2(slip, 0.0), apart = vec2((0.012 + 0.25 * abs(slip)) * most, 0.0);
  vec3 c;
  for (int n = 0; n < 3; n++) c[n] = (next > 0.5 ? getToColor(p + apart * float(n - 1)) : getFromColor(p + apart * float(n - 1)))[n];
  return vec4(c * (1.0 + 0.12 * most * sin(uv.y * 700.0)), 1.0);
}
