// A cheap lens: colours part towards the edges.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  vec2 middle = 0.5 * vec2(imageSize(inputImage)) / float(max(imageSize(inputImage).x, imageSize(inputImage).y));
  vec2 away = (place - middle) * (0.02 + 0.05 * dot(place - middle, place - middle)) * uIntensity;
  vec3 made = vec3(0.0);
  for (float step = 0.0; step < 5.0; step++) {
    float share = step / 4.0;
    vec3 part = vec3(1.0 - share, 1.0 - abs(2.0 * share - 1.0), share);
    made += loadAt(place + away * (1.0 - 2.0 * share)).rgb * part / vec3(2.5, 2.0, 2.5);
  }
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
