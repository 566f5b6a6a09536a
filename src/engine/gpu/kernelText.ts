/*
 * Filters and effects come as compute kernels that each write their own pixel. WebGL has no compute stage, but that is
 * exactly what a fragment shader does: these lines give it the names that a kernel uses.
 */
const front = `#version 300 es
precision highp float; precision highp int; precision highp sampler2D; precision highp sampler3D;
uniform sampler2D inputImage; uniform sampler3D uLut; out vec4 kernelColor;
uniform vec4 kernelFrame;  // the place of this layer in the whole picture, and the picture's size
#define imageSize(image) ivec2(kernelFrame.zw)
#define imageLoad(image, at) kernelLoad(at)
#define imageStore(image, at, color) kernelStore(color)
vec4 kernelLoad(ivec2 at) {  // textures are premultiplied, kernels see straight colour
  vec4 c = texelFetch(inputImage, clamp(at - ivec2(kernelFrame.xy), ivec2(0), textureSize(inputImage, 0) - 1), 0);
  return c.a > 0.0 ? vec4(c.rgb / c.a, c.a) : c;
}
void kernelStore(vec4 c) { kernelColor = vec4(c.rgb * c.a, c.a); }
vec4 kernelLut(vec3 c) {  // texel centres, so that an identity table changes nothing
  float n = float(textureSize(uLut, 0).x);
  return texture(uLut, (c * (n - 1.0) + 0.5) / n);
}
`

/** A compute kernel as a fragment shader. */
export const kernelText = (source: string): string =>
  front +
  source
    .replace(/^[ \t]*#version.*$/gm, '')
    .replace(/\bprecision\s+\w+\s+\w+\s*;/g, '')
    .replace(/\blayout\s*\([^)]*\)[^;]*;/g, '')
    .replace(/\buniform\s+(\w+\s+)?sampler3D\s+uLut\s*;/g, '')
    .replace(/\bgl_GlobalInvocationID\b/g, 'uvec3(gl_FragCoord.xy + kernelFrame.xy, 0)')
    .replace(/\btexture\s*\(\s*uLut\s*,/g, 'kernelLut(')

/** The kernel of a filter: looks each colour up in the table and mixes what stands there in. */
export const tableKernel = `
uniform sampler3D uLut;
uniform float uIntensity;
void main() {
  ivec2 at = ivec2(gl_GlobalInvocationID.xy);
  vec4 color = imageLoad(inputImage, at);
  imageStore(outputImage, at, vec4(mix(color.rgb, texture(uLut, color.rgb).rgb, uIntensity), color.a));
}`
