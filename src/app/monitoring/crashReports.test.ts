/*
 * Runs reportCrashMarkers over markers of different ages, with a sender that fails for one of
 * them, and checks which were sent and which the host was told to clear.
 */
import { expect, test, vi } from 'vitest';
import type { CrashMarker } from '@/common/bridge/diagnosticsApi';
import { reportCrashMarkers } from './crashReports';

/**
 * The vi.mock factories are hoisted above the rest of the module, so what they use must be hoisted
 * too.
 */
const sent = vi.hoisted((): string[] => []);
vi.mock('@/platform/telemetry/trackEvent', () => ({ trackEvent() {} }));
vi.mock('@/platform/telemetry/incidents', () => ({
  async sendIncidents([{ incident_uid }]: [{ incident_uid: string }]) {
    if (incident_uid === 'refused') throw new Error('offline');
    sent.push(incident_uid);
  },
}));

test('a marker goes when it has arrived or is out of date, and stays when it has not', async () => {
  const hour = 3_600_000;
  // The limit is seven days, 168 hours: 167 still goes, 169 is cleared unsent, and so is a marker
  // from the future.
  const ages = { fresh: 0, refused: 0, week: 167 * hour, older: 169 * hour, future: -hour };
  const markers = Object.entries(ages).map(
    ([incidentUid, age]) => ({ incidentUid, occurredAt: Date.now() - age }) as CrashMarker,
  );
  const cleared: string[] = [];
  await reportCrashMarkers({
    peekCrashMarkers: async () => markers,
    clearCrashMarkers: async uids => ({ success: cleared.push(...uids) > 0 }),
  });
  expect(sent).toEqual(['fresh', 'week']);
  expect(cleared).toEqual(['fresh', 'week', 'older', 'future']);
});
