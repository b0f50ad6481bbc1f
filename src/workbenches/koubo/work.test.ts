import { stubSettingsStore } from '@tests/builders/settingsStore';
import { beforeAll, expect, test } from 'vitest';
import { credentialNames, settingsKeys, writeSetting } from '@/common/settings';
import { saveCredential, serverManagedMarker } from '@/platform/credentials';
import { createKouboState, withStage } from './model/state';
import type { KouboSegment } from './records';
import { canGoOn, isOurs } from './work';

beforeAll(() => void stubSettingsStore());

const piece = (more: Partial<KouboSegment>): KouboSegment => ({
  ...{ index: 0, start: 0, end: 50, durationSec: 50, status: 'running' },
  ...more,
});

/** A long voice whose presenter was being made when the studio was closed. */
function leftWith(segments: KouboSegment[], startedAt = 5) {
  const ledger = { audioUrl: 'a', totalSec: 100, sourceVideo: 'v', segments, startedAt };
  const { stages, ...state } = createKouboState();
  return {
    ...state,
    stages: withStage(stages, 'avatar', { status: 'running', startedAt: 5, segments: ledger }),
  };
}

test('pieces that were ordered are gone on with, by the account that pays for them', async () => {
  const ordered = leftWith([piece({ taskId: 'x', accountId: 'me' }), piece({ status: 'pending' })]);
  expect(canGoOn(ordered, 'avatar')).toBe(true);
  expect(canGoOn(leftWith([piece({ taskId: 'x' }), piece({})]), 'avatar')).toBe(false);
  // Those of an earlier run have nothing to do with this one.
  expect(canGoOn(leftWith([piece({ taskId: 'x' })], 4), 'avatar')).toBe(false);

  writeSetting(settingsKeys.accountId, 'me');
  expect(isOurs(ordered, 'avatar')).toBe(false);
  await saveCredential(credentialNames.parloKey, serverManagedMarker);
  expect(isOurs(ordered, 'avatar')).toBe(true);
  writeSetting(settingsKeys.accountId, 'other');
  expect(isOurs(ordered, 'avatar')).toBe(false);
});
