// Red, green and blue change clips one after the other.
#define seconds 0.6
vec3 pushedAt(vec2 uv, float late) {
  float t = clamp((progress - late) / 0.84, 0.0, 1.0), now = rushing(t), before = rushing(max(t - 0.04, 0.0)), shift = randomAt(gl_FragCoord.xy);
  vec3 sum = vec3(0.0);
  for (float n = 0.0; n < 6.0; n++) {
    vec2 p = uv + vec2(mix(now, before, (n + shift) / 6.0), 0.0);
    sum += (p.x < 1.0 ? getFromColor(p) : getToColor(p - vec2(1.0, 0.0))).rgb;
  }
  return sum / 6.0;
}
vec4 transition(vec2 uv) { return vec4(pushedAt(uv, 0.0).r, pushedAt(uv, 0.08).g, pushedAt(uv, 0.16).b, 1.0); }
