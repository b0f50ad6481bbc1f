import { attempt } from '@/common/attempt';
import { platformHost } from '@/platform/platformHost';
import type { Activity, CanvasContext } from './records';

/** The browser edition has no log to keep it. */
export function logToHost(source: string, level: 'info' | 'warn', message: string): void {
  if (platformHost.kind !== 'web') attempt(() => platformHost.shell.logError({ level, source, message }));
}

/** One part of a log line; left out for an unknown value. */
export const part = (name: string, value: unknown, unit = '') =>
  value === undefined ? undefined : `${name}=${value}${unit}`;

export const listPart = (name: string, list: string | undefined) => part(name, list && `[${list}]`);

export const joinParts = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' | ');

export const canvasParts = ({ view = 'unknown', nodeCount, edgeCount }: CanvasContext) =>
  joinParts(part('view', view), part('nodes', nodeCount ?? '?'), part('edges', edgeCount ?? '?'));

export function kindsPart({
  imageNodeCount: images,
  videoNodeCount: videos,
  audioNodeCount: sounds,
}: CanvasContext) {
  if ((images ?? videos ?? sounds) === undefined) return undefined;
  return `kinds=img:${images ?? '?'}/vid:${videos ?? '?'}/aud:${sounds ?? '?'}`;
}

export const activityParts = (activity: Activity) =>
  joinParts(
    part('rendered', activity.rendered),
    part('mountBurst', activity.mountBurst),
    part('decode', activity.decodeActive, `/${activity.decodeWaiting}`),
    listPart('ops', activity.recentOps),
    listPart('longtask', activity.recentLongTasks),
  );
