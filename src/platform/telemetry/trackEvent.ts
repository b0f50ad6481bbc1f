import { errorExcerpt } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { settingsKeys } from '@/common/settings';
import { getCurrentConfigs } from '../features/currentConfigs';
import { readAccountId } from '../identity';
import { platformHost } from '../platformHost';
import { createSettingsArrayStore, type DeliveryFailure } from '../retryOutbox';
import { buildEvent, type TelemetryEvent, type TelemetryEventName, toSentForm } from './eventSchema';
import { classifyReportFailure, postReport } from './postReport';
import { createTelemetryClient } from './telemetryClient';

let appVersion = '';

/** The back end may switch a single version's telemetry off. */
export function setTelemetryAppVersion(version: string): void {
  appVersion = version;
}

const drops = new Map<string, number>();
const countDrop = (reason: string, count = 1) => void drops.set(reason, (drops.get(reason) ?? 0) + count);

async function sendTelemetryBatch(stored: TelemetryEvent[]): Promise<unknown> {
  const account = Number(stored[0]?.account_id);
  const body = {
    events: stored.flatMap(toSentForm),
    platform: platformHost.shell.platform,
    api_id: account > 0 ? account : null,
  };
  return body.events.length > 0 ? (await postReport('events', body, '遥测上报失败')).control : undefined;
}

const lastFailureLine = { at: -Infinity, suppressed: 0 };

/** A line a minute at most: without a network every batch fails. */
function logTelemetryFailure(path: string, error: unknown, count: number): DeliveryFailure {
  const kind = classifyReportFailure(error);
  if (Date.now() - lastFailureLine.at < 60_000) {
    lastFailureLine.suppressed++;
  } else if (platformHost.kind !== 'web') {
    const more =
      lastFailureLine.suppressed > 0 ? ` (+${lastFailureLine.suppressed} suppressed in last 60s)` : '';
    const why = errorExcerpt(error, 120);
    const message = `send failed path=${path} kind=${kind} n=${count} ${why}${more}`;
    platformHost.shell.logError({ level: 'warn', source: 'telemetry', message });
    Object.assign(lastFailureLine, { at: Date.now(), suppressed: 0 });
  }
  return kind;
}

const parked = createSettingsArrayStore<TelemetryEvent>(settingsKeys.telemetryOutbox);
const mostParked = 500;

/** Keeps events for a later flush, also of another start. Done when it returns. */
function park(events: readonly TelemetryEvent[]): void {
  if (events.length === 0) return;
  const all = [...parked.read(), ...events];
  if (parked.write(all.slice(-mostParked)) && all.length > mostParked)
    countDrop('outbox_full', all.length - mostParked);
}

function readConfig() {
  const config = getCurrentConfigs()['telemetry.client'];
  const listOf = (value: unknown) => (Array.isArray(value) ? value : []);
  // The settings may carry a control of their own, which holds until the server answers with one.
  const control = isRecord(config.control) ? config.control : {};
  return {
    ...config,
    ...control,
    eventAllow: listOf(config.eventAllow),
    disabledVersions: listOf(config.disabledVersions),
  };
}

const telemetryClient = createTelemetryClient({
  send: sendTelemetryBatch,
  onFailure: (error, count) => logTelemetryFailure('flush', error, count),
  enqueue: park,
  onDrop: countDrop,
  readConfig,
  appVersion: () => appVersion,
});

export const {
  isEnabled: isTelemetryAllowed,
  isPausedNow: isTelemetryPaused,
  applyControl,
} = telemetryClient;

/** Records an event of the schema from its fields, side by side. Never throws. */
export function trackEvent(name: TelemetryEventName, fields: Record<string, unknown> = {}): void {
  try {
    const event = buildEvent(name, fields);
    if (typeof event === 'string') countDrop(event);
    else telemetryClient.record({ ...event, account_id: readAccountId() });
  } catch {
    countDrop('error');
  }
}

function recordDrops(): void {
  const counted = [...drops];
  drops.clear();
  for (const [reason, value] of counted) trackEvent('telemetry.dropped', { reason, value });
}

/** Sends what waits, from this start and from earlier ones. */
export async function flushTelemetry(): Promise<void> {
  recordDrops();
  if (isTelemetryAllowed() && !isTelemetryPaused()) {
    telemetryClient.takeBack(parked.read());
    parked.write([]);
  }
  await telemetryClient.flushNow();
}

/** For a page that may be going: nothing that is sent now is sure to arrive. */
export function parkTelemetry(): void {
  recordDrops();
  park(telemetryClient.takePending());
}
