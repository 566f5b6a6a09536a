// Tips over backwards on its lower edge.
#define seconds 0.5
vec4 animate(vec2 uv) {
  float angle = 1.57 * launch(time);
  stray(angle);
  vec2 at = leaning(vec2(uv.x - 0.5, uv.y), angle);
  vec4 c = getVideoColor(vec2(at.x + 0.5, at.y));
  return vec4(c.rgb * (1.0 - 0.6 * max(angle, 0.0) / 1.57), c.a) * (1.0 - smoothstep(0.9, 1.0, time));
}
