/*
 * Follows one job from opening to settling, with the tracker mocked and the time faked, so that
 * the uid, the order of the two events and the elapsed time can be checked exactly.
 */
import { expect, test, vi } from 'vitest';
import { emitJobStart, openTelemetryJob, settleTelemetryJob, telemetryJobStartedAt } from './jobTelemetry';
import { trackEvent } from './trackEvent';

vi.mock('./trackEvent', () => ({ trackEvent: vi.fn() }));

test('an owner has one open job, told when it starts and when it ends', () => {
  vi.useFakeTimers({ now: 1000 });
  const { jobUid, isNew } = openTelemetryJob('node-1');
  if (isNew) emitJobStart({ featureKey: 'comic.page', jobUid, entry: 'panel' });
  vi.setSystemTime(3500);
  expect(openTelemetryJob('node-1')).toEqual({ jobUid, isNew: false });
  expect(openTelemetryJob('node-2').jobUid).not.toBe(jobUid);

  // Read before settling, which forgets the job. It is 1000 here, hence the expected `value` of
  // 3500 - 1000 = 2500.
  const startedAt = telemetryJobStartedAt(jobUid) ?? 0;
  settleTelemetryJob({ featureKey: 'comic.page', jobUid, status: 'failed', startedAt, errorCode: 'full' });
  expect(vi.mocked(trackEvent).mock.calls).toMatchObject([
    ['job.start', { feature_key: 'comic.page', job_uid: jobUid, entry: 'panel' }],
    ['job.settle', { value: 2500, job_uid: jobUid, status: 'failed', error_code: 'full' }],
  ]);
  expect(telemetryJobStartedAt(jobUid)).toBeUndefined();
  expect(openTelemetryJob('node-1')).toMatchObject({ isNew: true });
  vi.useRealTimers();
});
