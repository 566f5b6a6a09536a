// It gets dark, and light again on the next clip.
#define seconds 0.8
vec4 transition(vec2 uv) {
  float light = smoothstep(0.0, 0.48, abs(progress - 0.5));
  return vec4((progress < 0.5 ? getFromColor(uv) : getToColor(uv)).rgb * light, 1.0);
}
