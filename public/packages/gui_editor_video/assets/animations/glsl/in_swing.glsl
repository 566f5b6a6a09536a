// Hangs from its upper edge and swings until it rests.
#define seconds 0.8
vec4 animate(vec2 uv) {
  float angle = 1.5 * pow(1.0 - time, 2.0) * cos(8.5 * time);
  stray(abs(angle));
  vec2 at = leaning(vec2(uv.x - 0.5, 1.0 - uv.y), angle);
  vec4 c = getVideoColor(vec2(at.x + 0.5, 1.0 - at.y));
  return vec4(c.rgb * (1.0 - 0.35 * abs(sin(angle))), c.a) * smoothstep(0.0, 0.1, time);
}
