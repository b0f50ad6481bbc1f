import { beforeEach, expect, test, vi } from 'vitest';
import { settingsKeys, writeJsonSetting } from '@/common/settings';
import { cloudSync } from '../cloudSync';
import { replaceCollections } from '../sync/accountSwitch/snapshot';
import {
  addMyVoice,
  isUsableVoice,
  loadMyVoices,
  type MyVoice,
  removeMyVoice,
  updateMyVoice,
} from './myVoices';
import { loadVoiceFavorites, toggleVoiceFavorite } from './voiceFavorites';
import { voiceRoleService } from './voiceRoles';

const marked = vi.spyOn(cloudSync, 'markDirty');
beforeEach(() => {
  localStorage.clear();
  marked.mockClear();
});

const voice = (fields: Partial<MyVoice> = {}): MyVoice => ({
  id: 'v',
  name: '我的声音',
  description: '',
  provider: 'seed-audio',
  createdAt: 1,
  ...fields,
});

test('the sync hears of each voice that changes, and of no other', () => {
  addMyVoice(voice({ id: 'old' }));
  addMyVoice(voice());
  addMyVoice(voice());
  expect(marked.mock.calls).toEqual([
    ['voices', 'seed-audio:old', 'put'],
    ['voices', 'seed-audio:v', 'put'],
  ]);
  marked.mockClear();
  addMyVoice(voice({ provider: 'qwen' }));
  updateMyVoice('v', { name: '旁白' });
  removeMyVoice('v');
  removeMyVoice('unknown');
  expect(marked.mock.calls).toEqual([
    ['voices', 'qwen:v', 'put'],
    ['voices', 'seed-audio:v', 'delete'],
    ['voices', 'qwen:v', 'put'],
    ['voices', 'qwen:v', 'delete'],
  ]);
  expect(loadMyVoices().map(({ id }) => id)).toEqual(['old']);
});

test('a voice of a provider that only a newer version knows stays what it is', () => {
  const theirs = voice({ id: 'theirs', provider: 'next' });
  writeJsonSetting(settingsKeys.myVoices, [theirs, { id: 'old', name: '旧' }]);
  addMyVoice(voice());
  expect(loadMyVoices().map(({ provider }) => provider)).toEqual(['seed-audio', 'next', 'seed-audio']);
  expect(loadMyVoices().filter(isUsableVoice)).toHaveLength(2);
  expect(marked).toHaveBeenCalledTimes(1);
});

test('a star keeps those that another window has given', () => {
  const shown = loadVoiceFavorites();
  writeJsonSetting(settingsKeys.voiceFavorites, ['theirs']);
  toggleVoiceFavorite(shown, 'mine');
  expect([...loadVoiceFavorites()]).toEqual(['theirs', 'mine']);
  toggleVoiceFavorite(loadVoiceFavorites(), 'theirs');
  expect([...loadVoiceFavorites()]).toEqual(['mine']);
  expect(marked).toHaveBeenLastCalledWith('voiceFavorites', 'theirs', 'delete');
});

test('the roles of voices are changed, found and removed', async () => {
  const create = voiceRoleService.createOrUpdateVoiceRole;
  await create({ voiceId: 'a', roleName: '旁白', createdAt: 1, tags: ['Warm', 'b'] });
  await create({ voiceId: 'b', roleName: '主角', createdAt: 1, tags: ['a'] });
  await voiceRoleService.updateVoiceRole('a', { roleName: '讲述者' });
  await expect(voiceRoleService.updateVoiceRole('c', {})).rejects.toThrow('角色名不存在: c');
  const found = await voiceRoleService.searchVoiceRoles('warm');
  expect(found.map(({ roleName }) => roleName)).toEqual(['讲述者']);
  expect(await voiceRoleService.getAllTags()).toEqual(['Warm', 'a', 'b']);
  await voiceRoleService.deleteVoiceRole('a');
  expect([...(await voiceRoleService.getVoiceRolesMap(['a', 'b', 'c'])).keys()]).toEqual(['b']);
  expect(marked).toHaveBeenLastCalledWith('voiceRoles', 'a', 'delete');
});

test('a voice that a full settings store refused stays with its account', async () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  addMyVoice(voice());
  full.mockRestore();
  expect(loadMyVoices()).toEqual([voice()]);
  await replaceCollections(null);
  expect(loadMyVoices()).toEqual([]);
});
