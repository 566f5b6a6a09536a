// The camera swings past two picture widths and smears what it passes.
#define seconds 0.5
vec4 transition(vec2 uv) {
  float way = 2.0 * rushing(progress), smear = 2.2 * (rushing(min(progress + 0.02, 1.0)) - rushing(max(progress - 0.02, 0.0)));
  float shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 14.0; n++) {
    vec2 p = uv + vec2(way + smear * ((n + shift) / 14.0 - 0.5), 0.0);
    sum += progress < 0.5 ? getFromColor(p) : getToColor(p);
  }
  return sum / 14.0;
}
