import type { EditAudioRequest } from '@/common/bridge/mediaOpsApi';
import { failedAt } from '@/common/errors';
import { createLog } from '@/common/log';
import { extensionOf } from '@/common/mediaTypes';
import { copyAudioToStorageRoot } from '@/generation/results/mediaFiles';
import { platformHost } from '@/platform/platformHost';
import { persistLibraryMedia, storeAssetBytes } from '@/storage/assets/persistMedia';
import { storeFile } from '@/storage/assets/storeFile';
import { bytesToBlob, RefusedMediaError, readAddressBlob } from '@/storage/media/assetBytes';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import { askMediaJob } from '@/storage/media/hostJobs';
import { platformMedia } from '@/storage/media/platformMedia';
import { songAudioExtension } from '../model/labels';
import { isRemoteOnly, type MusicAudioRef } from '../model/musicWork';

const log = createLog('music/media');

export const readMusicAudio = ({ assetUrl }: Pick<MusicAudioRef, 'assetUrl'>): Promise<Blob> =>
  readAddressBlob(assetUrl, 'audio/mpeg');

/** Any file of a song, under its hash: a track of an archive, a MIDI file. Answers its address. */
export async function storeMusicFile(file: Blob, fileName: string): Promise<string> {
  return (await storeAssetBytes(await file.arrayBuffer(), extensionOf(fileName) || 'mp3')).url;
}

type Copying = Partial<{
  materialize: typeof persistLibraryMedia;
  copyToRoot: typeof copyAudioToStorageRoot;
}>;

const isArchive = async (file: Blob) => (await file.slice(0, 2).text()) === 'PK';

/**
 * An archive of tracks. The web's archives are refused wherever an address may come from a stranger's project: these
 * come from the maker. The browser keeps a large one on its disk, which the host's road can't.
 */
export async function readMusicArchive(archive: Pick<MusicAudioRef, 'assetUrl'>): Promise<Blob> {
  if (!isRemoteOnly(archive)) return readMusicAudio(archive);
  const { assetUrl: url } = archive;
  const direct = await fetch(url).catch(() => undefined);
  const answer = direct?.ok ? undefined : await platformHost.http.proxyFetch?.(url);
  const file = direct?.ok
    ? await direct.blob()
    : answer?.success && answer.buffer && bytesToBlob(answer.buffer, 'application/zip');
  if (file && (await isArchive(file))) return file;
  const status = direct?.status ?? Number(/^HTTP (\d{3})/.exec(answer?.error ?? '')?.[1] ?? 0);
  throw new RefusedMediaError('分轨压缩包下载失败，链接可能已失效', status);
}

async function persistSideFile(url: string, kind: 'midi' | 'archive'): Promise<MusicAudioRef> {
  const file = await (kind === 'midi'
    ? readAddressBlob(url, 'audio/midi')
    : readMusicArchive({ assetUrl: url }));
  // An archive of twelve tracks is larger than what reaches the host in one message.
  const assetUrl = kind === 'midi' ? await storeMusicFile(file, 'a.mid') : (await storeFile(file, 'zip')).url;
  return { assetUrl, remoteUrl: url };
}

/** Brings what a maker has made to this machine. */
export async function persistRemoteAudio(
  url: string,
  { materialize = persistLibraryMedia, copyToRoot = copyAudioToStorageRoot }: Copying = {},
  kind?: 'midi' | 'archive',
): Promise<MusicAudioRef> {
  if (kind) return persistSideFile(url, kind);
  const assetUrl = await materialize(url, 'audio');
  const { localFilePath } = assetUrl.startsWith('asset://') ? await copyToRoot(assetUrl) : {};
  return { assetUrl, ...(localFilePath && { localFilePath }), remoteUrl: url };
}

type MusicEdit = Pick<EditAudioRequest, 'segments' | 'tempo' | 'filenamePrefix'> & {
  /** The name of the edit, in the user's words. */
  action: string;
};

/** Has the host cut or re-time a sound, and keeps what comes of it. */
export async function editMusicAudio(
  { assetUrl }: Pick<MusicAudioRef, 'assetUrl'>,
  { action, ...edit }: MusicEdit,
): Promise<MusicAudioRef> {
  const answer = await askMediaJob('editAudio', rootPath => ({
    audioUrl: assetUrl,
    rootPath,
    ...edit,
  })).catch(cause => {
    throw failedAt(`${action}失败`, cause);
  });
  const path = answer.outputs[0]?.path;
  if (!path) throw new Error(`${action}失败（未返回产物）`);
  const stored = await persistLibraryMedia(path, 'audio').catch(cause => {
    throw new Error(`${action}产物落盘失败`, { cause });
  });
  return { assetUrl: stored, localFilePath: path };
}

/** Seconds within the sound. */
export const cropMusicAudio = (
  audio: MusicAudioRef,
  range: { start: number; end: number },
): Promise<MusicAudioRef> =>
  editMusicAudio(audio, { action: '截取音频', segments: [range], filenamePrefix: 'music-crop' });

/** Faster or slower at the same pitch. */
export const stretchAudio = (audio: MusicAudioRef, tempo: number, songId: string): Promise<MusicAudioRef> =>
  editMusicAudio(audio, { action: '变速', tempo, filenamePrefix: `music-${songId}` });

/** The sound as an MP3; with `seconds`, no more than its beginning. One that nobody has measured may be long. */
export async function asMp3(
  audio: MusicAudioRef,
  durationSec = Infinity,
  seconds = Infinity,
  { edit = editMusicAudio } = {},
): Promise<MusicAudioRef> {
  const isTooLong = durationSec > seconds;
  if (songAudioExtension(audio) === 'mp3' && !isTooLong) return audio;
  return edit(audio, {
    action: '准备参考音频',
    ...(isTooLong && { segments: [{ start: 0, end: seconds }] }),
    filenamePrefix: 'music-reference',
  });
}

/** Saves a song's file where the user wants it. False when the user has thought better of it. */
export const saveMusicFileAs = async (audio: MusicAudioRef, fileName: string): Promise<boolean> =>
  (await saveFileAs(fileName, () => readMusicAudio(audio))) === 'saved';

async function findCachedFile(assetUrl: string): Promise<string | undefined> {
  const [, name] = /^asset:\/\/([\da-f]{64}\.\w+)$/i.exec(assetUrl) ?? [];
  const { getAssetCacheDir, checkFileExists } = platformMedia();
  if (!name || !getAssetCacheDir || !checkFileExists) return undefined;
  try {
    const { cacheDir } = await getAssetCacheDir();
    const path = `${cacheDir}/${name}`;
    return cacheDir && (await checkFileExists(path)) ? path : undefined;
  } catch (error) {
    log.warn('取 asset 缓存路径失败，退回存储根副本', error);
    return undefined;
  }
}

/** The path of a song's file, for the host to make a film with. */
export async function resolveMusicAudioPath(audio: MusicAudioRef): Promise<string> {
  const path =
    (await findCachedFile(audio.assetUrl)) ??
    audio.localFilePath ??
    (isRemoteOnly(audio) ? undefined : (await copyAudioToStorageRoot(audio.assetUrl)).localFilePath);
  if (!path) throw new Error('音频未落盘，无法合成视频');
  return path;
}
