// All that is bright begins to glow, until the next clip comes out of the light.
#define seconds 0.9
vec4 transition(vec2 uv) {
  float most = sin(3.14159265 * progress), next = smoothstep(0.35, 0.65, progress), turn = 6.28 * randomAt(gl_FragCoord.xy);
  vec3 light = vec3(0.0);
  for (float n = 0.0; n < 20.0; n++) {
    float far = (n + 0.5) / 20.0;
    vec3 c = mix(getFromColor(uv + 0.16 * far * vec2(cos(n * 2.4 + turn), sin(n * 2.4 + turn) * ratio) / max(ratio, 1.0)),
      getToColor(uv + 0.16 * far * vec2(cos(n * 2.4 + turn), sin(n * 2.4 + turn) * ratio) / max(ratio, 1.0)), next).rgb;
    light += c * c * (1.4 - far) / 14.0;
  }
  vec3 c = mix(getFromColor(uv), getToColor(uv), next).rgb;
  return vec4(1.0 - (1.0 - c) * exp(-most * most * (2.6 * light + 0.35 * c + 0.12) * vec3(1.12, 1.0, 0.86)), 1.0);
}
