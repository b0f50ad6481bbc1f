export interface SpritePosition {
  x: number;
  y: number;
}

export const spriteSize = 88;
export const spriteMargin = 12;
const defaultTop = 208;

function clampAxis(value: number, extent: number): number {
  const last = extent > 0 ? Math.max(spriteMargin, extent - spriteSize - spriteMargin) : value;
  return Math.max(spriteMargin, Math.min(value, last));
}

/** Keeps the fox inside its container. One that isn't measured yet, with an extent of 0, ends nowhere. */
export const clampSpritePosition = (
  { x, y }: SpritePosition,
  width: number,
  height: number,
): SpritePosition => ({ x: clampAxis(x, width), y: clampAxis(y, height) });

/** Where the fox sits until the user moves it. */
export const defaultSpritePosition = (width: number): SpritePosition => ({
  x: width > 0 ? width - spriteSize - spriteMargin : spriteMargin,
  y: defaultTop,
});
