/** The least distance of lines from each other and from the picture's edges, in percent. */
const leastGap = 2;

const mostLines = 9;

/** Adds a line through the middle of the widest stretch; answers nothing when there are enough. */
export function withAddedLine(lines: number[]): number[] | undefined {
  if (lines.length >= mostLines) return undefined;
  const stretches = [0, ...lines].map((start, at) => ({ start, length: (lines[at] ?? 100) - start }));
  const widest = stretches.reduce((best, stretch) => (stretch.length > best.length ? stretch : best));
  return [...lines, widest.start + widest.length / 2].sort((a, b) => a - b);
}

/** A line stops before its neighbours, so the lines stay in order and never coincide. */
export function withMovedLine(lines: number[], index: number, to: number): number[] {
  const [min, max] = [(lines[index - 1] ?? 0) + leastGap, (lines[index + 1] ?? 100) - leastGap];
  return lines.with(index, Math.min(Math.max(to, min), max));
}
