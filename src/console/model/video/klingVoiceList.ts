/*
 * Lists, makes and remembers a user's own Kling voices. Voices made here are kept in a JSON
 * setting, which loadKlingVoices joins with those of the account. createKlingVoice writes to that
 * setting but returns only the id and a message, so an open list has to be loaded again
 * afterwards.
 */
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { klingVoices } from '@/models/apiService/klingVoices';
import { firstId, firstText } from '@/models/tasks/readFields';

/**
 * Only voices made here carry createdAt; those read from the account lack it and sort last.
 */
export interface KlingVoice {
  id: string;
  name: string;
  type: 'custom';
  createdAt?: number;
}

/**
 * The error text and the manager's counter spell out the 2 themselves, so they have to change with
 * it.
 */
const maxVoices = 2;

/**
 * Filters stored entries one by one, so a malformed one is dropped without losing the rest.
 */
const isVoice = (entry: unknown): entry is KlingVoice =>
  isRecord(entry) && typeof entry.id === 'string' && typeof entry.name === 'string';

const readCreatedVoices = () =>
  readJsonSetting<unknown[]>(settingsKeys.klingCustomVoices, Array.isArray, []).filter(isVoice);

async function fetchAccountVoices(apiKey: string): Promise<KlingVoice[]> {
  const { data } = await klingVoices.getKlingCustomVoices(apiKey);
  // Takes data itself if it is a list, otherwise the first list among its fields: { total: 1,
  // voices: [v] } gives [v].
  const entries: unknown[] = [data, ...Object.values(data)].find(Array.isArray) ?? [];
  return entries.flatMap(entry => {
    const id = firstId(entry, ['voice_id', 'id']);
    // An entry without an id is dropped; one without a name goes by its id.
    return id ? { id, name: firstText(entry, ['voice_name', 'name']) ?? id, type: 'custom' } : [];
  });
}

/** Loads the voices made on this device and the account's others, the newest first. */
export async function loadKlingVoices(apiKey: string): Promise<KlingVoice[]> {
  // A failed request counts as no voices, so those made here are still listed.
  const ofAccount = apiKey ? await fetchAccountVoices(apiKey).catch(() => []) : [];
  // The stored voices come first, because of two entries with one id the first is kept, and theirs
  // has the date.
  return [...readCreatedVoices(), ...ofAccount]
    .filter((voice, place, all) => all.findIndex(({ id }) => id === voice.id) === place)
    .sort((a, b) => (b.createdAt ?? 0) - (a.createdAt ?? 0));
}

export function parseVoiceIds(input: string): { ids: string[] } | { error: string } {
  if (!input.trim()) return { error: '请输入音色 ID' };
  // Repeats go before the count, so 'a,a,b' passes as two ids.
  const ids = [...new Set(input.split(',').flatMap(part => part.trim() || []))];
  if (ids.length === 0) return { error: '请输入有效的音色 ID' };
  return ids.length > maxVoices ? { error: '最多只能输入2个音色 ID' } : { ids };
}

/** Adds a voice to the chosen ones. When all places are taken, it replaces the first. */
export function withVoice(ids: readonly string[], id: string): string[] {
  if (ids.includes(id)) return [...ids];
  // With a and b chosen, c gives c and b. The slice also brings a list that was too long back to
  // two.
  return ids.length < maxVoices ? [...ids, id] : [id, ...ids.slice(1, maxVoices)];
}

export type VoiceOrder = Parameters<typeof klingVoices.createKlingCustomVoice>[0];

export type CreatedVoice = { id: string; message: string } | { error: string };

/** Makes a voice, waits for it and remembers it. Never fails: the outcome says what went wrong. */
export async function createKlingVoice(order: VoiceOrder, onProcessing: () => void): Promise<CreatedVoice> {
  function keep(id: string, message: string) {
    const voice = { id, name: order.voiceName || '自定义音色', type: 'custom', createdAt: Date.now() };
    // Reads the setting only now, after any waiting, so voices stored in the meantime are kept.
    writeJsonSetting(settingsKeys.klingCustomVoices, [voice, ...readCreatedVoices()]);
    return { id, message };
  }
  try {
    const { data } = await klingVoices.createKlingCustomVoice(order);
    const taskId = firstId(data, ['task_id']);
    // Anything but a submitted task falls through to the check for a voice id that came with the
    // answer.
    if (taskId && firstText(data, ['task_status', 'status']) === 'submitted') {
      onProcessing();
      const outcome = await klingVoices.pollKlingVoiceTask(taskId, order.apiKey);
      if (!outcome.success) return { error: `创建音色失败: ${outcome.error}` };
      return keep(outcome.voiceId, `音色创建成功 音色ID: ${outcome.voiceId}，已自动添加到选中列表`);
    }
    const id = firstId(data, ['voice_id', 'id']);
    if (id) return keep(id, '音色创建成功');
    return { error: `创建音色失败: ${firstText(data, ['task_status_msg', 'message']) ?? '未返回音色 ID'}` };
  } catch (error) {
    return { error: `创建音色时发生异常: ${errorMessage(error)}` };
  }
}
