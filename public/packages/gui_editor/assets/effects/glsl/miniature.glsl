// Only a strip is sharp: streets look like toys.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float height = place.y * float(max(imageSize(inputImage).x, imageSize(inputImage).y)) / float(imageSize(inputImage).y);
  float away = smoothstep(0.2, 0.44, abs(height - 0.48));
  vec3 view = mix(color.rgb, softLoad(at).rgb, away);
  vec3 made = mix(vec3(lightOf(view)), view, 1.3);
  made += 0.25 * (made - 0.5) * made * (1.0 - made) * 4.0;
  imageStore(outputImage, at, vec4(mix(color.rgb, clamp(made, 0.0, 1.0), uIntensity), color.a));
}
