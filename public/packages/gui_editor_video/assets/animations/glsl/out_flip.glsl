// Turns away like a card.
#define seconds 0.5
vec4 animate(vec2 uv) {
  float gone = launch(time);
  stray(gone);
  vec2 at = leaning((uv - 0.5).yx / (1.0 - 0.2 * gone), -1.57 * gone).yx;
  vec4 c = getVideoColor(at + 0.5);
  return vec4(c.rgb * (1.0 - 0.5 * max(gone, 0.0)), c.a) * step(time, 0.999);
}
