// The next clip breaks through twice before it stays, each time a little nearer.
#define seconds 0.9
vec4 transition(vec2 uv) {
  bool next = (progress > 0.3 && progress < 0.42) || (progress > 0.6 && progress < 0.76) || progress > 0.86;
  float start = progress > 0.86 ? 0.86 : progress > 0.76 ? 0.76 : progress > 0.6 ? 0.6 : progress > 0.42 ? 0.42 : progress > 0.3 ? 0.3 : -1.0;
  float hit = exp(-(progress - start) * 26.0) * (1.0 - smoothstep(0.95, 1.0, progress));
  vec2 away = (uv - 0.5) / (1.0 + 0.1 * hit), part = away * 0.05 * hit;
  vec3 c;
  for (int n = 0; n < 3; n++) {
    vec2 p = 0.5 + away + part * float(n - 1);
    c[n] = (next ? getToColor(p) : getFromColor(p))[n];
  }
  return vec4(c * (1.0 + 0.35 * hit), 1.0);
}
