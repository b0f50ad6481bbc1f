/** The middle of several measurements: a busy moment of the machine spoils one, not all. */
export function median(values: readonly number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

/** Prints a figure that has a limit. Every such line ends with its verdict. */
export function printVerdict(line: string, holdsLimit: boolean): void {
  console.log(`${line} ${holdsLimit ? 'ok' : 'SHORT'}`);
}

type Measure = () => Promise<number>;

export interface Turns {
  /** The medians of each side. */
  ours: number;
  theirs: number;
  /** The median of the rounds' own ratios: both halves of a round saw the same machine. */
  ratio: number;
}

/** Measures both in turn. Who goes first changes with every round, since each leaves work behind for the next. */
export async function measureInTurns(ours: Measure, theirs: Measure, rounds = 9): Promise<Turns> {
  // The first run of each fills caches and creates profiles.
  await ours();
  await theirs();
  const figures: { our: number; their: number }[] = [];
  for (let round = 0; round < rounds; round++) {
    figures.push(
      round % 2 ? { their: await theirs(), our: await ours() } : { our: await ours(), their: await theirs() },
    );
  }
  return {
    ours: median(figures.map(({ our }) => our)),
    theirs: median(figures.map(({ their }) => their)),
    ratio: median(figures.map(({ our, their }) => our / their)),
  };
}

export interface Comparison {
  name: string;
  reference: string;
  /** Both answer their time in milliseconds. */
  ours: Measure;
  theirs: Measure;
  /** How many times the reference's time ours may take. Without it the line has no verdict. */
  limit?: number;
  rounds?: number;
}

const shownTime = (ms: number) => `${ms.toFixed(ms < 100 ? 1 : 0)} ms`;

/** Prints one line with the ratio of the two times. */
export async function compareTimes({ name, reference, ours, theirs, limit, rounds }: Comparison) {
  const turns = await measureInTurns(ours, theirs, rounds);
  const line = `${name}: ${turns.ratio.toFixed(2)} × ${reference}`;
  const times = `${shownTime(turns.ours)}, ${shownTime(turns.theirs)}`;
  if (limit === undefined) console.log(`${line} (${times})`);
  else printVerdict(`${line} (limit ${limit}; ${times})`, turns.ratio <= limit);
}
