import { inspectFile } from '@/canvas/view/import/inspectFile';
import { keepFile } from '@/canvas/view/import/keepFile';
import { toAssetUrl } from '@/common/assetUrl';
import { noAudioTrack } from '@/common/bridge/mediaOpsApi';
import { mediaKindOfFile } from '@/common/mediaTypes';
import { measureVideoSize, probeMediaSeconds } from '@/models/media/probes';
import { checkPresenterVideo } from '@/models/video/presenterVideo';
import { askMediaJob, MediaJobError } from '@/storage/media/hostJobs';

export type MaterialKind = 'image' | 'video' | 'audio';

/** Keeps the studio's own copy of a file, however large it is, and answers its address. */
export async function storeMaterial(file: File, kind: MaterialKind): Promise<string> {
  const source = await inspectFile(file);
  if (typeof source === 'string') throw new Error(source);
  // A film may be taken for its sound alone.
  if ((source.kind === 'image') !== (kind === 'image'))
    throw new Error(`「${file.name}」${kind === 'image' ? '不是' : '是'}图片，请换一个文件`);
  const stored = await keepFile({ ...source, kind }, () => {});
  const address = stored[kind];
  if (typeof address !== 'string') throw new Error('素材保存失败，请重试');
  return address;
}

/** The sound of a film, as a file of its own. */
export async function extractAudioTrack(videoUrl: string): Promise<string> {
  try {
    const { path } = await askMediaJob('extractAudioTrack', rootPath => ({
      videoUrl,
      output: { rootPath, filename: `koubo-voice-${Date.now()}.mp3` },
    }));
    if (!path) throw new Error('提取音轨失败：未知错误');
    return toAssetUrl(path);
  } catch (error) {
    if (error instanceof MediaJobError && error.answer.error === noAudioTrack) {
      throw new Error('这个视频没有音轨，请换一个有声音的视频。', { cause: error });
    }
    throw error;
  }
}

/** A recording, or the sound of a film. */
export const storeVoice = async (file: File): Promise<string> =>
  mediaKindOfFile(file) === 'video'
    ? extractAudioTrack(await storeMaterial(file, 'video'))
    : storeMaterial(file, 'audio');

/** Seconds of a presenter's film; nothing when they can't be measured. */
export const measureFilm = (url: string): Promise<number | undefined> => probeMediaSeconds(url, 'video');

/** A film that the lip-sync service would refuse isn't taken. */
export async function storePresenterFilm(file: File): Promise<string> {
  const address = URL.createObjectURL(file);
  try {
    const [size, durationSec = 0] = await Promise.all([
      measureVideoSize(address).catch(() => undefined),
      measureFilm(address),
    ]);
    const { width = 0, height = 0 } = size ?? {};
    const refusal = checkPresenterVideo({ bytes: file.size, durationSec, width, height });
    if (refusal) throw new Error(refusal);
  } finally {
    URL.revokeObjectURL(address);
  }
  return storeMaterial(file, 'video');
}
