// Everything streams out of the middle, fastest at the cut.
#define seconds 0.6
vec4 transition(vec2 uv) {
  float most = sin(3.14159265 * progress), next = smoothstep(0.42, 0.58, progress), shift = randomAt(gl_FragCoord.xy);
  vec2 away = uv - vec2(0.5, 0.55); vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 18.0; n++) {
    vec2 p = uv - away * (0.12 * most * most + 0.5 * most * most * (n + shift) / 18.0);
    sum += mix(getFromColor(p), getToColor(p), next);
  }
  return sum / 18.0;
}
