// Under water: the picture sways, and a net of light runs over it.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
uniform float uTime;
// How far the nearest of the wandering points is: light gathers between them.
float netAt(vec2 place, float seconds) {
  vec2 cell = floor(place), inside = fract(place); float nearest = 9.0;
  for (int side = 0; side < 9; side++) {
    vec2 next = vec2(side % 3 - 1, side / 3 - 1), own = 6.28 * vec2(randomAt(cell + next), randomAt(cell + next + 57.0));
    vec2 away = next + 0.5 + 0.4 * sin(own + seconds * (0.8 + 0.1 * own.yx)) - inside;
    nearest = min(nearest, dot(away, away));
  }
  return sqrt(nearest);
}
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec2 sway = 0.006 * vec2(sin(place.y * 17.0 + uTime * 1.7) + sin(place.y * 29.0 - uTime * 1.1 + place.x * 9.0), sin(place.x * 15.0 - uTime * 1.3) + sin(place.x * 23.0 + uTime * 1.9 + place.y * 11.0));
  vec3 seen = mirroredAt(place + uIntensity * sway).rgb;
  vec2 net = place * vec2(6.0, 7.5) + sway * 26.0 + 0.25 * vec2(noiseAt(place * 9.0 + uTime * 0.5), noiseAt(place * 9.0 + 31.0 - uTime * 0.5));
  float light = 1.5 * pow(min(1.0, 1.75 * min(netAt(net, uTime), netAt(turnBy(0.7) * net * 1.2 + 3.0, uTime * 1.2))), 5.0);
  float high = 1.0 - place.y / pictureSize().y;
  vec3 made = seen * mix(vec3(0.42, 0.78, 0.9), vec3(0.66, 0.98, 1.04), high) + vec3(0.0, 0.04, 0.085);
  made = shineOn(made, light * vec3(0.55, 0.8, 0.75) * (0.2 + 0.8 * lightOf(seen)) * (0.4 + 0.6 * high));
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), min(1.0, uIntensity * 4.0)), color.a));
}
