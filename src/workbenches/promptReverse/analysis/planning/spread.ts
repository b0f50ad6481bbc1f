/** Picks `count` items, spread evenly from the first to the last. A single one is the middle. */
export function pickSpread<Item>(items: readonly Item[], count: number): Item[] {
  if (items.length <= count) return [...items];
  if (count <= 1) {
    const middle = Math.floor(items.length / 2);
    return items.slice(middle, middle + Math.max(0, count));
  }
  const positions = Array.from({ length: count }, (_, at) =>
    Math.round((at * (items.length - 1)) / (count - 1)),
  );
  return items.filter((_, at) => positions.includes(at));
}
