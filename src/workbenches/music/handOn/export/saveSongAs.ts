import { toAssetUrl } from '@/common/assetUrl';
import { toast } from '@/kit/dialogs/toast';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import { saveMusicFileAs } from '../../media/musicFiles';
import { songAudioExtension, songTitle } from '../../model/labels';
import { isRemoteOnly, type MusicWork } from '../../model/musicWork';
import { composeSongVideo } from './composeSongVideo';
import { noVideoMessage, remoteAudioWarning } from './remoteAudio';

async function saveVideo(song: MusicWork): Promise<boolean> {
  const outcome = await saveFileAs(`${songTitle(song)}.mp4`, async () => {
    toast.info('正在合成视频，请稍候', { id: song.id });
    return readAddressBlob(toAssetUrl(await composeSongVideo(song)), 'video/mp4');
  });
  if (outcome !== 'saved') return false;
  toast.success('已保存视频', { id: song.id });
  return true;
}

/** Saves a song where the user wants it. False when the user has cancelled; a failure is for the caller to tell. */
export async function saveSongAs(song: MusicWork, kind: 'audio' | 'video'): Promise<boolean> {
  const { audio } = song;
  if (!audio) throw new Error('作品没有可下载的音频');
  if (kind === 'video') {
    if (isRemoteOnly(audio)) throw new Error(noVideoMessage);
    return saveVideo(song);
  }
  if (isRemoteOnly(audio)) toast.warning(remoteAudioWarning);
  const isSaved = await saveMusicFileAs(audio, `${songTitle(song)}.${songAudioExtension(audio)}`);
  if (isSaved) toast.success('已保存音频');
  return isSaved;
}

/** `saveSongAs` for menus and buttons: a failure shows as a toast. */
export const downloadSong = (song: MusicWork, kind: 'audio' | 'video'): Promise<unknown> =>
  saveSongAs(song, kind).catch(error => toast.failure('下载失败', error, { id: song.id }));
