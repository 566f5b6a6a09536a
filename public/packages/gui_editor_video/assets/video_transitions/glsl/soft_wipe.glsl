// A wide, soft edge passes from left to right.
#define seconds 0.8
vec4 transition(vec2 uv) {
  float edge = 1.4 * mix(progress, smoothstep(0.0, 1.0, progress), 0.5) - uv.x;
  return mix(getFromColor(uv), getToColor(uv), smoothstep(0.0, 0.4, edge));
}
