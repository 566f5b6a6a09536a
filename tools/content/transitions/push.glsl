// One clip pushes the other out, smeared while it is fast.
uniform vec2 direction;
vec4 transition(vec2 uv) {
  float now = rushing(progress), before = rushing(max(progress - 0.035, 0.0)), shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 12.0; n++) {
    vec2 p = uv - direction * mix(now, before, (n + shift) / 12.0);
    sum += all(lessThan(abs(p - 0.5), vec2(0.5))) ? getFromColor(p) : getToColor(p + direction);
  }
  return sum / 12.0;
}
