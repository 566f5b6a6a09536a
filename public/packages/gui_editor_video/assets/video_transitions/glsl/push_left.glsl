// The next clip pushes the first one out to the left.
#define seconds 0.5
vec4 transition(vec2 uv) { return pushed(uv, vec2(-1.0, 0.0)); }
