import { recordsIn } from '@/common/isRecord';
import { onSettingChangedElsewhere, settingsKeys } from '@/common/settings';
import { textOrEmpty } from '@/common/texts';
import { together } from '@/common/together';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { cloudSync } from '../cloudSync';
import { createSettingsList, writeOrTell } from '../settingsList';

const providers = ['seed-audio', 'qwen', 'cosyvoice-v3-flash', 'cosyvoice-v3-plus'] as const;

/** A voice that the user has cloned or designed. */
export interface MyVoice {
  id: string;
  name: string;
  description: string;
  provider: string;
  createdAt: number;
  previewUrl?: string;
}

/** A voice that this version can speak with. Others stay on the list, for versions that know their provider. */
export type UsableVoice = MyVoice & { provider: (typeof providers)[number] };
export const isUsableVoice = (voice: MyVoice): voice is UsableVoice =>
  (providers as readonly string[]).includes(voice.provider);

/** On one device an id is unique; the cloud may hold it for two providers. */
export const myVoiceKey = ({ provider, id }: Pick<MyVoice, 'provider' | 'id'>): string => `${provider}:${id}`;

export function sanitizeMyVoices(stored: unknown): MyVoice[] {
  const voices = new Map<string, MyVoice>();
  for (const entry of recordsIn(stored)) {
    const [id, name, previewUrl] = [entry.id, entry.name, entry.previewUrl].map(value =>
      textOrEmpty(value).trim(),
    );
    if (!id || !name || voices.has(id)) continue;
    voices.set(id, {
      id,
      name,
      description: textOrEmpty(entry.description),
      provider: textOrEmpty(entry.provider) || 'seed-audio',
      createdAt: Number.isFinite(entry.createdAt) ? Number(entry.createdAt) : 0,
      ...(previewUrl && /^(https|asset):\/\//i.test(previewUrl) && { previewUrl }),
    });
  }
  return [...voices.values()];
}

const stored = createSettingsList<MyVoice>(settingsKeys.myVoices);

export const { dropUnstored: dropUnstoredVoices } = stored;

/** Newest first. */
export const loadMyVoices = (): MyVoice[] => sanitizeMyVoices(stored.read());

function write(voices: MyVoice[]): void {
  writeOrTell(stored, voices);
  sendWindowEvent('tts-my-voices-changed');
}

const marksOf = (voices: readonly MyVoice[]) =>
  new Map(voices.map(voice => [myVoiceKey(voice), JSON.stringify(voice)]));

/** Records what differs from the stored list. */
function saveMyVoices(voices: MyVoice[]): MyVoice[] {
  const [before, after] = [marksOf(loadMyVoices()), marksOf(voices)];
  write(voices);
  for (const [key, text] of after) if (before.get(key) !== text) cloudSync.markDirty('voices', key, 'put');
  for (const key of before.keys()) if (!after.has(key)) cloudSync.markDirty('voices', key, 'delete');
  return voices;
}

/** Puts the voice first, in the place of one with its id. Answers the new list, as the others here do. */
export const addMyVoice = (voice: MyVoice): MyVoice[] =>
  saveMyVoices(sanitizeMyVoices([voice, ...loadMyVoices()]));

export const updateMyVoice = (id: string, patch: Partial<Pick<MyVoice, 'name' | 'description'>>): MyVoice[] =>
  saveMyVoices(loadMyVoices().map(voice => (voice.id === id ? { ...voice, ...patch } : voice)));

export const removeMyVoice = (id: string): MyVoice[] =>
  saveMyVoices(loadMyVoices().filter(voice => voice.id !== id));

/** Hears of every change of the list, also by the cloud or another window. Answers how to stop. */
export function subscribeMyVoices(listener: () => void): () => void {
  return together(
    onWindowEvent('tts-my-voices-changed', listener),
    onSettingChangedElsewhere(settingsKeys.myVoices, listener),
  );
}

/** Replaces the voice of the same key, or with null removes it. Records no change. */
export function applyMyVoiceFromCloud(existing: MyVoice, voice: MyVoice | null): void {
  const others = loadMyVoices().filter(other => myVoiceKey(other) !== myVoiceKey(existing));
  write(voice ? [voice, ...others] : others);
}
