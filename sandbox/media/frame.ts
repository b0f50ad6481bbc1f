/** The short side of each size word. */
const shortSides: Record<string, number> = {
  '480p': 480,
  '512p': 512,
  '540p': 540,
  '720p': 720,
  '768p': 768,
  '1080p': 1080,
  '1k': 1024,
  '2k': 2048,
  '4k': 4096,
};

/** A banner gets narrower, so that it can still be drawn. */
const longestSide = 10_240;

/** Whether a size or ratio that was asked for leaves the shape to the model, as "auto" and "2K" do. */
export const isShapeOpen = (asked = ''): boolean => !/\d\D+\d/.test(asked);

/** The medium whose shape a film takes, unless the request names another. */
export const shapeFrom = <Sent>(ratio: string | undefined, ...sent: readonly Sent[]): Sent | undefined =>
  isShapeOpen(ratio) ? sent.find(Boolean) : undefined;

/**
 * The pixels of what a request asks for: a size as "1024x1536" or "1280*720", or a word such as "720P" with a ratio
 * as "16:9" or "9x16".
 */
export function frameOf(size = '', ratio = '16:9'): { width: number; height: number } {
  const [, wide, high] = /^(\d{3,5})\s*[x*×]\s*(\d{3,5})$/i.exec(size) ?? [];
  if (wide && high) return { width: Number(wide), height: Number(high) };
  const [, across = '16', down = '9'] = /^(\d{1,2})[:x](\d{1,2})$/.exec(ratio) ?? [];
  const share = Number(across) / Number(down);
  const stretch = Math.max(share, 1 / share);
  const short = Math.min(shortSides[size.toLowerCase()] ?? 720, Math.round(longestSide / stretch));
  const long = Math.round(short * stretch);
  return share >= 1 ? { width: long, height: short } : { width: short, height: long };
}
