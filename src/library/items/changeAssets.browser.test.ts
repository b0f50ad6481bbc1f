import { newRecordStore, pullRecords, type RecordStore, writeRecord } from '@sandbox/cloud/records';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { expect, onTestFinished, test } from 'vitest';
import { settingsKeys } from '@/common/settings';
import { getCurrentConfigs, setCurrentConfigs } from '@/platform/features/currentConfigs';
import { cloudSync } from '@/storage/cloudSync';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import { libraryManager } from '@/storage/services';
import type { StoreTransport } from '@/storage/sync/records';
import { startCloudSync } from '@/storage/sync/start';
import { handleDeleteAssets } from './changeAssets';

test.each(['desktop', 'web'])(
  'what is deleted around a start of the sync goes from the cloud, once: %s',
  async edition => {
    if (edition === 'desktop') onTestFinished(enterDesktop({}).leave);
    const families = { library: true, prompts: false, voices: false, projects: false };
    setCurrentConfigs({ ...getCurrentConfigs(), cloud_storage: families });
    localStorage.clear();
    localStorage.setItem(settingsKeys.accountId, edition);

    const stores: Record<string, RecordStore> = {};
    const storeOf = (name: string) => (stores[name] ??= newRecordStore());
    const sent: string[] = [];
    const answer = async (data: unknown) => ({ ok: true, status: 200, data: data as never });
    const write = (store: string, item: Parameters<typeof writeRecord>[1]) => {
      if (store === 'library') sent.push(`${'delete' in item ? 'delete' : 'put'} ${item.id}`);
      return writeRecord(storeOf(store), item);
    };
    const transport: StoreTransport = {
      putItem: (store, id, body, clientUpdatedAt) => answer(write(store, { id, body, clientUpdatedAt })),
      deleteItem: (store, id, clientUpdatedAt) => answer(write(store, { id, delete: true, clientUpdatedAt })),
      batch: (store, items) => answer({ results: items.map(item => write(store, item)) }),
      pull: (store, since, limit) => answer(pullRecords(storeOf(store), since, limit)),
    };
    async function sentAfter(change: () => Promise<unknown>) {
      await change();
      await cloudSync.flush();
      return sent.splice(0);
    }
    const start = () => startCloudSync(edition, { transport });

    const folder = assetFolderStore.createFolder('宠物', '其他')?.id ?? '';
    const text = {
      type: 'text',
      url: '',
      category: '其他',
      pinyinPrefix: '',
      prompt: '',
      timestamp: 1,
    } as const;
    for (const id of ['cat', 'dog']) await libraryManager.writeRaw({ ...text, id, name: id });
    assetFolderStore.moveAssetsToFolder(['cat', 'dog'], folder);
    expect(await sentAfter(start)).toEqual(['put cat', 'put dog']);

    await cloudSync.stop();
    await handleDeleteAssets(['cat']);
    expect(await sentAfter(start)).toEqual(['delete cat']);
    expect(await sentAfter(() => Promise.all([start(), handleDeleteAssets(['dog'])]))).toEqual([
      'delete dog',
    ]);
    expect([await libraryManager.listRaw(), assetFolderStore.folderAssignment]).toEqual([[], {}]);
    await cloudSync.stop();
  },
);
