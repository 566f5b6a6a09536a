// One nail gives way: the first clip swings round the other and drops out of the picture.
#define seconds 0.9
vec4 transition(vec2 uv) {
  float angle = 1.9 * progress * progress * (1.0 + 0.12 * sin(12.0 * progress)), fall = max(progress - 0.45, 0.0) / 0.55;
  vec2 away = (uv - vec2(0.0, 1.0 - 1.9 * fall * fall)) * vec2(ratio, 1.0);
  vec2 p = mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * away / vec2(ratio, 1.0) + vec2(0.0, 1.0);
  vec2 out_ = (abs(p - 0.5) - 0.5) * vec2(ratio, 1.0);
  float far = max(out_.x, out_.y), edge = fwidth(uv.y);
  vec3 behind = getToColor((uv - 0.5) * (1.0 - 0.08 * (1.0 - progress) * smoothstep(0.0, 0.1, progress)) + 0.5).rgb;
  behind *= 1.0 - 0.55 * exp(-max(far, 0.0) * 9.0) * (1.0 - progress);
  return vec4(mix(getFromColor(p).rgb, behind, smoothstep(-edge, edge, far)), 1.0);
}
