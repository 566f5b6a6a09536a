// The first clip loses its colours like an old photo, and the next one comes out of the same grey.
#define seconds 1.4
vec4 transition(vec2 uv) {
  float old = smoothstep(0.0, 0.36, progress) * (1.0 - smoothstep(0.64, 1.0, progress));
  vec3 c = mix(getFromColor(uv), getToColor(uv), smoothstep(0.3, 0.7, progress)).rgb;
  vec2 away = uv - 0.5;
  float light = dot(c, vec3(0.2126, 0.7152, 0.0722)) * (1.0 - 0.9 * dot(away, away));
  return vec4(mix(c, vec3(0.09, 0.07, 0.06) + vec3(0.96, 0.9, 0.8) * light, old), 1.0);
}
