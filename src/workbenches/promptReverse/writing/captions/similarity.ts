interface Block {
  /** The block's start in each text. */
  a: number;
  b: number;
  length: number;
}

/** The longest run of characters that both ranges share; the first of several. */
function longestBlock(a: string[], b: string[], from: Block, to: Block): Block {
  let best: Block = { a: from.a, b: from.b, length: 0 };
  let lengths = new Uint32Array(to.b - from.b + 1);
  for (let i = from.a; i < to.a; i++) {
    const next = new Uint32Array(lengths.length);
    for (let j = from.b; j < to.b; j++) {
      if (a[i] !== b[j]) continue;
      const length = (lengths[j - from.b] ?? 0) + 1;
      next[j - from.b + 1] = length;
      if (length > best.length) best = { a: i - length + 1, b: j - length + 1, length };
    }
    lengths = next;
  }
  return best;
}

/** How alike two texts are (Ratcliff and Obershelp): the share of characters in common runs, and the longest run. */
export function textSimilarity(one: string, other: string): { ratio: number; longestBlock: number } {
  const [a, b] = [[...one], [...other]];
  const total = a.length + b.length;
  if (total === 0) return { ratio: 1, longestBlock: 0 };
  let [matched, longest] = [0, 0];
  const ranges: [Block, Block][] = [
    [
      { a: 0, b: 0, length: 0 },
      { a: a.length, b: b.length, length: 0 },
    ],
  ];
  for (let range = ranges.pop(); range; range = ranges.pop()) {
    const [from, to] = range;
    const block = longestBlock(a, b, from, to);
    if (block.length === 0) continue;
    matched += block.length;
    longest = Math.max(longest, block.length);
    const end = { a: block.a + block.length, b: block.b + block.length, length: 0 };
    ranges.push([from, block], [end, to]);
  }
  return { ratio: (2 * matched) / total, longestBlock: longest };
}

const countOf = (characters: readonly string[]) => {
  const counts = new Map<string, number>();
  for (const character of characters) counts.set(character, (counts.get(character) ?? 0) + 1);
  return counts;
};

/**
 * Whether a stretch of a long text is nearly the given one. Comparing every stretch in full would stop the page for
 * seconds, so that only those with enough common characters are compared.
 */
export function holdsNearly(
  long: string,
  text: string,
  { least, most, ratio, block }: { least: number; most: number; ratio: number; block: number },
): boolean {
  const characters = [...long];
  const wanted = [...text];
  for (let length = least; length <= Math.min(most, characters.length); length++) {
    const needed = (ratio * (wanted.length + length)) / 2;
    const missing = countOf(wanted);
    let common = 0;
    for (let end = 0; end < characters.length; end++) {
      const entering = characters[end] ?? '';
      const left = missing.get(entering);
      if (left !== undefined) {
        if (left > 0) common++;
        missing.set(entering, left - 1);
      }
      const start = end - length;
      const leaving = missing.get(characters[start] ?? '');
      if (start >= 0 && leaving !== undefined) {
        if (leaving >= 0) common--;
        missing.set(characters[start] ?? '', leaving + 1);
      }
      if (start < -1 || common < needed) continue;
      const likeness = textSimilarity(characters.slice(start + 1, end + 1).join(''), text);
      if (likeness.ratio >= ratio && likeness.longestBlock >= block) return true;
    }
  }
  return false;
}
