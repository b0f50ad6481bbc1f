import { isRecord } from '@/common/isRecord';

/** The shapes of covers: 9:16, 3:4, 4:5, square, 4:3 and 16:9. */
const shapes = [9 / 16, 3 / 4, 0.8, 1, 4 / 3, 16 / 9];

/** The shapes in which a list that loads shows its places. */
export const SKELETON_RATIOS = [3 / 4, 1, 0.8, 4 / 3, 9 / 16, 1, 3 / 4, 16 / 9];

export function coverRatioBucket(ratio: number): number {
  if (!Number.isFinite(ratio) || ratio <= 0) return 1;
  const distance = (shape: number) => Math.abs(Math.log(ratio / shape));
  return shapes.reduce((best, shape) => (distance(shape) < distance(best) ? shape : best));
}

const storeKey = 'mkt.coverRatio.v1';
const maxStored = 600;
const saveAfterMs = 800;
let known: Map<string, number> | undefined;
let saving: ReturnType<typeof setTimeout> | undefined;

/** What this window has measured before, so that a card seen again has its shape at once. */
function knownRatios(): Map<string, number> {
  if (known) return known;
  let stored: unknown;
  try {
    stored = JSON.parse(sessionStorage.getItem(storeKey) ?? '{}');
  } catch {
    // An unreadable store is no loss: the covers are measured again.
  }
  const entries = Object.entries(isRecord(stored) ? stored : {});
  known = new Map(entries.filter((entry): entry is [string, number] => Number(entry[1]) > 0));
  return known;
}

function save(): void {
  saving = undefined;
  try {
    const latest = [...knownRatios()].slice(-maxStored);
    sessionStorage.setItem(storeKey, JSON.stringify(Object.fromEntries(latest)));
  } catch {
    // A full store costs only this.
  }
}

interface CoverSize {
  cover_url?: string | null;
  cover_w?: number;
  cover_h?: number;
}

export function initialCoverRatio({ cover_url: url, cover_w: width, cover_h: height }: CoverSize): number {
  if (width && height) return coverRatioBucket(width / height);
  return knownRatios().get(url ?? '') ?? 1;
}

/** Notes what a cover measures, and answers its shape. */
export function rememberCoverRatio(
  url: string | null | undefined,
  width: number,
  height: number,
): number | undefined {
  if (!url || !width || !height) return undefined;
  const ratio = coverRatioBucket(width / height);
  if (knownRatios().get(url) === ratio) return ratio;
  knownRatios().set(url, ratio);
  saving ??= setTimeout(save, saveAfterMs);
  return ratio;
}
