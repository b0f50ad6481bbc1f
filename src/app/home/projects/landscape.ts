import { fnv1a } from '@/common/fnv1a';

/** A landscape that follows from a project's id, so that each project keeps a face of its own before it has a cover. */
export interface Landscape {
  /** In degrees. */
  hue: number;
  sun: { x: number; y: number; r: number };
  /** Outlines of the hills, the farthest first, on a stage of 320 × 180. */
  hills: string[];
}

/** Numbers from 0 to 1 that are always the same for the same text. */
function numbersOf(text: string): () => number {
  let state = fnv1a(text);
  return () => {
    state = Math.imul(state ^ (state >>> 15), 2246822519) + 1831565813;
    return ((state ^ (state >>> 13)) >>> 0) / 4294967296;
  };
}

/** One ridge from edge to edge, around the given height. */
function ridge(next: () => number, height: number, swing: number): string {
  const y = () => Math.round(height + (next() - 0.5) * swing);
  const [start, middle, end] = [y(), y(), y()];
  const turn = Math.round(110 + next() * 100);
  return `M0 ${start}C${turn / 2} ${start - swing / 2} ${turn - 40} ${middle} ${turn} ${middle}S${turn + 70} ${end - swing / 2} 320 ${end}V180H0z`;
}

export function landscapeOf(id: string): Landscape {
  const next = numbersOf(id);
  return {
    hue: Math.round(next() * 360),
    sun: {
      x: Math.round(50 + next() * 220),
      y: Math.round(40 + next() * 36),
      r: Math.round(13 + next() * 11),
    },
    hills: [ridge(next, 104, 44), ridge(next, 130, 36), ridge(next, 154, 28)],
  };
}
