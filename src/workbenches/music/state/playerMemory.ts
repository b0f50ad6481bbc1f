/*
 * Keeps the player's last song, play mode and loudness in the settings. Whatever is read back is
 * checked first, and a missing or damaged value gives way to a default, so callers needn't check
 * it again.
 */
import { isRecord } from '@/common/isRecord';
import {
  readJsonSetting,
  readSetting,
  removeSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';

/**
 * The order here is the order in which the mode button cycles, and the ids are what gets stored.
 */
const playModes = [
  { id: 'order', name: '顺序播放' },
  { id: 'one', name: '单曲循环' },
  { id: 'shuffle', name: '随机播放' },
] as const;

export type PlayMode = (typeof playModes)[number]['id'];

export const playModeName = (id: PlayMode): string => playModes.find(mode => mode.id === id)?.name ?? '';

export function nextPlayMode(id: PlayMode): PlayMode {
  // From shuffle, 2 + 1 = 3 wraps to 0, which is `order`.
  const next = playModes.findIndex(mode => mode.id === id) + 1;
  return playModes[next % playModes.length]?.id ?? 'order';
}

export interface LastPlayed {
  id: string;
  /** In seconds. */
  pos: number;
}

/**
 * `pos` stays unchecked here, so that a damaged place costs the place and not the song.
 */
const isLastPlayed = (value: unknown): value is { id: string; pos: unknown } =>
  isRecord(value) && typeof value.id === 'string' && value.id !== '';

export function readLastPlayed(): LastPlayed | null {
  const stored = readJsonSetting<{ id: string; pos: unknown } | null>(
    settingsKeys.musicLastPlayed,
    isLastPlayed,
    null,
  );
  if (!stored) return null;
  const { id, pos } = stored;
  // NaN, infinity, negative numbers and other types become 0, the start of the song.
  return { id, pos: typeof pos === 'number' && Number.isFinite(pos) && pos > 0 ? pos : 0 };
}

export function rememberLastPlayed(played: LastPlayed | null): void {
  if (played) writeJsonSetting(settingsKeys.musicLastPlayed, { id: played.id, pos: played.pos });
  else removeSetting(settingsKeys.musicLastPlayed);
}

export function readPlayMode(): PlayMode {
  const stored = readSetting(settingsKeys.musicPlayMode);
  return playModes.find(mode => mode.id === stored)?.id ?? 'order';
}

export const rememberPlayMode = (mode: PlayMode): boolean => writeSetting(settingsKeys.musicPlayMode, mode);

interface Loudness {
  volume: number;
  muted: boolean;
}

/**
 * NaN fails the range test, as it compares false with any number.
 */
const isLoudness = (value: unknown): value is Loudness =>
  isRecord(value) &&
  typeof value.volume === 'number' &&
  value.volume >= 0 &&
  value.volume <= 1 &&
  typeof value.muted === 'boolean';

export const readLoudness = (): Loudness =>
  readJsonSetting(settingsKeys.musicVolume, isLoudness, { volume: 0.8, muted: false });

/**
 * Picks the two fields, since callers pass the whole player.
 */
export const rememberLoudness = ({ volume, muted }: Loudness): boolean =>
  writeJsonSetting(settingsKeys.musicVolume, { volume, muted });
