/*
 * Darkens a frame towards its corners, as an overlay for effect elements. `buildOverlay` turns the
 * params into an opacity and a size, and hands back a `draw` that paints the gradient at full
 * strength. The opacity travels beside it for the caller to apply.
 */
import type { Context2D } from '../model/canvas2d';
import { clamp } from '../model/numbers';
import { readNumberParam } from '../model/params';
import type { EffectDefinition } from './records';

const DEFAULT_AMOUNT = 70;
const DEFAULT_SIZE = 60;
const RAMP_STOPS = 16;

/** Clear in the middle and black in the corners; `size` is the share of the way between them that darkens. */
function drawVignette(ctx: Context2D, width: number, height: number, size: number): void {
  // Measured in a square from -1 to 1, whose corners lie √2 from the middle. A size of 0.6 keeps a
  // radius of about 0.57 clear; a size of 1 starts the ramp at the very middle.
  const gradient = ctx.createRadialGradient(0, 0, Math.SQRT2 * (1 - size), 0, 0, Math.SQRT2);
  // An eased ramp, because a straight one shows a ring where it begins.
  for (let stop = 0; stop <= RAMP_STOPS; stop++) {
    const at = stop / RAMP_STOPS;
    // Rises slowly at both ends: a quarter of the way gives about 0.16, half way 0.5.
    gradient.addColorStop(at, `rgba(0, 0, 0, ${at * at * (3 - 2 * at)})`);
  }
  ctx.save();
  // Stretches the square over the whole frame, and the round gradient into an ellipse with it.
  // `transform` adds to what the caller has set, and `restore` takes it off again.
  ctx.transform(width / 2, 0, 0, height / 2, width / 2, height / 2);
  ctx.fillStyle = gradient;
  ctx.fillRect(-1, -1, 2, 2);
  ctx.restore();
}

export const vignetteEffect: EffectDefinition = {
  type: 'vignette',
  name: '暗角',
  keywords: ['vignette', '暗角', '晕影'],
  scope: ['track'],
  params: [
    { key: 'amount', label: '强度', type: 'number', default: DEFAULT_AMOUNT, min: 0, max: 100, step: 1 },
    { key: 'size', label: '范围', type: 'number', default: DEFAULT_SIZE, min: 10, max: 100, step: 1 },
  ],
  renderer: {
    kind: 'overlay',
    buildOverlay({ effectParams, width, height }) {
      const opacity = clamp(readNumberParam(effectParams, 'amount', DEFAULT_AMOUNT) / 100, 0, 1);
      // The lower bound keeps the two circles of the gradient apart; with equal radii the canvas
      // would paint nothing.
      const size = clamp(readNumberParam(effectParams, 'size', DEFAULT_SIZE) / 100, 0.1, 1);
      if (opacity === 0) return null;
      return {
        opacity,
        blendMode: 'normal',
        contentHash: `vignette:${width}x${height}:${size}`,
        draw: ctx => drawVignette(ctx, width, height, size),
      };
    },
  },
};
