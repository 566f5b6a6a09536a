// An old screen is switched off: a line, a dot, nothing.
#define seconds 0.5
vec4 animate(vec2 uv) {
  float flat_ = smoothstep(0.0, 0.55, time), thin = smoothstep(0.5, 0.95, time);
  vec2 size = vec2(1.0 - 0.995 * thin * thin, 1.0 - 0.993 * pow(flat_, 1.4)), at = (uv - 0.5) / size;
  stray(flat_);
  vec4 c = getVideoColor(at + 0.5);
  c.rgb = mix(c.rgb, vec3(c.a), 0.9 * flat_ * flat_);
  vec2 away = max(abs(uv - 0.5) - size * 0.5, 0.0) * vec2(ratio, 1.0);
  float glow = flat_ * flat_ * 0.8 * exp(-length(away) * 42.0) * (1.0 - c.a);
  return (c + vec4(0.75, 0.87, 1.0, 1.0) * glow) * (1.0 - smoothstep(0.86, 1.0, time));
}
