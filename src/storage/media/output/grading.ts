/** Colour adjustments: the same text grades a preview as CSS and the picture itself as it is drawn. */

const neutral = {
  light: 0,
  exposure: 0,
  contrast: 0,
  highlights: 0,
  shadows: 0,
  whites: 0,
  blacks: 0,
  vibrance: 0,
  saturation: 0,
  temperature: 0,
  tint: 0,
  sharpen: 0,
  clarity: 0,
  grain: 0,
  vignette: 0,
  softLight: 0,
  glow: 0,
};

/** Each from -100 to 100. `whites`, `blacks` and `grain` are kept, and change nothing. */
export type AdjustParams = typeof neutral;

export const neutralAdjustParams: Readonly<AdjustParams> = neutral;

/** Stored and typed values may be anything; what isn't a number counts as 0. */
export function clampAdjustValue(value: unknown): number {
  return Math.max(-100, Math.min(100, Number(value) || 0));
}

function clamped(adjust: Partial<AdjustParams>): AdjustParams {
  const entries = Object.keys(neutral).map(key => [key, clampAdjustValue(adjust[key as keyof AdjustParams])]);
  return Object.fromEntries(entries);
}

export const hasAdjustments = (adjust: Partial<AdjustParams>) => Object.values(clamped(adjust)).some(Boolean);

/** All of it but the vignette and the soft light, which are painted over the picture. */
export function gradingToCssFilter(adjust: Partial<AdjustParams>): string {
  const { light, exposure, contrast, highlights, shadows, vibrance, saturation, ...rest } = clamped(adjust);
  const { temperature, tint, sharpen, clarity, glow } = rest;
  const hue = 0.35 * temperature + 0.45 * tint;
  /** Each filter works on what those before it have made. */
  const by = (name: string, change: number) => `${name}(${Math.max(0, 1 + change).toFixed(3)})`;
  return [
    by('brightness', 0.004 * light + 0.006 * exposure),
    by('contrast', 0.012 * contrast + 0.004 * clarity),
    by('saturate', 0.012 * saturation + 0.008 * vibrance),
    Math.abs(hue) > 0.5 && `hue-rotate(${hue.toFixed(1)}deg)`,
    sharpen > 0 && by('contrast', 0.003 * sharpen),
    // Shadows only ever lift, highlights only ever lower.
    shadows > 0 && by('brightness', 0.002 * shadows),
    highlights < 0 && by('brightness', 0.002 * highlights),
    glow > 0 && by('brightness', 0.003 * glow),
    glow > 0 && by('saturate', 0.002 * glow),
  ]
    .filter(Boolean)
    .join(' ');
}

/** Darkens the edges, or lightens the centre, and lays a soft light over a finished picture. */
export function paintVignetteAndSoftLight(
  context: OffscreenCanvasRenderingContext2D,
  adjust: Partial<AdjustParams>,
): void {
  const { vignette, softLight } = clamped(adjust);
  const { width, height } = context.canvas;
  const fill = (style: string | CanvasGradient) => {
    context.fillStyle = style;
    context.fillRect(0, 0, width, height);
  };
  if (vignette !== 0) {
    const strength = Math.abs(vignette) / 100;
    const [x, y] = [width / 2, height / 2];
    const [inner, outer] = [0.15 * Math.min(width, height), 0.72 * Math.max(width, height)];
    const gradient = context.createRadialGradient(x, y, inner, x, y, outer);
    const alpha = (most: number) => (most * strength).toFixed(3);
    gradient.addColorStop(0, vignette > 0 ? 'rgba(0,0,0,0)' : `rgba(255,255,255,${alpha(0.35)})`);
    gradient.addColorStop(1, vignette > 0 ? `rgba(0,0,0,${alpha(0.65)})` : 'rgba(255,255,255,0)');
    // A transparent ground stays clear.
    context.globalCompositeOperation = 'source-atop';
    fill(gradient);
    context.globalCompositeOperation = 'source-over';
  }
  if (softLight > 0) {
    context.save();
    context.globalAlpha = softLight / 200;
    context.globalCompositeOperation = 'soft-light';
    fill('#e8e8e8');
    context.restore();
  }
}
