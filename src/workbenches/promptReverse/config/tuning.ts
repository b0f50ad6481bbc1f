/*
 * Turns delivered settings of unknown shape into a complete set of numbers and a language for the
 * analysis. parseTuning reads one group after the other, and numbersOf walks the built-in keys of
 * each, so that the result has exactly the built-in shape. The range tables above it decide how
 * far a delivered number may go.
 */
import { isRecord } from '@/common/isRecord';
import { type PromptReverseTuning, promptReverseTuning } from '@/platform/features/promptReverse/tuning';

type Bounds = [least: number, most: number];

/** The allowed range of each number. Others would stop every run, or cost far more than anybody expects. */
const groupBounds: Record<keyof Omit<PromptReverseTuning, 'frames' | 'asrLanguage'>, Bounds> = {
  timeoutMs: [5000, 1_800_000],
  temperature: [0, 2],
  maxAttempts: [1, 5],
  sceneCut: [0, 60_000],
};

/**
 * Unlike the groups above, each number of the frames has a range of its own, looked up by its key.
 */
const frameBounds: Record<keyof PromptReverseTuning['frames'], Bounds> = {
  max: [1, 64],
  min: [1, 64],
  intervalSeconds: [0.25, 60],
  windowSeconds: [1, 600],
  maxBatches: [1, 32],
  perBatch: [1, 16],
  scaleMax: [160, 3840],
  sheetJpegQuality: [0.1, 1],
};

function numbersOf<Numbers extends Record<string, number>>(
  value: unknown,
  builtIn: Numbers,
  boundsOf: (key: string) => Bounds,
): Numbers {
  const given = isRecord(value) ? value : {};
  const numbers = Object.entries(builtIn).map(([key, number]) => {
    const [least, most] = boundsOf(key);
    const delivered = given[key];
    const isNumber = typeof delivered === 'number' && Number.isFinite(delivered);
    // A number outside its range moves to the nearest end, so a temperature of 3 becomes 2. NaN,
    // infinity or a number given as text counts as missing and yields the built-in value, which
    // isn't limited.
    return [key, isNumber ? Math.min(most, Math.max(least, delivered)) : number];
  });
  return Object.fromEntries(numbers) as Numbers;
}

/** Reads the delivered numbers, limited to their ranges. Missing ones are replaced by the built-in ones. */
export function parseTuning(value: unknown): PromptReverseTuning {
  const given = isRecord(value) ? value : {};
  // All numbers within such a group share one range, so the key is ignored here.
  const group = <Name extends keyof typeof groupBounds>(name: Name) =>
    numbersOf(given[name], promptReverseTuning[name], () => groupBounds[name]);
  const { asrLanguage } = given;
  return {
    timeoutMs: group('timeoutMs'),
    temperature: group('temperature'),
    maxAttempts: group('maxAttempts'),
    frames: numbersOf(
      given.frames,
      promptReverseTuning.frames,
      key => frameBounds[key as keyof typeof frameBounds],
    ),
    sceneCut: group('sceneCut'),
    asrLanguage:
      typeof asrLanguage === 'string' && asrLanguage.trim() ? asrLanguage : promptReverseTuning.asrLanguage,
  };
}
