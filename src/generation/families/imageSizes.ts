import { createLog } from '@/common/log';

const log = createLog('generation');

const presetEdges: Record<string, number> = { '512': 512, '1K': 1024, '2K': 2048, '4K': 4096 };

/** Width over height; nothing for "auto" and for what is no ratio. */
function parseRatio(ratio = ''): number | undefined {
  const [width = 0, height = 0] = ratio.split(':').map(Number);
  return width > 0 && height > 0 ? width / height : undefined;
}

type Sides = [width: number, height: number];

const withShortSide = (edge: number, ratio: number): Sides =>
  ratio >= 1 ? [edge * ratio, edge] : [edge, edge / ratio];
const withLongSide = (edge: number, ratio: number): Sides =>
  ratio >= 1 ? [edge, edge / ratio] : [edge * ratio, edge];

const mostPresetPixels = 2048 * 2048;

/** "1820x1024": the preset gives the short side, as far as the models take so many pixels. */
export function sizeFromQualityPreset(quality = '1K', ratio = '16:9'): string {
  const edge = presetEdges[quality];
  if (!edge) log.warn(`Unknown quality: ${quality}, using 1K as default`);
  const proportion = parseRatio(ratio);
  if (!proportion) log.warn(`Invalid ratio: ${ratio}, using 16:9 as default`);
  const sides = withShortSide(edge ?? 1024, proportion ?? 16 / 9);
  const factor = Math.sqrt(mostPresetPixels / (sides[0] * sides[1]));
  // A hair below a whole step is that step.
  const fitted =
    factor < 1 ? scaled(sides, factor, steps => Math.floor(steps + 0.001)) : sides.map(Math.round);
  return fitted.join('x');
}

const presetSides: Record<string, (ratio: number) => Sides> = {
  '1K': ratio => withShortSide(1024, ratio),
  '2K': ratio => withLongSide(2048, ratio),
  '4K': ratio => withLongSide(3840, ratio),
};

/** The limits of models that take free pixel sizes. */
const limits = { step: 16, maxRatio: 3, maxEdge: 3840, minPixels: 655_360, maxPixels: 8_294_400 };

const scaled = (sides: Sides, factor: number, round: (steps: number) => number) =>
  sides.map(side => Math.max(1, round((side * factor) / limits.step)) * limits.step) as Sides;

function shrinkToLimits(sides: Sides): Sides {
  const longest = Math.max(...sides);
  const short = longest > limits.maxEdge ? scaled(sides, limits.maxEdge / longest, Math.floor) : sides;
  const pixels = short[0] * short[1];
  return pixels > limits.maxPixels ? scaled(short, Math.sqrt(limits.maxPixels / pixels), Math.floor) : short;
}

/** The pixel size of a preset and a ratio within the models' limits, or "auto". */
export function resolvePresetImageSize({
  preset = 'auto',
  aspectRatio,
}: {
  preset?: string;
  aspectRatio?: string;
}): string {
  if (/^\d+x\d+$/.test(preset)) return preset;
  const ratio = parseRatio(aspectRatio) ?? 1;
  const wanted = presetSides[preset]?.(Math.min(limits.maxRatio, Math.max(1 / limits.maxRatio, ratio)));
  if (!wanted) return 'auto';
  const sides = shrinkToLimits(scaled(wanted, 1, Math.round));
  const pixels = sides[0] * sides[1];
  const grown =
    pixels < limits.minPixels ? scaled(sides, Math.sqrt(limits.minPixels / pixels), Math.ceil) : sides;
  return shrinkToLimits(grown).join('x');
}
