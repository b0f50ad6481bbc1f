import { createLog } from '@/common/log';
import { persistSeedAudio } from '@/generation/families/audio/seedAudio';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { storageService } from '@/projects/storageService';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { platformMedia } from '@/storage/media/platformMedia';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { TtsHistoryEntry } from '../records';
import { ttsHistoryStore } from '../stores/ttsHistory';

const log = createLog('seed-audio');

interface Sound {
  audioUrl: string;
  dataUrl?: string;
}

/** The file below the storage root that the user can find by its name; nothing where there are no files. */
async function writeReadableCopy(
  { audioUrl, dataUrl }: Sound,
  filename: string,
): Promise<string | undefined> {
  const { saveAudio } = platformMedia();
  if (platformHost.kind === 'web' || !saveAudio) return undefined;
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  for (const source of new Set([dataUrl, audioUrl])) {
    if (!source) continue;
    const given = source.startsWith('data:') ? { dataUrl: source } : { audioUrl: source };
    const answer = await saveAudio({ projectId: 'tts', filename, rootPath, ...given });
    if (answer.success) return answer.path;
  }
  return undefined;
}

interface KeptFile {
  filename: string;
  /** With it, the file below the storage root gets a second one that tells of the speech. */
  metadata?: Record<string, unknown>;
  /** What the user reads where only the maker's own link is left. */
  lapses?: string;
}

async function store(
  sound: Sound,
  { filename, metadata }: KeptFile,
): Promise<{ audioUrl: string; persisted: boolean; error?: unknown; localCopy?: string }> {
  if (!metadata) return persistSeedAudio(sound);
  try {
    const saved = await storageService.saveAudioAssetWithMetadata(sound.audioUrl, filename, metadata);
    return { audioUrl: saved.assetUrl, persisted: true, localCopy: saved.filePath };
  } catch (error) {
    return { audioUrl: sound.audioUrl, persisted: false, error };
  }
}

/**
 * Stores a speech that was paid for, notes it in the history, and answers the address to play. Never fails: whatever goes
 * wrong here, the user keeps the sound, and is told.
 */
export async function keepSpeech(
  sound: Sound,
  entry: Omit<TtsHistoryEntry, 'id' | 'createdAt' | 'audioUrl'>,
  file: KeptFile,
): Promise<string> {
  const { audioUrl, persisted, error, localCopy } = await store(sound, file);
  if (!persisted) log.warn('音频落盘失败，历史将持有会过期的上游直链', error);
  if (audioUrl.startsWith('data:')) {
    toast.warning('音频未能保存到本地，请现在下载');
    // Tens of megabytes: too long for a player's address.
    return URL.createObjectURL(await readAddressBlob(audioUrl, 'audio/mpeg'));
  }
  if (!persisted) toast.warning(file.lapses ?? '音频未能保存到本地，历史记录中的这条稍后可能无法播放');
  try {
    const { id } = await ttsHistoryStore.add({ ...entry, audioUrl, ...(localCopy && { localCopy }) });
    if (!file.metadata) void addReadableCopy(id, sound, file.filename);
  } catch (failure) {
    log.error('配音记录保存失败', failure);
    toast.warning('配音已生成，但未能记入历史');
  }
  return audioUrl;
}

/** The speech has its sound already: a copy that fails is only noted. */
async function addReadableCopy(id: string, sound: Sound, filename: string): Promise<void> {
  try {
    const localCopy = await writeReadableCopy(sound, filename);
    if (localCopy) await ttsHistoryStore.patch(id, { localCopy });
  } catch (failure) {
    log.warn('另存到 audios/ 失败（不影响本次生成）', failure);
  }
}

/** "2026-05-01T10-20-30" */
export const fileTime = () => new Date().toISOString().slice(0, 19).replaceAll(':', '-');
