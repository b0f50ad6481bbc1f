/*
 * Turns the telemetry reports in the site's state into three lists of lines to show: incidents,
 * usage and feedback. One report can add to several of them, since its incidents and events are
 * read whatever its path is, while feedback and heartbeats are told by the path's end. The reports
 * are cast and not checked, so every field of `Report` is optional.
 */
import type { SiteState } from './state';

interface Report {
  type?: string;
  feature?: string;
  user_note?: string;
  error_message?: string;
  client_submitted_at?: number;
  events?: { event_name?: string; occurred_at?: string; attrs?: { status?: string } }[];
  incidents?: {
    kind?: string;
    reason?: string;
    occurred_at?: string;
    severity_ms?: number;
    diagnostic?: { error?: { message?: string } };
  }[];
  version?: string;
}

export interface ReportLine {
  title: string;
  summary: string;
  occurredAt?: string;
  record: unknown;
}

const incidentTitles: Record<string, string> = {
  blank_screen: '白屏',
  child: '子进程崩溃',
  heavy_freeze: '严重卡顿',
  interaction_jank: '交互卡顿',
  js_error: '脚本错误',
  renderer: '页面崩溃',
};

const words = (...parts: unknown[]) => parts.filter(Boolean).join(' · ');

/** The reports that have arrived, one line for each incident, event, heartbeat and feedback; the newest first. */
export function listReports({ reports }: Pick<SiteState, 'reports'>) {
  const incidents: ReportLine[] = [];
  const usage: ReportLine[] = [];
  const feedback: ReportLine[] = [];
  for (const { path, report } of reports as { path: string; report: Report }[]) {
    for (const record of report.incidents ?? []) {
      const { kind = '', reason, severity_ms, diagnostic } = record;
      // A missing or zero duration stays falsy here, so `words` leaves it out instead of showing
      // "undefined ms".
      const summary = words(reason, severity_ms && `${severity_ms} ms`, diagnostic?.error?.message);
      // Adding at the front turns the order round, so the reports have to come oldest first.
      incidents.unshift({
        title: incidentTitles[kind] ?? kind,
        summary,
        occurredAt: record.occurred_at,
        record,
      });
    }
    for (const record of report.events ?? []) {
      const summary = words(record.event_name, record.attrs?.status);
      usage.unshift({ title: '事件', summary, occurredAt: record.occurred_at, record });
    }
    if (path.endsWith('/feedback')) {
      const { feature = '', user_note, error_message, client_submitted_at: time } = report;
      // `toISOString` throws on an invalid date, so a report without a time gets none.
      const occurredAt = time ? new Date(time).toISOString() : undefined;
      feedback.unshift({
        title: feature,
        summary: words(user_note, error_message),
        occurredAt,
        record: report,
      });
    }
    if (path.endsWith('/heartbeat'))
      usage.unshift({ title: '心跳', summary: `v${report.version}`, record: report });
  }
  return { incidents, usage, feedback };
}
