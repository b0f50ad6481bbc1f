import { codedError } from '@/common/errors';
import { pause } from '../transport/pause';

export type PollKind = 'image' | 'video' | 'audio';

/** Polls begin quickly, since many tasks are done within seconds, and slow down to the steady wait. */
interface Schedule {
  attempts: number;
  /** The waits of the first attempts, in milliseconds. */
  first: readonly number[];
  steady: number;
}

const schedules: Record<PollKind, Schedule> = {
  image: { attempts: 600, first: [1000, 1500, 2000], steady: 3000 },
  video: { attempts: 720, first: [3000, 3000, 4000], steady: 5000 },
  audio: { attempts: 600, first: [1000, 1500, 2000], steady: 3000 },
};

/** How often a task of this kind is asked about before the poll gives up. */
export function pollAttempts(kind: PollKind): number {
  return schedules[kind].attempts;
}

/** The wait before an attempt, counted from 0. */
export function pollDelayMs(kind: PollKind, attempt: number): number {
  const { first, steady } = schedules[kind];
  return first[attempt] ?? steady;
}

export interface PollOptions<Result> {
  kind: PollKind;
  /** Asks once; nothing means that the task still runs. What it throws ends the poll. */
  ask: (attempt: number) => Promise<Result | undefined>;
  /** Why the questions had no answer, for the failure after the last attempt. */
  lastError?(): string;
  attempts?: number;
  /** Replaces the schedule's waits. */
  interval?: number;
}

const goOn = '点「重新连接」继续等';

/** Puts another advice into the text about a task that takes too long, for places with their own way to go on. */
export const withWayToGoOn = (text: string, way: string) => text.replace(goOn, way);

/** The one poll loop: waits before every attempt, the first included. */
export async function pollUntilDone<Result>({
  kind,
  ask,
  lastError,
  attempts = pollAttempts(kind),
  interval,
}: PollOptions<Result>): Promise<Result> {
  for (let attempt = 0; attempt < attempts; attempt++) {
    await pause(interval ?? pollDelayMs(kind, attempt));
    const result = await ask(attempt);
    if (result !== undefined) return result;
  }
  const reason = lastError?.();
  const text = `还没有做完。${goOn}，不会再扣费`;
  throw codedError('WATCHDOG_TIMEOUT_POLL', reason ? `${text}（最近一次查询：${reason}）` : text);
}
