import { BLEND_MODES, type BlendMode } from '../../../model/params';

// Every texture is premultiplied and has its top row first, so gl_FragCoord counts pixels from the top left.
// The picture is turned over once, when it is shown.

/** One triangle that covers the target. */
export const VERTEX_SHADER = `#version 300 es
void main() {
  gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0, 0.0, 1.0);
}`;

/** With a sigma of 0 the blur only resizes. */
export const BLUR_FRAGMENT_SHADER = `#version 300 es
precision highp float;
uniform sampler2D u_source;
uniform vec2 u_size;
uniform float u_sigma;
uniform float u_step;
uniform vec2 u_direction;
out vec4 color;

void main() {
  vec2 at = gl_FragCoord.xy / u_size;
  vec4 sum = texture(u_source, at);
  float total = 1.0;
  int reach = int(ceil(3.0 * u_sigma / u_step));
  for (int index = 1; index <= reach; index++) {
    float offset = float(index) * u_step;
    float weight = exp(-0.5 * offset * offset / (u_sigma * u_sigma));
    vec2 delta = u_direction * offset / u_size;
    sum += weight * (textureLod(u_source, at + delta, 0.0) + textureLod(u_source, at - delta, 0.0));
    total += 2.0 * weight;
  }
  color = sum / total;
}`;

/** The blend functions of the W3C's compositing standard, of the backdrop `b` and the source `s`. */
const BLEND_FORMULAS: Record<BlendMode, string> = {
  normal: 's',
  darken: 'min(b, s)',
  multiply: 'b * s',
  'color-burn': '1.0 - dodge(1.0 - b, 1.0 - s)',
  lighten: 'max(b, s)',
  screen: 'b + s - b * s',
  // Left above 1 here: the sum is clamped only after the source's alpha has weighed it.
  'plus-lighter': 'b + s',
  'color-dodge': 'dodge(b, s)',
  overlay: 'hardLight(s, b)',
  'soft-light': 'softLight(b, s)',
  'hard-light': 'hardLight(b, s)',
  difference: 'abs(b - s)',
  exclusion: 'b + s - 2.0 * b * s',
  hue: 'withLum(withSat(s, sat(b)), lum(b))',
  saturation: 'withLum(withSat(b, sat(s)), lum(b))',
  color: 'withLum(s, lum(b))',
  luminosity: 'withLum(b, lum(s))',
};

export const LAYER_FRAGMENT_SHADER = `#version 300 es
precision highp float;
uniform sampler2D u_source;
uniform sampler2D u_mask;
uniform sampler2D u_backdrop;
uniform vec2 u_size;
uniform vec2 u_center;
uniform vec2 u_extent; // negative where mirrored
uniform vec2 u_turn; // cosine and sine
uniform float u_edgeSharpness;
uniform float u_opacity;
uniform vec2 u_maskLine; // what is kept is x + y * the mask's alpha
uniform float u_mode;
out vec4 color;

float least(vec3 c) { return min(c.r, min(c.g, c.b)); }
float most(vec3 c) { return max(c.r, max(c.g, c.b)); }
float lum(vec3 c) { return dot(c, vec3(0.3, 0.59, 0.11)); }
float sat(vec3 c) { return most(c) - least(c); }
vec3 withSat(vec3 c, float s) { return sat(c) > 1e-5 ? (c - least(c)) * s / sat(c) : vec3(0.0); }
vec3 withLum(vec3 c, float l) {
  c += l - lum(c);
  if (least(c) < 0.0) c = l + (c - l) * l / max(l - least(c), 1e-5);
  if (most(c) > 1.0) c = l + (c - l) * (1.0 - l) / max(most(c) - l, 1e-5);
  return c;
}
vec3 dodge(vec3 b, vec3 s) { return min(vec3(1.0), b / max(1.0 - s, 1e-5)) * step(1e-4, b); }
vec3 hardLight(vec3 b, vec3 s) { return mix(2.0 * b * s, 1.0 - 2.0 * (1.0 - b) * (1.0 - s), step(0.5, s)); }
vec3 softLight(vec3 b, vec3 s) {
  vec3 lifted = mix(((16.0 * b - 12.0) * b + 4.0) * b, sqrt(b), step(0.25, b));
  return b + (2.0 * s - 1.0) * mix(b * (1.0 - b), lifted - b, step(0.5, s));
}

vec3 blend(int mode, vec3 b, vec3 s) {
  ${BLEND_MODES.map((mode, index) => `if (mode == ${index}) return ${BLEND_FORMULAS[mode]};`).join('\n  ')}
  return s;
}

void main() {
  vec2 offset = gl_FragCoord.xy - u_center;
  vec2 local = vec2(dot(offset, u_turn), dot(offset, vec2(-u_turn.y, u_turn.x)));
  vec2 inside = clamp((abs(u_extent) * 0.5 - abs(local)) * u_edgeSharpness + 0.5, 0.0, 1.0);
  float kept = u_maskLine.x + u_maskLine.y * texture(u_mask, gl_FragCoord.xy / u_size).a;
  vec4 source = texture(u_source, local / u_extent + 0.5);
  float share = inside.x * inside.y * kept * u_opacity;
  if (u_mode == 0.0) {
    color = source * share;
    return;
  }
  vec3 backdrop = texelFetch(u_backdrop, ivec2(gl_FragCoord.xy), 0).rgb;
  vec3 straight = clamp(source.rgb / max(source.a, 1e-5), 0.0, 1.0);
  color = vec4(mix(backdrop, blend(int(u_mode), backdrop, straight), source.a * share), 1.0);
}`;
