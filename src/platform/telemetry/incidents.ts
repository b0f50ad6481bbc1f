import { type Diagnostic, sanitizeDiagnostic } from '@/common/diagnostic';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { platformHost } from '../platformHost';
import { createRetryOutbox, createSettingsArrayStore } from '../retryOutbox';
import { normalizeError } from './normalizeError';
import { classifyReportFailure, postReport } from './postReport';
import { applyControl, isTelemetryAllowed, isTelemetryPaused } from './trackEvent';

/** One detailed report of something that went wrong. */
export interface Incident {
  incident_uid: string;
  occurred_at: string;
  kind: string;
  reason?: string;
  severity_ms?: number;
  recovered: boolean;
  diagnostic: Diagnostic;
}

export const newIncidentUid = () => crypto.randomUUID().replaceAll('-', '');

const sanitized = (incident: Incident) => ({
  ...incident,
  diagnostic: sanitizeDiagnostic(incident.diagnostic),
});

/** Throws when they didn't arrive. */
export async function sendIncidents(incidents: readonly Incident[]): Promise<void> {
  if (incidents.length === 0 || !isTelemetryAllowed()) return;
  if (isTelemetryPaused()) throw new Error('telemetry is paused');
  const body = { incidents: incidents.map(sanitized), sent_at: new Date().toISOString() };
  applyControl((await postReport('incidents', body, '异常明细上报失败')).control);
}

export const incidentOutbox = createRetryOutbox<Incident>({
  store: createSettingsArrayStore(settingsKeys.incidentOutbox),
  send: incident => sendIncidents([incident]),
  keyOf: incident => incident.incident_uid,
  max: 20,
  classify: classifyReportFailure,
});

/** Sends an incident; one that can't be sent now waits for a later flush. */
export async function deliverIncident(incident: Incident): Promise<void> {
  await sendIncidents([incident]).catch(error =>
    incidentOutbox.enqueue(sanitized(incident), classifyReportFailure(error)),
  );
}

/** For a page that is going: the next one sends it. */
export function parkIncident(incident: Incident): void {
  incidentOutbox.enqueueSync([sanitized(incident)]);
}

/** Empty where there is no host, or it doesn't answer. */
export async function readMainDiagnostic(): Promise<Diagnostic> {
  try {
    return await platformHost.shell.getMainDiagnostic();
  } catch {
    return {};
  }
}

const weekMs = 7 * 86_400_000;
const mostPerPage = 5;
const mostRemembered = 50;

/** Browsers raise these without anything being wrong. */
const harmless = /^NonError -$|ResizeObserver loop|^AbortError /;

type DedupEntry = { lastSentMs: number; repeats: number };

/** Reports an error of the page: five at most for each load, and the same one once a week. */
export function createErrorReporter(deliver: (incident: Incident) => unknown) {
  const reported = new Set<string>();
  /** Occurrences that the stored table doesn't count yet. */
  const pending = new Map<string, number>();

  /** Answers how often the error came since it was last told; nothing while that is less than a week ago. */
  function claimWeeklyReport(fingerprint: string, now: number): number | undefined {
    const stored = Object.entries(readJsonSetting(settingsKeys.incidentDedup, isRecord, {}));
    const all = new Map(stored.filter(([, entry]) => isRecord(entry)) as [string, DedupEntry][]);
    for (const [key, entry] of all) entry.repeats = (entry.repeats || 0) + (pending.get(key) ?? 0);
    pending.clear();
    const live = new Map([...all].filter(([, { lastSentMs }]) => now - lastSentMs < weekMs));
    const known = live.get(fingerprint);
    if (known) {
      known.repeats++;
      pending.set(fingerprint, 0);
    } else {
      live.set(fingerprint, { lastSentMs: now, repeats: 0 });
    }
    const newest = [...live]
      .sort(([, one], [, other]) => one.lastSentMs - other.lastSentMs)
      .slice(-mostRemembered);
    writeJsonSetting(settingsKeys.incidentDedup, Object.fromEntries(newest));
    return known ? undefined : (all.get(fingerprint)?.repeats ?? 0);
  }

  function report(source: string, thrown: unknown, now: number): void {
    const error = normalizeError(thrown);
    if (harmless.test(`${error.name} ${error.message}`)) return;
    const fingerprint = [error.name, error.message.slice(0, 80).replace(/\d+/g, '#'), error.frame].join('|');
    const recovered = source !== 'error-boundary';
    if (
      reported.has(fingerprint) ||
      (recovered && pending.has(fingerprint)) ||
      reported.size >= mostPerPage
    ) {
      if (pending.size < mostRemembered) pending.set(fingerprint, (pending.get(fingerprint) ?? 0) + 1);
      return;
    }
    const repeats = recovered ? claimWeeklyReport(fingerprint, now) : 0;
    if (repeats === undefined) return;
    reported.add(fingerprint);
    setTimeout(async () => {
      const diagnostic = {
        ...(await readMainDiagnostic()),
        error: { ...error, ...(repeats > 0 && { repeats }) },
      };
      deliver({
        incident_uid: newIncidentUid(),
        occurred_at: new Date(now).toISOString(),
        kind: 'js_error',
        reason: source,
        recovered,
        diagnostic,
      });
    });
  }

  return (source: string, thrown: unknown, now = Date.now()): void => {
    try {
      if (isTelemetryAllowed()) report(source, thrown, now);
    } catch {
      // A thrown object may throw when it is looked at; reporting it must not raise another error.
    }
  };
}

export const reportIncident = createErrorReporter(deliverIncident);
