import { fnv1a } from '@/common/fnv1a';
import { isRecord } from '@/common/isRecord';
import type { TelemetryClientConfig } from '../features/defaults';
import type { DeliveryFailure } from '../retryOutbox';
import type { TelemetryEvent } from './eventSchema';

const batchSize = 200;
const shortestIntervalMs = 30_000;

export interface TelemetryClientOptions {
  /** Answers the server's control. */
  send(batch: TelemetryEvent[]): Promise<unknown>;
  /** Tells what kind of failure a batch has met. */
  onFailure(error: unknown, count: number): DeliveryFailure;
  enqueue(events: TelemetryEvent[]): void;
  onDrop(reason: 'gated' | 'fatal_discard', count: number): void;
  readConfig(): TelemetryClientConfig;
  appVersion(): string;
  random?(): number;
  /** How many events are sent without waiting. */
  max?: number;
}

/** A number from 0 to 1 that is the same for all events of a task: they are kept or left out together. */
const shareOf = (taskUid: string): number => (fnv1a(taskUid) >>> 0) / 2 ** 32;

const ratesIn = (sample: unknown): Record<string, number> =>
  Object.fromEntries(
    Object.entries(isRecord(sample) ? sample : {}).flatMap(([name, rate]) =>
      typeof rate === 'number' && Number.isFinite(rate) ? [[name, Math.min(1, Math.max(0, rate))]] : [],
    ),
  );

/** Gathers events and sends them in batches, as far as the settings and the server allow. */
export function createTelemetryClient(options: TelemetryClientOptions) {
  const {
    send,
    onFailure,
    enqueue,
    onDrop,
    readConfig,
    appVersion,
    random = Math.random,
    max = batchSize,
  } = options;
  const control: { enabled?: boolean; flushIntervalMs?: number; sample?: Record<string, number> } = {};
  let buffer: TelemetryEvent[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isFirstTimer = true;
  let pausedUntil = 0;

  const isPausedNow = () => Date.now() < pausedUntil;

  function isEnabled(): boolean {
    const { enabled, disabledVersions } = readConfig();
    return (control.enabled ?? enabled) && !disabledVersions.includes(appVersion());
  }

  /** A rate is given for an event, or for all of tasks ("task") or all others ("ui"). */
  function rateOf(name: string): number {
    const rates = { ...ratesIn(readConfig().sample), ...control.sample };
    return rates[name] ?? rates[name.startsWith('task.') ? 'task' : 'ui'] ?? 1;
  }

  /** Scattered, so that studios which start together don't all send together. */
  function nextDelay(): number {
    const interval = Math.max(shortestIntervalMs, control.flushIntervalMs ?? readConfig().flushIntervalMs);
    const delay = isFirstTimer ? 60_000 * (1 + random()) : interval * (0.8 + 0.4 * random());
    isFirstTimer = false;
    return delay;
  }

  function applyControl(given: unknown): void {
    if (!isRecord(given)) return;
    const { pauseMs, enabled, flushIntervalMs, sample } = given;
    if (Number.isFinite(pauseMs) && Number(pauseMs) > 0) pausedUntil = Date.now() + Number(pauseMs);
    if (typeof enabled === 'boolean') control.enabled = enabled;
    if (Number.isFinite(flushIntervalMs)) control.flushIntervalMs = Number(flushIntervalMs);
    control.sample = { ...control.sample, ...ratesIn(sample) };
  }

  function takePending(): TelemetryEvent[] {
    clearTimeout(timer);
    timer = undefined;
    return buffer.splice(0);
  }

  /** Events that were let through earlier, ahead of newer ones. */
  const takeBack = (events: readonly TelemetryEvent[]) => void buffer.unshift(...events);

  async function flushNow(): Promise<void> {
    const waiting = takePending();
    while (waiting.length > 0) {
      if (isPausedNow()) {
        buffer = [...waiting, ...takePending()];
        timer = setTimeout(flushNow, pausedUntil - Date.now());
        return;
      }
      const [{ account_id } = {}] = waiting;
      const next = waiting.findIndex(event => event.account_id !== account_id);
      const batch = waiting.splice(0, next < 0 ? batchSize : Math.min(next, batchSize));
      try {
        applyControl(await send(batch));
      } catch (error) {
        if (onFailure(error, batch.length) !== 'fatal') return enqueue([...batch, ...waiting]);
        onDrop('fatal_discard', batch.length);
      }
    }
  }

  function record(event: TelemetryEvent): void {
    const { event_name: name, task_uid } = event;
    const { eventAllow } = readConfig();
    if (!isEnabled() || (eventAllow.length > 0 && !eventAllow.includes(name))) {
      if (name !== 'telemetry.dropped') onDrop('gated', 1);
      return;
    }
    const rate = rateOf(name);
    if (rate < 1 && (task_uid ? shareOf(task_uid) : random()) >= rate) return;
    if (buffer.push({ ...event, sample_rate: rate }) >= max) void flushNow();
    else timer ??= setTimeout(flushNow, nextDelay());
  }

  return { record, flushNow, applyControl, isEnabled, isPausedNow, takePending, takeBack };
}
