/*
 * Checks which writes a node takes and what patch the merge gives, then that results left in two
 * older places turn into outcome rows. The table calls the merge directly on plain data. The
 * second test runs the takeover against stubbed settings and in-memory stores.
 */
import { memoryOutcomes } from '@tests/builders/outcomes';
import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test } from 'vitest';
import type { CanvasNodeData } from '@/canvas/model/records';
import { readSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { takeOverEarlierJournal } from './earlierJournal';
import { type NodeWrite, nodeWrites } from './nodeWrites';

/**
 * Waiting since 10, so a write started at 50 is taken, as 10 <= 50. With a start of 99 the same
 * write comes too early and is refused.
 */
const waiting: CanvasNodeData = {
  status: 'loading',
  loadingStartedAt: 10,
  loadingLabel: '…',
  images: ['', ''],
};
/**
 * It waits for nothing, so only a write with the same start, 10, and matching held media gets in.
 */
const done: CanvasNodeData = { status: 'success', loadingStartedAt: 10, image: 'https://cdn/a.png' };
const second = { 'images.1': 'asset://two', status: 'success' };
const file = { image: 'asset://a', hash: 'h' };
const ofLink = { image: 'https://cdn/a.png' };

test.each<[string, CanvasNodeData, NodeWrite, object | undefined]>([
  [
    'a result reaches the node that waits for it, and ends its wait',
    waiting,
    { patch: second, startedAt: 50 },
    { images: ['', 'asset://two'], status: 'success', loadingLabel: undefined },
  ],
  [
    'one of an earlier run does not',
    { ...waiting, loadingStartedAt: 99 },
    { patch: second, startedAt: 50 },
    undefined,
  ],
  ['a file takes the place of its link', done, { patch: file, startedAt: 10, held: ofLink }, file],
  [
    'but not of what was drawn since',
    { ...done, image: 'asset://drawn' },
    { patch: file, startedAt: 10, held: ofLink },
    undefined,
  ],
])('%s', (_, data, write, expected) => {
  // A patch of undefined means that the node refuses the write.
  const patch = nodeWrites.merge(data, write);
  if (expected) expect(patch).toMatchObject(expected);
  else expect(patch).toBeUndefined();
});

test('what earlier versions kept for closed projects is taken over once', async () => {
  stubSettingsStore();
  const task = { taskId: 't', model: 'm' };
  const missed = (savedAt: number, image: string) => ({
    nodeId: 'n',
    projectId: 'p',
    patch: { image },
    savedAt,
  });
  // The same node also waits among the copies with savedAt 1. The later one has to win, hence the
  // expected startedAt of 2.
  writeJsonSetting(settingsKeys.missedWrites, [missed(2, 'new')]);
  writeJsonSetting(settingsKeys.awayTasks, [{ nodeId: 'film-idx-1', loadingStartedAt: 7, task }]);
  const [outcomes, copies] = [memoryOutcomes(), memoryOutcomes()];
  copies.rows.set('p n', { id: 'p n', ...missed(1, 'old') } as never);

  // The second round finds both sources empty and must leave the two rows as they are.
  for (const _start of [1, 2]) await takeOverEarlierJournal(outcomes.persistence, copies.persistence);
  expect([...outcomes.rows.values()]).toMatchObject([
    {
      projectId: '',
      nodeId: 'film',
      outcome: { startedAt: 7, patch: { 'generationTasks.film-idx-1': task } },
    },
    { projectId: 'p', nodeId: 'n', outcome: { startedAt: 2, patch: { image: 'new' } } },
  ]);
  expect([copies.rows.size, readSetting(settingsKeys.missedWrites)]).toEqual([0, null]);
});
