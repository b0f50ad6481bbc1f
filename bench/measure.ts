/** The middle of several measurements: a busy moment of the machine spoils one, not all. */
export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

export interface Comparison {
  name: string;
  reference: string;
  /** Both answer their time in milliseconds. */
  ours(): Promise<number>;
  theirs(): Promise<number>;
  rounds?: number;
}

/** Measures both in turn, so that they see the same machine, and prints one line with the ratio. */
export async function compareTimes({ name, reference, ours, theirs, rounds = 7 }: Comparison): Promise<void> {
  // The first run of each fills caches and creates profiles.
  await ours();
  await theirs();
  const times: [number, number][] = [];
  for (let round = 0; round < rounds; round++) times.push([await ours(), await theirs()]);
  const [our, their] = [median(times.map(([time]) => time)), median(times.map(([, time]) => time))];
  console.log(
    `${name}: ${(our / their).toFixed(2)} × ${reference} (${Math.round(our)} ms, ${Math.round(their)} ms)`,
  );
}
