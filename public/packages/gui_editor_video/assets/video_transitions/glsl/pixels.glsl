// Squares double and double again up to the cut, then halve.
#define seconds 0.6
vec4 transition(vec2 uv) {
  float most = 1.0 - abs(2.0 * progress - 1.0);
  vec2 size = vec2(1.0, ratio) / (ratio > 1.0 ? ratio : 1.0) * 0.0016 * exp2(ceil(most * 6.0));
  vec2 p = (floor((uv - 0.5) / size) + 0.5) * size + 0.5;
  return mix(getFromColor(p), getToColor(p), smoothstep(0.4, 0.6, progress));
}
