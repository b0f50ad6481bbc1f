import { expect, test, vi } from 'vitest';
import { toAssetUrl } from '@/common/assetUrl';
import { libraryManager } from '../../services';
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
  await adapter.applyFromCloud(item.id, { ...fields, name: '大海', url });
  expect(await libraryManager.getRaw(item.id)).toMatchObject({ name: '大海', url: expected });
});

test('an edit made while the file was looked at is not written over', async () => {
  await libraryManager.writeRaw(item);
  let isEdited = false;
  const slow = createLibraryAdapter(async () => {
    await libraryManager.writeRaw({ ...item, name: '我的海' });
    isEdited = true;
    return { url: ownBytes, path };
  });
  await slow.applyFromCloud(item.id, { ...fields, url: ownBytes }, () => !isEdited);
  expect(await libraryManager.getRaw(item.id)).toMatchObject({ name: '我的海' });
});
