// The camera turns about itself, ever faster, and comes to rest in the next clip.
#define seconds 0.7
vec4 spunAt(vec2 uv, float t) {
  float now = rushing(t), angle = 3.14159265 * (t < 0.5 ? now : now - 1.0);
  vec2 away = (uv - 0.5) * vec2(ratio, 1.0) / (1.0 + 0.6 * sin(3.14159265 * now));
  vec2 p = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * away / vec2(ratio, 1.0) + 0.5;
  return t < 0.5 ? getFromColor(p) : getToColor(p);
}
vec4 transition(vec2 uv) {
  vec4 sum = vec4(0.0); float shift = randomAt(gl_FragCoord.xy);
  for (float n = 0.0; n < 14.0; n++) sum += spunAt(uv, max(progress - 0.045 * (n + shift) / 14.0, 0.0));
  return sum / 14.0;
}
