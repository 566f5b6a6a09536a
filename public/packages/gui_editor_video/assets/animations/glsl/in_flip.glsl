// Turns its face to us like a card.
#define seconds 0.6
vec4 animate(vec2 uv) {
  float left = 1.0 - spring(time, 3.0), angle = 1.57 * left;
  stray(left);
  vec2 at = leaning((uv - 0.5).yx / (1.0 - 0.2 * left), angle).yx;
  vec4 c = getVideoColor(at + 0.5);
  // A gleam runs over it while it turns.
  float gleam = 0.5 * left * hill((at.x - 0.9 + 2.2 * left) * 5.0);
  return vec4(c.rgb * (1.0 - 0.5 * max(left, 0.0)) + gleam * c.a, c.a);
}
