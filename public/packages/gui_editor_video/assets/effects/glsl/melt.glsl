// The film loses its key frame: blocks drag their colours along until it heals.
#version 310 es
layout(local_size_x = 16, local_size_y = 16) in;
layout(rgba8, binding = 0) readonly uniform highp image2D inputImage;
layout(rgba8, binding = 1) writeonly uniform highp image2D outputImage;
uniform float uIntensity;
uniform float uTime;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec2 place = placeOf(at);
  vec4 color = imageLoad(inputImage, at);
  float lap = uTime / 2.6, since = fract(lap), seed = floor(lap) * 7.0;
  vec2 block = (floor(place * 34.0) + 0.5) / 34.0;
  float loose = smoothstep(0.5, 0.72, noiseAt(block * 4.0 + seed + 3.0) + 0.25 * since);
  float age = uIntensity * loose * smoothstep(0.08, 0.8, since) * (1.0 - smoothstep(0.9, 1.0, since));
  // Backwards along the way that the colours flowed; each block has a will of its own.
  vec2 from = place; float will = 0.45 * (randomAt(block * 34.0 + seed) - 0.5);
  if (age > 0.0) for (float step = 0.0; step < 8.0; step++) {
    float angle = 11.0 * noiseAt(from * 2.6 + seed + 20.0) + will;
    from -= 0.008 * age * vec2(cos(angle), sin(angle));
  }
  vec3 made = mirroredAt(from).rgb;
  // Coarse colours, as long as too little is sent.
  vec3 coarse = mirroredAt(block + from - place).rgb;
  made += (coarse - lightOf(coarse) - made + lightOf(made)) * 0.8 * smoothstep(0.05, 0.4, age);
  imageStore(outputImage, at, vec4(clamp(made, 0.0, 1.0), color.a));
}
