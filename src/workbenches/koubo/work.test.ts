/*
 * Checks which account may go on with a presenter run that was left while running. One state is
 * built with its avatar stage still running, then the account in the settings is switched and
 * `isOurs` is asked again about the same state.
 */
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { beforeAll, expect, test } from 'vitest';
import { settingsKeys, writeSetting } from '@/common/settings';
import { createKouboState, withStage } from './model/state';
import type { KouboSegment } from './records';
import { isOurs } from './work';

beforeAll(() => void stubSettingsStore());

const piece = (more: Partial<KouboSegment>): KouboSegment => ({
  index: 0,
  start: 0,
  end: 50,
  durationSec: 50,
  status: 'running',
  ...more,
});

/** A long voice whose presenter was being made when the studio was closed. */
function leftWith(segments: KouboSegment[], startedAt = 5) {
  // The stage itself starts at 5 in every case. By default the ledger has the same start and
  // counts; with 4 it is of another run, so `isOurs` passes over its pieces and their accounts.
  const ledger = { audioUrl: 'a', totalSec: 100, sourceVideo: 'v', segments, startedAt };
  const { stages, ...state } = createKouboState();
  return {
    ...state,
    stages: withStage(stages, 'avatar', { status: 'running', startedAt: 5, segments: ledger }),
  };
}

test('what another account has ordered waits for it, and another device’s run is left to that device', () => {
  const ordered = leftWith([piece({ taskId: 'x', accountId: 'me' }), piece({ status: 'pending' })]);
  writeSetting(settingsKeys.accountId, 'me');
  expect(isOurs(ordered, 'avatar')).toBe(true);
  writeSetting(settingsKeys.accountId, 'other');
  expect(isOurs(ordered, 'avatar')).toBe(false);
  // Those of an earlier run have nothing to do with this one.
  expect(isOurs(leftWith([piece({ taskId: 'x', accountId: 'me' })], 4), 'avatar')).toBe(true);
});
