// Jolts grow up to the cut and fade after it; red and blue lag behind.
#define seconds 0.5
vec4 transition(vec2 uv) {
  float force = pow(1.0 - abs(2.0 * progress - 1.0), 2.0);
  vec2 jolt = vec2(sin(progress * 61.0), cos(progress * 47.0)) * 0.06 * force;
  vec2 p = (uv - 0.5) / (1.0 + 0.25 * force) + 0.5 + jolt, lag = jolt * 0.35;
  return progress < 0.5
    ? vec4(getFromColor(p + lag).r, getFromColor(p).g, getFromColor(p - lag).b, 1.0)
    : vec4(getToColor(p + lag).r, getToColor(p).g, getToColor(p - lag).b, 1.0);
}
