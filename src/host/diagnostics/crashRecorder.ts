/*
 * Sorts the ends of page and child processes into expected ones and crashes, and hands a marker of
 * each crash to the store. Both kinds pass through the same test, which takes a memory snapshot,
 * limits repeats and leaves out clean, expected and closing-time exits. Other code can also call
 * mark directly, which skips that test. The count of GPU failures is kept apart from the markers
 * and lasts as long as the recorder.
 */
import { randomBytes } from 'node:crypto';
import { attempt } from '@/common/attempt';
import type { CrashMarker } from '@/common/bridge/diagnosticsApi';
import type { Diagnostic } from '@/common/diagnostic';
import { mainLog } from '../mainLog';
import type { CrashMarkerStore } from './crashMarkerStore';
import { countRecentDriverResets } from './driverResets';
import { appUptimeMs } from './mainDiagnostic';
import type { ChildDeparture, Departure } from './records';

export interface CrashRecorderParts {
  store: Pick<CrashMarkerStore, 'append'>;
  buildDiagnostic(extra: Pick<Diagnostic, 'session'>): Diagnostic;
  recordProcessSnapshot(label: string): unknown;
  /** The studio is closing, or the system is ending the user's session. */
  isEnding(): boolean;
}

type Finding = Pick<CrashMarker, 'kind' | 'reason' | 'exitCode' | 'processType'> &
  Partial<Pick<CrashMarker, 'recovered' | 'occurredAt'>>;

const repeatMs = 5000;

/** SIGTERM, and the three codes with which Windows ends processes at log-off and shutdown. */
const expectedExitCodes = [15, 0x40010004, 0xc000013a, 0xc000026b];

/**
 * The five seconds run from the last allowed event, not from the last one seen. Crashes at 0, 2
 * and 6 s are allowed, skipped and allowed again, so a steady series still leaves a marker now and
 * then.
 */
function createSignatureLimiter() {
  const seen = new Map<string, { at: number; skipped: number }>();
  return (signature: string, now: number) => {
    const last = seen.get(signature);
    if (last && now - last.at < repeatMs) return { allowed: false, skipped: ++last.skipped };
    seen.set(signature, { at: now, skipped: 0 });
    return { allowed: true, skipped: 0 };
  };
}

/** Decides which ends of processes are crashes, and leaves a marker of each. */
export function createCrashRecorder(parts: CrashRecorderParts) {
  const { store, buildDiagnostic, recordProcessSnapshot, isEnding } = parts;
  const askLimiter = createSignatureLimiter();
  let gpuCrashes = 0;

  // The finding is spread after the defaults, so it can set its own recovered and occurredAt. A
  // diagnostic that can't be built is replaced by an empty one, so that the marker itself is not
  // lost.
  function mark(finding: Finding, session: Diagnostic['session']): void {
    store.append({
      incidentUid: randomBytes(16).toString('hex'),
      recovered: false,
      occurredAt: Date.now(),
      appUptimeMs: appUptimeMs(),
      ...finding,
      diagnostic: attempt(() => buildDiagnostic({ session })) ?? {},
    });
  }

  // The limiter is asked before the other conditions, so even an end that leaves no marker starts
  // the five seconds for its signature. The snapshot is not waited for.
  function isWorthMarker(tag: string, signature: string, { reason, exitCode = 0 }: Departure): boolean {
    recordProcessSnapshot(tag);
    const { allowed, skipped } = askLimiter(signature, Date.now());
    if (!allowed) mainLog('warn', tag, `同签名 5s 内第 ${skipped} 条被限流，不落标记`);
    // Exit codes may arrive as signed 32-bit numbers. The shift makes them unsigned, so
    // -1073741510 becomes 0xc000013a and matches the list.
    return allowed && reason !== 'clean-exit' && !isEnding() && !expectedExitCodes.includes(exitCode >>> 0);
  }

  return {
    mark,
    gpuCrashes: () => gpuCrashes,

    notePageGone(departure: Departure, recovered: boolean): void {
      if (!isWorthMarker('render-process-gone', `renderer:${departure.reason}`, departure)) return;
      mark(
        { kind: 'renderer', ...departure, processType: 'renderer', recovered },
        { exit_code: departure.exitCode, process_type: 'renderer' },
      );
    },

    async noteChildGone(departure: ChildDeparture): Promise<void> {
      const { type, reason, exitCode, name, serviceName } = departure;
      const isClean = reason === 'clean-exit';
      const names = `${name ? ` name=${name}` : ''}${serviceName ? ` service=${serviceName}` : ''}`;
      const line = `type=${type} reason=${reason} exitCode=${exitCode ?? '?'}${names}`;
      mainLog(isClean ? 'info' : 'error', 'child-process-gone', line);
      if (isClean) return;
      // Counted ahead of the limiter, so quick repeats that leave no marker still raise the
      // number.
      if (type === 'GPU') gpuCrashes++;
      if (!isWorthMarker('child-process-gone', `child:${type}:${reason}`, departure)) return;
      // Taken before the driver log is queried, which may last up to three seconds, so that the
      // marker bears the time of the crash.
      const occurredAt = Date.now();
      const resets = type === 'GPU' ? await countRecentDriverResets() : undefined;
      mark(
        { kind: 'child', reason, exitCode, processType: type, occurredAt },
        { exit_code: exitCode, process_type: type, service_name: serviceName, tdr_recent: resets },
      );
    },
  };
}

export type CrashRecorder = ReturnType<typeof createCrashRecorder>;
