// The lens loses the first clip and finds the next one; lamps grow to discs.
#define seconds 0.7
vec4 transition(vec2 uv) {
  float far = sin(3.14159265 * progress), next = smoothstep(0.3, 0.7, progress), turn = 6.28 * randomAt(gl_FragCoord.xy);
  vec3 sum = vec3(0.0); float whole = 0.0;
  for (float n = 0.0; n < 24.0; n++) {
    vec2 p = uv + 0.045 * far * far * sqrt((n + 0.5) / 24.0) * vec2(cos(n * 2.4 + turn) / ratio, sin(n * 2.4 + turn)) * min(ratio, 1.0);
    vec3 c = mix(getFromColor(p), getToColor(p), next).rgb;
    float weight = 1.0 + 8.0 * far * pow(dot(c, vec3(0.33)), 5.0);
    sum += c * weight; whole += weight;
  }
  return vec4(sum / whole, 1.0);
}
