// Both clips are sides of a cube that turns.
#define seconds 0.8
// Where a ray through this pixel meets the side that is turned by `angle`, and how far that is.
vec3 sideAt(vec2 pixel, float angle, float away) {
  const float eye = 1.6;
  vec2 from = vec2(0.0, -eye - away - ratio * 0.5), way = vec2(pixel.x, eye);
  mat2 turn = mat2(cos(angle), -sin(angle), sin(angle), cos(angle));
  from = turn * from; way = turn * way;
  float far = (-ratio * 0.5 - from.y) / way.y;
  return vec3((from.x + far * way.x) / ratio + 0.5, pixel.y * far + 0.5, way.y > 0.0 ? far : 99.0);
}
vec4 transition(vec2 uv) {
  float now = progress * progress * (3.0 - 2.0 * progress), angle = 1.5708 * now, away = 0.5 * sin(3.14159 * now);
  vec2 pixel = (uv - 0.5) * vec2(ratio, 1.0);
  vec3 leaving = sideAt(pixel, angle, away), coming = sideAt(pixel, angle - 1.5708, away);
  vec3 c = vec3(0.02);
  vec2 edge = clamp((0.5 - abs(coming.xy - 0.5)) / fwidth(coming.xy) + 0.5, 0.0, 1.0);
  if (coming.z < 9.0) c = mix(c, getToColor(coming.xy).rgb * (0.25 + 0.75 * sin(angle)), edge.x * edge.y);
  edge = clamp((0.5 - abs(leaving.xy - 0.5)) / fwidth(leaving.xy) + 0.5, 0.0, 1.0);
  if (leaving.z < 9.0) c = mix(c, getFromColor(leaving.xy).rgb * (0.25 + 0.75 * cos(angle)), edge.x * edge.y);
  return vec4(c, 1.0);
}
