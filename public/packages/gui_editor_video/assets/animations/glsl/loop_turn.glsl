// Turns once around itself, as on a string.
#define seconds 1.4
vec4 animate(vec2 uv) {
  float share = time * time * time * (time * (6.0 * time - 15.0) + 10.0), angle = 6.28319 * share;
  if (time <= 0.0 || time >= 1.0) return getVideoColor(uv);
  stray(abs(sin(angle * 0.5)));
  vec2 at = leaning((uv - 0.5).yx, angle).yx;
  vec4 c = getVideoColor(at + 0.5);
  float gleam = 0.45 * pow(abs(sin(angle)), 3.0) * hill((at.x + 1.2 - 2.4 * share) * 3.0);
  return vec4(min(c.rgb * (0.6 + 0.4 * abs(cos(angle))) + gleam * c.a, c.a), c.a);
}
