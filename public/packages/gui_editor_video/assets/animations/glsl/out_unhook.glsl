// One nail gives way: it swings round the other corner, then falls.
#define seconds 0.8
vec4 animate(vec2 uv) {
  // It hangs still when its middle is below the nail; a wide one would be out of sight by then.
  float swing = min(time / 0.6, 1.0), fall = max(time - 0.5, 0.0) / 0.5, hanging = min(atan(ratio), 0.5);
  float angle = hanging * (1.0 - exp(-2.2 * swing) * (cos(6.5 * swing) + 0.34 * sin(6.5 * swing))) + 0.4 * fall * fall, shift = randomAt(gl_FragCoord.xy);
  stray(abs(angle));
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 8.0; n++) {
    vec2 away = (uv - vec2(0.0, 1.0 - (1.2 + 1.2 * below) * fall * fall - 0.15 * fall * (n + shift) / 8.0)) * vec2(ratio, 1.0);
    sum += getVideoColor(mat2(cos(angle), sin(angle), -sin(angle), cos(angle)) * away / vec2(ratio, 1.0) + vec2(0.0, 1.0));
  }
  return sum / 8.0 * (1.0 - smoothstep(0.95, 1.0, time));
}
