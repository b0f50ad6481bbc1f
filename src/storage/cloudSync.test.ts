import { stubSettingsStore } from '@tests/builders/settingsStore';
import { expect, test, vi } from 'vitest';
import { settingsKeys, writeSetting } from '@/common/settings';
import { type CloudSyncEngine, cloudSync } from './cloudSync';

test('what is deleted while the sync restarts reaches it, but no other account', () => {
  stubSettingsStore();
  const start = (accountId: string) => {
    writeSetting(settingsKeys.accountId, accountId);
    const markDirty = vi.fn();
    const stop = cloudSync.install({ markDirty } as unknown as CloudSyncEngine);
    return { marks: markDirty.mock.calls, stop };
  };
  start('1').stop();
  for (const id of ['gone', 'back']) cloudSync.markDirty('prompts', id, 'delete');
  cloudSync.markDirty('prompts', 'back', 'put');
  const again = start('1');
  expect(again.marks).toEqual([['prompts', 'gone', 'delete']]);
  again.stop();
  cloudSync.markDirty('prompts', 'other', 'delete');
  const next = start('2');
  expect(next.marks).toEqual([]);
  next.stop();
});
