// The left half moves up, the right half down, and the next clip follows both.
#define seconds 0.7
vec4 transition(vec2 uv) {
  vec3 c = pushed(uv, vec2(0.0, uv.x < 0.5 ? 1.0 : -1.0)).rgb;
  // The slit lies in shadow while it is open.
  return vec4(c * (1.0 - 0.5 * sin(3.14159 * rushing(progress)) * exp(-abs(uv.x - 0.5) * ratio * 60.0)), 1.0);
}
