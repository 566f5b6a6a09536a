// The next clip pushes the first one out above.
#define seconds 0.5
vec4 transition(vec2 uv) { return pushed(uv, vec2(0.0, 1.0)); }
