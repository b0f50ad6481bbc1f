import { clamp } from '../model/numbers';
import { readNumberParam } from '../model/params';
import type { CanvasSize } from '../model/project';
import type { EffectDefinition, EffectPass } from './records';

/** Blurs along `u_direction` with a Gaussian of `u_sigma` pixels, taking a sample every `u_step` pixels. */
export const BLUR_SHADER = 'gaussian-blur';

/** A pass never has a sigma of more than this many steps, so its kernel has a bounded number of samples. */
const BLUR_SIGMA_PER_STEP = 8;

const MAX_SIGMA_PER_PASS = 64;
const MAX_ITERATIONS = 4;
const INTENSITY_PER_SIGMA = 5;
const DEFAULT_INTENSITY = 30;

/** An intensity looks the same at every size: at the reference resolution, 100 is a sigma of 20 pixels. */
export function blurSigmaForResolution({
  intensity,
  resolution,
  reference,
}: {
  intensity: number;
  resolution: number;
  reference: number;
}): number {
  return (Math.max(0, intensity) / INTENSITY_PER_SIGMA) * (resolution / reference);
}

/** Pairs of a horizontal and a vertical pass. Variances of repeated blurs add up, so each has a sigma of 1/√count. */
export function buildBlurPasses({ sigmaX, sigmaY }: { sigmaX: number; sigmaY: number }): EffectPass[] {
  const largest = Math.max(sigmaX, sigmaY);
  if (largest < 0.001) return [];
  const count = clamp(Math.ceil((largest / MAX_SIGMA_PER_PASS) ** 2), 1, MAX_ITERATIONS);
  const pass = (total: number, direction: number[]): EffectPass => {
    const sigma = total / Math.sqrt(count);
    return {
      shader: BLUR_SHADER,
      uniforms: { u_sigma: sigma, u_step: Math.max(1, sigma / BLUR_SIGMA_PER_STEP), u_direction: direction },
    };
  };
  return Array.from({ length: count }, () => [pass(sigmaX, [1, 0]), pass(sigmaY, [0, 1])]).flat();
}

/** Blurs both axes by one sigma, or an upright picture would smear vertically. */
export function buildEvenBlurPasses({
  intensity,
  width,
  height,
}: CanvasSize & { intensity: number }): EffectPass[] {
  const sigma = blurSigmaForResolution({ intensity, resolution: Math.max(width, height), reference: 1920 });
  return buildBlurPasses({ sigmaX: sigma, sigmaY: sigma });
}

export const blurEffect: EffectDefinition = {
  type: 'blur',
  name: '模糊',
  keywords: ['blur', 'soft', '模糊', '虚化', '高斯'],
  scope: ['element', 'track'],
  params: [
    {
      key: 'intensity',
      label: '强度',
      type: 'number',
      default: DEFAULT_INTENSITY,
      min: 0,
      max: 500,
      step: 1,
    },
  ],
  renderer: {
    kind: 'passes',
    buildPasses({ effectParams, width, height }) {
      const intensity = readNumberParam(effectParams, 'intensity', DEFAULT_INTENSITY);
      return buildEvenBlurPasses({ intensity, width, height });
    },
  },
};
