// The first clip is pulled long to the left until it gives way, and the next one shrinks into its shape.
#define seconds 0.6
vec4 stretchedAt(vec2 uv, float t) {
  float far = 1.0 - abs(2.0 * t - 1.0), longer = 1.0 + 3.5 * far * far * far;
  return t < 0.5 ? getFromColor(vec2(1.0 - (1.0 - uv.x) / longer, uv.y)) : getToColor(vec2(uv.x / longer, uv.y));
}
vec4 transition(vec2 uv) {
  vec4 sum = vec4(0.0); float shift = randomAt(gl_FragCoord.xy);
  for (float n = 0.0; n < 12.0; n++) sum += stretchedAt(uv, max(progress - 0.07 * (1.0 - progress) * (n + shift) / 12.0, 0.0));
  return sum / 12.0;
}
