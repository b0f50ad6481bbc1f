import { newRecordStore, pullRecords, writeRecord } from '@sandbox/cloud/records';
import { expect, onTestFinished, test, vi } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { settingsKeys } from '@/common/settings';
import { openSyncDb } from '@/platform/cloudMedia/syncDb';
import { platformHost } from '@/platform/platformHost';
import { cloudSync } from '../../cloudSync';
import { assetFolderStore } from '../../library/folders/folderRegistry';
import { libraryManager } from '../../services';
import { createCloudSync } from '../engine/engine';
import { type StoreTransport, type SyncAdapter, unguarded } from '../records';
import { createLibraryAdapter } from './library';

vi.mock('../media/downloadQueue', () => ({ queueMediaDownload() {} }));

const path = '/pictures/sea.png';
const [ownBytes, otherBytes] = [toAssetUrl('a'.repeat(64)), toAssetUrl('b'.repeat(64))];
const fields = { category: '其他', type: 'image', name: '海', prompt: '', timestamp: 1 } as const;
const item = { ...fields, id: 'sea', url: toAssetUrl(path), pinyinPrefix: 'h' };
const adapter = createLibraryAdapter(async () => ({ url: ownBytes, path }));

test.each([
  ['no medium', '', item.url],
  ['the same bytes', ownBytes, item.url],
  ['other bytes', otherBytes, otherBytes],
])('an item keeps its file unless the cloud names another: %s', async (_, url, expected) => {
  await libraryManager.writeRaw(item);
  await adapter.applyFromCloud(item.id, { ...fields, name: '大海', url }, unguarded);
  expect(await libraryManager.getRaw(item.id)).toMatchObject({ name: '大海', url: expected });
});

test('a film that is too large for the cloud keeps its file when another device renames it', async () => {
  Object.assign(platformHost.cloudMedia, { locate: async () => path });
  await libraryManager.writeRaw(item);
  const refused = createLibraryAdapter(async () => ({ url: '', mediaState: 'local-only' }));
  await refused.applyFromCloud(item.id, { ...fields, name: '大海', url: ownBytes }, unguarded);
  expect(await libraryManager.getRaw(item.id)).toMatchObject({ name: '大海', url: item.url });
});

test.each(['this window', 'another window'])(
  'an edit that %s is writing outlasts a pulled version',
  async where => {
    const cloud = newRecordStore();
    const answer = async (data: unknown) => ({ ok: true, status: 200, data });
    const transport = {
      putItem: (_, id, body, clientUpdatedAt) => answer(writeRecord(cloud, { id, body, clientUpdatedAt })),
      pull: (_, since, limit) => answer(pullRecords(cloud, since, limit)),
    } as StoreTransport;
    const db = await openSyncDb(`edits-${crypto.randomUUID()}`);
    let now = 1000;
    let edit: Promise<void> | undefined;
    const interrupted: SyncAdapter = {
      ...adapter,
      applyFromCloud: (id, body, guarded) =>
        adapter.applyFromCloud(id, body, write => {
          edit ??= libraryManager.updateAsset(id, { name: '我的海' });
          return guarded(write);
        }),
    };
    async function openWindow() {
      const engine = createCloudSync({
        db,
        transport,
        adapters: [interrupted],
        owner: () => 'ann',
        now: () => now,
        autoRetry: false,
      });
      onTestFinished(engine.stop);
      await engine.start();
      await engine.flush();
      return engine;
    }
    await libraryManager.writeRaw(item);
    const puller = await openWindow();
    const editor = where === 'this window' ? puller : await openWindow();
    onTestFinished(cloudSync.install(editor));

    writeRecord(cloud, {
      id: item.id,
      body: { ...fields, name: '大海', url: ownBytes },
      clientUpdatedAt: 2000,
    });
    now = 3000;
    await puller.pullNow();
    await edit;
    await editor.flush();
    expect([await libraryManager.getRaw(item.id), cloud.records[`#${item.id}`]?.body]).toMatchObject([
      { name: '我的海' },
      { name: '我的海' },
    ]);
  },
);

test('an item goes to the cloud in the folder into which another window has put it', async () => {
  await libraryManager.writeRaw(item);
  assetFolderStore.hydrate();
  const other = document.body.appendChild(document.createElement('iframe'));
  onTestFinished(() => other.remove());
  const filed = { defs: [], assignment: { [item.id]: 'folder_1' } };
  other.contentWindow?.localStorage.setItem(settingsKeys.assetFolders, JSON.stringify(filed));
  onTestFinished(() => localStorage.removeItem(settingsKeys.assetFolders));
  await expect.poll(() => adapter.snapshot(item.id)).toMatchObject({ folderId: 'folder_1' });
});
