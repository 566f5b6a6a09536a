// Flies into the picture, or back out of it, and arrives in the next one.
uniform float depth;
vec4 transition(vec2 uv) {
  float now = rushing(progress), before = rushing(max(progress - 0.04, 0.0)), shift = randomAt(gl_FragCoord.xy);
  vec4 sum = vec4(0.0);
  for (float n = 0.0; n < 16.0; n++) {
    float way = mix(now, before, (n + shift) / 16.0);
    sum += way < 0.5 ? getFromColor((uv - 0.5) * exp2(-depth * way) + 0.5) : getToColor((uv - 0.5) * exp2(depth * (1.0 - way)) + 0.5);
  }
  return sum / 16.0;
}
