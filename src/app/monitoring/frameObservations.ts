/** The long tasks and long frames that the browser has measured lately. */
import type { ActivityProbes } from '@/canvas/model/stalls/records';
import { attempt } from '@/common/attempt';
import { recentOperations } from '@/common/recentOperations';
import { summarizeLongAnimationFrame } from '@/platform/telemetry/longAnimationFrame';

interface Span {
  start: number;
  duration: number;
}

const kept = 30;
const recentMs = 5000;
const listed = 5;

/** A ring of one kind of entries. It stays empty in a browser that doesn't measure them. */
function observe<Entry extends Span>(type: string, summarize: (entry: PerformanceEntry) => Entry) {
  let ring: Entry[] = [];
  const add = (entries: PerformanceEntry[]) => {
    // The oldest go first: with 30 held and 2 coming in, the first 2 drop out.
    ring = [...ring, ...entries.map(summarize)].slice(-kept);
  };
  const observer = attempt(() => {
    // A browser without this list isn't ruled out, only one whose list lacks the type.
    if (PerformanceObserver.supportedEntryTypes?.includes(type) === false) return undefined;
    const made = new PerformanceObserver(list => add(list.getEntries()));
    // Buffered also brings entries from before the observer was made, such as long tasks during
    // the start.
    made.observe({ type, buffered: true });
    return made;
  });
  return {
    isObserved: observer !== undefined,
    // Takes the entries that are queued but not yet delivered to the callback. Without this, a
    // look right after a stall could miss the very task that caused it.
    drain: () => add(observer?.takeRecords() ?? []),
    // Takes what overlaps the stretch from at - ms to at. With at 10000 and ms 5000, an entry from
    // 4000 that lasts 1500 counts, as it ends at 5500; one that ends at 4900 doesn't, nor does one
    // that starts after 10000.
    within: (at: number, ms: number) =>
      ring.filter(({ start, duration }) => start <= at && start + duration >= at - ms),
  };
}

function listRecent<Entry>(entries: Entry[], describe: (entry: Entry) => string): string {
  return entries.slice(-listed).map(describe).join(',');
}

/** `marginMs` is how long before the trouble its cause may have begun. */
export function observeFrames(marginMs: number) {
  // A task's name says in whose frame it ran.
  const tasks = observe('longtask', ({ startTime, duration, name }) => ({
    start: startTime,
    duration,
    name,
  }));
  const frames = observe('long-animation-frame', summarizeLongAnimationFrame);
  const { round } = Math;

  const probes: ActivityProbes = {
    drainObservations() {
      tasks.drain();
      frames.drain();
    },
    // Offsets are relative to the trouble, so a step 200 ms before it ends in @-200ms.
    getRecentOps: at =>
      listRecent(recentOperations(at - recentMs), step => `${step.name}@${round(step.at - at)}ms`),
    getRecentLongTasks: at =>
      listRecent(tasks.within(at, recentMs), task => `${round(task.duration)}ms:${task.name}`),
    getRecentLoafs: at =>
      listRecent(
        frames.within(at, recentMs),
        frame =>
          `${round(frame.duration)}ms(script:${round(frame.scriptMs)}/layout:${round(frame.styleLayoutMs)})`,
      ),
    // The longest frame that names a script wins. The sort leaves the ring in its order, since
    // within returns a new array.
    getTopScript: (at, lengthMs) =>
      frames
        .within(at, lengthMs + marginMs)
        .sort((one, other) => other.duration - one.duration)
        .find(frame => frame.topScript)?.topScript,
    // Leaves out the page's own tasks and those whose frame the browser couldn't tell.
    getForeignLongTasks: (at, lengthMs) =>
      tasks.within(at, lengthMs + marginMs).filter(({ name }) => name !== 'self' && name !== 'unknown')
        .length,
  };

  return {
    probes,
    // A hole needs silence from both kinds, and both must be measured: where either isn't, silence
    // proves nothing and the answer is no.
    isTimeHole: (at: number, stallMs: number) =>
      [tasks, frames].every(kind => kind.isObserved && kind.within(at, stallMs + marginMs).length === 0),
  };
}
