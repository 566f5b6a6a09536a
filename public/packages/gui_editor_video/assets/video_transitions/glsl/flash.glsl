// A photo is taken: the picture burns out at once, and the next one comes back slowly.
#define seconds 0.5
vec4 transition(vec2 uv) {
  bool next = progress > 0.25;
  float light = next ? pow((1.0 - progress) / 0.75, 2.2) : pow(progress / 0.25, 2.0);
  vec2 p = (uv - 0.5) / (next ? 1.0 + 0.08 * light : 1.0) + 0.5;
  vec3 c = (next ? getToColor(p) : getFromColor(p)).rgb;
  return vec4(1.0 - pow(1.0 - c, vec3(1.0 + 7.0 * light)) * (1.0 - smoothstep(0.35, 1.0, light)), 1.0);
}
