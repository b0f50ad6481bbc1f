import type { LengthNode } from 'gradient-parser';

const keywordShares: Record<string, number> = { left: 0, top: 0, center: 0.5, right: 1, bottom: 1 };

/** In pixels along a span; undefined for a missing length and for units that mean nothing on a canvas. */
export function resolveLength(length: LengthNode | undefined, span: number): number | undefined {
  switch (length?.type) {
    case 'px':
      return Number(length.value);
    case '%':
      return (Number(length.value) / 100) * span;
    case 'position-keyword':
      return (keywordShares[length.value.toLowerCase()] ?? 0.5) * span;
    default:
      return undefined;
  }
}
