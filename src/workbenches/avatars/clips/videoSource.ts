import { errorMessage } from '@/common/errors';
import { base64DataUrlToBlob } from '@/common/localUrl';
import { extensionForMimeType } from '@/common/mediaTypes';
import { checkPresenterVideo } from '@/models/video/presenterVideo';
import { type GrabbedFrame, grabVideoFrame } from '@/storage/media/frameGrabber';
import { uploadAvatarLocalFile } from './uploads';

type PresenterFrame = Pick<GrabbedFrame, 'durationSec' | 'width' | 'height' | 'frameData'>;

export interface VideoSourceDeps {
  createObjectUrl(file: Blob): string;
  revokeObjectUrl(url: string): void;
  grabFrame(url: string): Promise<PresenterFrame>;
  /** Answers a public address. */
  upload(file: File, kind: 'video' | 'image'): Promise<string>;
}

export type VideoSource =
  | {
      ok: true;
      videoUrl: string;
      coverUrl: string;
      videoSec?: number;
      /** Advice about a film that can be used. */
      warn?: string;
    }
  | { ok: false; error: string };

const pageDeps: VideoSourceDeps = {
  createObjectUrl: file => URL.createObjectURL(file),
  revokeObjectUrl: url => URL.revokeObjectURL(url),
  // A cover is seen small, hundreds at a time.
  grabFrame: url => grabVideoFrame(url, 'first', { maxEdge: 1024, mime: 'image/jpeg', quality: 0.9 }),
  upload: uploadAvatarLocalFile,
};

/** A shorter film is repeated so often that it shows. */
const amplySeconds = 5;

function coverFileOf(frameData: string): File {
  try {
    const picture = base64DataUrlToBlob(frameData);
    const type = picture.type.startsWith('image/') ? picture.type : 'image/png';
    return new File([picture], `avatar-cover.${extensionForMimeType(type) ?? 'png'}`, { type });
  } catch (cause) {
    throw new Error('封面数据不可用，请重新选择视频', { cause });
  }
}

/** Takes in the film of a presenter: uploads it, with a frame as its cover. Never fails: the answer says why not. */
export async function prepareAvatarVideoSource(
  file: File,
  { createObjectUrl, revokeObjectUrl, grabFrame, upload }: VideoSourceDeps = pageDeps,
): Promise<VideoSource> {
  const local = createObjectUrl(file);
  let frame: PresenterFrame;
  try {
    frame = await grabFrame(local);
  } catch (error) {
    return { ok: false, error: errorMessage(error) || '读不出这段视频的画面' };
  } finally {
    revokeObjectUrl(local);
  }
  const { durationSec, width, height, frameData } = frame;
  const refusal = checkPresenterVideo({ bytes: file.size, durationSec, width, height });
  if (refusal) return { ok: false, error: refusal };
  try {
    const cover = coverFileOf(frameData);
    const [videoUrl, coverUrl] = await Promise.all([upload(file, 'video'), upload(cover, 'image')]);
    const isShort = durationSec > 0 && durationSec < amplySeconds;
    return {
      ok: true,
      videoUrl,
      coverUrl,
      ...(durationSec > 0 && { videoSec: durationSec }),
      ...(isShort && {
        warn: `这段视频只有 ${durationSec.toFixed(1)} 秒，成片里画面会反复循环。换一段长一些的效果更自然。`,
      }),
    };
  } catch (error) {
    return { ok: false, error: errorMessage(error) || '上传失败' };
  }
}
