// The end of a reel: light eats in from the edges, frame by frame, and takes the whole picture for a moment.
#define seconds 1
vec4 transition(vec2 uv) {
  float most = sin(3.14159265 * progress), tick = floor(progress * 22.0);
  vec2 p = (uv - 0.5) * (1.0 - 0.03 * most) + 0.5 + 0.012 * most * (vec2(randomAt(vec2(tick, 1.0)), randomAt(vec2(tick, 2.0))) - 0.5);
  vec3 c = (progress < 0.5 ? getFromColor(p) : getToColor(p)).rgb;
  float burnt = 0.0;
  for (float n = 0.0; n < 4.0; n++) {
    float around = 1.7 * n + 2.2 * progress + 0.5 * randomAt(vec2(tick, n + 3.0));
    vec2 away = (uv - 0.5 - 0.6 * vec2(cos(around), sin(around))) * vec2(ratio, 1.0) / min(ratio, 1.0);
    burnt += exp(-dot(away, away) * 4.5) * (0.75 + 0.5 * noiseAt(uv * 2.5 + tick * 3.0 + n));
  }
  burnt = burnt * most * 0.85 + 2.6 * pow(most, 26.0) * (0.6 + 0.6 * noiseAt(uv * 1.7 + tick));
  vec3 light = vec3(1.25, 0.38, 0.1) * burnt + vec3(0.5, 0.75, 0.5) * burnt * burnt;
  return vec4(1.0 - (1.0 - c) * exp(-1.6 * light), 1.0);
}
