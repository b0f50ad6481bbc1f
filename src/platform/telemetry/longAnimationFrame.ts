interface ScriptTiming {
  duration: number;
  invoker?: string;
  invokerType?: string;
  sourceFunctionName?: string;
  sourceURL?: string;
  sourceCharPosition?: number;
}

export interface LongAnimationFrameEntry {
  startTime: number;
  duration: number;
  renderStart?: number;
  styleAndLayoutStart?: number;
  scripts?: readonly ScriptTiming[];
}

const finite = (value: number | undefined) => (Number.isFinite(value) ? Number(value) : 0);

/** Without the characters that separate the parts of a report. */
const clean = (text = '') => text.replace(/[|,[\]\s]/g, '_') || '-';

/** An invoker may be an address too, and an address may carry a key or the name of a user's file. */
const withoutQuery = (text = '') => text.replace(/\?.*$/s, '');

function describeScript(script: ScriptTiming): string {
  const invoker = withoutQuery(script.invoker).replace(/\[src=.*$/s, '') || script.invokerType;
  const file = withoutQuery(script.sourceURL).replace(/^.*\//s, '');
  const place = `${clean(file)}:${script.sourceCharPosition ?? '-'}`;
  const parts = [clean(invoker), clean(script.sourceFunctionName), place, `${Math.round(script.duration)}ms`];
  return parts.join('|').slice(0, 120);
}

/** Where the time of a slow frame went. */
export function summarizeLongAnimationFrame(entry: LongAnimationFrameEntry) {
  const start = finite(entry.startTime);
  const duration = finite(entry.duration);
  const end = start + duration;
  const layoutStart = finite(entry.styleAndLayoutStart);
  const [longest] = (entry.scripts ?? [])
    .filter(script => Number.isFinite(script.duration))
    .sort((one, other) => other.duration - one.duration);
  return {
    start,
    duration,
    scriptMs: Math.max(0, finite(entry.renderStart) - start),
    styleLayoutMs: layoutStart > start && layoutStart < end ? end - layoutStart : 0,
    topScript: longest && describeScript(longest),
  };
}
