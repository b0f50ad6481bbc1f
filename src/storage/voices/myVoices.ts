import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { sendWindowEvent } from '@/common/windowEvents';

const providers = ['seed-audio', 'qwen', 'cosyvoice-v3-flash', 'cosyvoice-v3-plus'] as const;

/** A voice that the user has cloned or designed. */
export interface MyVoice {
  id: string;
  name: string;
  description: string;
  provider: (typeof providers)[number];
  createdAt: number;
  previewUrl?: string;
}

/** On one device an id is unique; the cloud may hold it for two providers. */
export const myVoiceKey = ({ provider, id }: Pick<MyVoice, 'provider' | 'id'>): string => `${provider}:${id}`;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

export function sanitizeMyVoices(stored: unknown): MyVoice[] {
  const voices = new Map<string, MyVoice>();
  for (const entry of Array.isArray(stored) ? stored.filter(isRecord) : []) {
    const [id, name, previewUrl] = [entry.id, entry.name, entry.previewUrl].map(value =>
      textOf(value).trim(),
    );
    if (!id || !name || voices.has(id)) continue;
    voices.set(id, {
      id,
      name,
      description: textOf(entry.description),
      provider: providers.find(known => known === entry.provider) ?? 'seed-audio',
      createdAt: Number.isFinite(entry.createdAt) ? Number(entry.createdAt) : 0,
      ...(previewUrl && /^(https|asset):\/\//i.test(previewUrl) && { previewUrl }),
    });
  }
  return [...voices.values()];
}

/** Newest first. */
export const loadMyVoices = (): MyVoice[] =>
  sanitizeMyVoices(readJsonSetting<unknown[]>(settingsKeys.myVoices, Array.isArray, []));

/** Replaces the voice of the same key, or with null removes it. Records no change. */
export function applyMyVoiceFromCloud(existing: MyVoice, voice: MyVoice | null): void {
  const others = loadMyVoices().filter(other => myVoiceKey(other) !== myVoiceKey(existing));
  writeJsonSetting(settingsKeys.myVoices, voice ? [voice, ...others] : others);
  sendWindowEvent('tts-my-voices-changed');
}
