// Flies into the picture, and arrives in the next one.
#define seconds 0.6
vec4 transition(vec2 uv) { return zoomed(uv, 1.8); }
