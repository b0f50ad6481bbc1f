import { editorLog } from '../../log';
import { blameMedium } from '../../media/MediaError';
import type { VideoFrameCache } from '../../media/video/videoFrameCache';
import { clipTimeToSourceTime } from '../../model/retime';
import { type MediaTime, mediaTimeToSeconds, toMediaTime } from '../../model/time';
import { type LoadedPicture, loadImageSource } from '../imageSource';
import { neighbours } from '../neighbours';
import type { ImageSourceParams, StickerNode, VideoParams } from './nodes';

export type FrameSource = Pick<VideoFrameCache, 'getFrameAt' | 'releaseSink'>;

export type Pictures = ReturnType<typeof createPictures>;

/** The params of the nodes whose failure is in the log already. */
const reported = new WeakSet<object>();

/** Where a clip's film stands at a time of the timeline. */
export function sourceTimeAt({ trimStart, retime, timeOffset }: VideoParams, time: MediaTime): MediaTime {
  return toMediaTime({ time: trimStart + clipTimeToSourceTime({ clipTime: time - timeOffset, retime }) });
}

/** Fetches the pictures of one frame. Two that ask a decoder for the same time share one request. */
export function createPictures({ frames, isPreview }: { frames: FrameSource; isPreview: boolean }) {
  const requests = new Map<string, Promise<LoadedPicture | null>>();

  function frame({ key, file, sourceTime }: { key: string; file: Blob; sourceTime: number }) {
    const time = mediaTimeToSeconds({ time: toMediaTime({ time: sourceTime }) });
    const request =
      requests.get(`${key}@${time}`) ??
      frames.getFrameAt({ mediaId: key, file, time }).then(decoded => {
        if (!decoded) return null;
        const { canvas, timestamp, hasAlpha } = decoded;
        return { source: canvas, width: canvas.width, height: canvas.height, timestamp, hasAlpha };
      });
    requests.set(`${key}@${time}`, request);
    return request;
  }

  /** The preview goes on without a picture that is broken. An export must not. */
  function still(
    params: object,
    medium: string,
    loading: Promise<LoadedPicture>,
  ): Promise<LoadedPicture | null> {
    return loading.catch(error => {
      if (!isPreview) return blameMedium(medium)(error);
      if (!reported.has(params)) editorLog.warn('A picture is left out of the preview:', error);
      reported.add(params);
      return null;
    });
  }

  return {
    frame,
    release: (key: string) => frames.releaseSink({ key }),
    image: (params: ImageSourceParams) => still(params, params.url, loadImageSource(params)),

    video(params: VideoParams, time: MediaTime) {
      return frame({ key: params.decoderKey, file: params.file, sourceTime: sourceTimeAt(params, time) });
    },

    async sticker(params: StickerNode['params']): Promise<LoadedPicture | null> {
      const image = await still(
        params,
        params.stickerId,
        neighbours.loadStickerImage({ stickerId: params.stickerId }),
      );
      if (!image) return null;
      const side = (length: number) => Math.max(1, Math.round(length));
      return {
        source: image.source,
        width: side(params.intrinsicWidth ?? image.width),
        height: side(params.intrinsicHeight ?? image.height),
      };
    },
  };
}

/** For pictures that are fetched ahead: their failure shows when they are needed. */
export function inBackground(loading: Promise<unknown>): void {
  loading.catch(() => {});
}
