import { BLUR_SHADER, buildBlurPasses } from '../../effects/blur';
import type { EffectPass } from '../../effects/records';
import type { CanvasSize } from '../../model/project';

export interface ShaderPass {
  shader: string;
  uniforms: { name: string; value: number[] }[];
}

const MAX_WORKING_SIDE = 4096;

export function toShaderPasses(passes: readonly EffectPass[]): ShaderPass[] {
  return passes.map(({ shader, uniforms }) => ({
    shader,
    uniforms: Object.entries(uniforms).map(([name, value]) => ({ name, value: [value].flat() })),
  }));
}

/** The Gaussian that spreads an edge as far as a straight ramp of that width does. */
export function featherPasses({ feather }: { feather: number }): ShaderPass[] {
  const sigma = feather / Math.sqrt(12);
  return sigma > 0 ? toShaderPasses(buildBlurPasses({ sigmaX: sigma, sigmaY: sigma })) : [];
}

export function readBlurPass({ shader, uniforms }: ShaderPass) {
  if (shader !== BLUR_SHADER) throw new Error(`不支持的着色器：${shader}`);
  const read = (name: string) => uniforms.find(uniform => uniform.name === name)?.value ?? [];
  const [sigma = 0] = read('u_sigma');
  const [step = 1] = read('u_step');
  const [x = 0, y = 0] = read('u_direction');
  return { sigma, step, x, y };
}

/**
 * A blur wider than `workingSigma` is done on a smaller copy: it looks the same and costs a fraction. Answers the
 * size of that copy for a picture shown at `size`, and the sigma that all passes add up to there on both axes.
 */
export function planBlur({
  passes,
  size,
  workingSigma,
}: {
  passes: readonly ShaderPass[];
  size: CanvasSize;
  workingSigma: number;
}): CanvasSize & { sigma: number } {
  const blurs = passes.map(readBlurPass);
  const sigmaX = Math.hypot(...blurs.map(({ sigma, x }) => sigma * x));
  const sigmaY = Math.hypot(...blurs.map(({ sigma, y }) => sigma * y));
  const largestScale = Math.min(1, MAX_WORKING_SIDE / Math.max(size.width, size.height));
  const sigma = Math.min(workingSigma, (Math.min(sigmaX, sigmaY) || Math.max(sigmaX, sigmaY)) * largestScale);
  const side = (length: number, total: number) =>
    Math.max(1, Math.round(length * (total > 0 ? sigma / total : largestScale)));
  return { width: side(size.width, sigmaX), height: side(size.height, sigmaY), sigma };
}
