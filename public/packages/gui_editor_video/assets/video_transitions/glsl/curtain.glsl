// The first clip is a cloth that is drawn aside in folds, its lower end a little later.
#define seconds 1
vec4 transition(vec2 uv) {
  float open = smoothstep(0.0, 1.0, clamp(1.25 * progress - 0.25 * (1.0 - uv.y) * (1.0 - uv.y), 0.0, 1.0)), width = max(1.0 - open, 0.0001);
  // From 0 at the border of the picture to 1 at the hem in its middle.
  float along = (1.0 - 2.0 * abs(uv.x - 0.5)) / width, deep = min(3.0 * open, 1.0) * min(6.0 * width, 1.0), edge = fwidth(uv.x) / width;
  float fold = 40.0 * along + 1.5 * sin(5.0 * along + 2.0 * uv.y), light = 1.0 - deep * (0.28 - 0.28 * sin(fold));
  float place = 0.5 * clamp(along + 0.02 * deep * cos(fold), 0.0, 1.0);
  vec3 cloth = getFromColor(vec2(uv.x < 0.5 ? place : 1.0 - place, uv.y)).rgb * light;
  vec3 behind = getToColor((uv - 0.5) / (1.1 - 0.1 * open) + 0.5).rgb * (1.0 - 0.6 * min(4.0 * width, 1.0) * exp(-max(along - 1.0, 0.0) * width * 9.0));
  return vec4(mix(cloth, behind, smoothstep(1.0 - edge, 1.0 + edge, along) * step(0.0001, open)), 1.0);
}
