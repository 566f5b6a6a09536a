// The first clip is a sheet of paper that rolls up from its right edge.
#define seconds 1.1
vec4 transition(vec2 uv) {
  const float round_ = 0.11, pi = 3.14159265;
  vec2 way = normalize(vec2(1.0, -0.22)), p = uv * vec2(ratio, 1.0);
  float whole = dot(vec2(ratio, 0.0), way), first = dot(vec2(0.0, 1.0), way), now = mix(progress, smoothstep(0.0, 1.0, progress), 0.4);
  // So far right of the roll's middle this pixel lies.
  float x = dot(p, way) - mix(whole, first - round_, now), edge = fwidth(p.y);
  vec3 below = getToColor(uv).rgb * (1.0 - 0.55 * exp(-max(x - round_, 0.0) * 11.0) * (1.0 - now));
  vec3 c = x > round_ ? below : getFromColor(uv).rgb;
  float angle = asin(clamp(x / round_, -1.0, 1.0));
  // The sheet's front where it begins to rise, then its back, which lies on top.
  vec2 rising = (p + way * (angle * round_ - x)) / vec2(ratio, 1.0);
  if (x > 0.0 && x <= round_) c = all(lessThan(abs(rising - 0.5), vec2(0.5))) ? getFromColor(rising).rgb * (1.0 - 0.35 * x / round_) : below;
  vec2 back = (p + way * (x > 0.0 ? (pi - angle) * round_ - x : pi * round_ - 2.0 * x)) / vec2(ratio, 1.0);
  vec2 inside = (0.5 - abs(back - 0.5)) * vec2(ratio, 1.0);
  float paper = smoothstep(-edge, edge, min(inside.x, inside.y)) * (1.0 - smoothstep(round_ - edge, round_, x));
  float light = x > 0.0 ? 0.72 + 0.28 * cos(angle) : 1.0 - 0.1 * smoothstep(0.0, 0.3, -x);
  if (x < 0.0) c *= 1.0 - 0.4 * exp(min(min(inside.x, inside.y), 0.0) * 22.0) * step(min(inside.x, inside.y), 0.0);
  return vec4(mix(c, mix(getFromColor(back).rgb, vec3(0.95, 0.94, 0.92), 0.82) * light, paper), 1.0);
}
