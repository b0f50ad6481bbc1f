import { isAssetReference, toAssetUrl } from '@/common/assetUrl';
import { createSingleFlight, withTimeout } from '@/common/async';
import { loadImageElement } from '@/common/loadImageElement';
import { fileStorageService } from '@/storage/fileStorage';
import { createVideoFrameGrabber, type VideoFrameGrabber } from '@/storage/media/frameGrabber';

const posterWindowMs = 8000;
const frameOptions = { mime: 'image/jpeg', quality: 0.8, maxEdge: 768 };

/** A longer video than this is shown by several frames: one would say too little. */
const montageAboveSeconds = 10;

interface Poster {
  posterUrl: string;
  posterKind: 'first' | 'montage';
}

/** Four moments of a video, two by two. */
async function composeMontage(grabber: VideoFrameGrabber, seconds: number): Promise<string> {
  const frames = await Promise.all(
    [1, 3, 5, 7].map(eighths =>
      grabber.grab({ at: (seconds * eighths) / 8 }, { ...frameOptions, maxEdge: 512 }),
    ),
  );
  const images = await Promise.all(frames.map(({ frameData }) => loadImageElement(frameData))).catch(
    cause => {
      throw new Error('拼帧：帧图解码失败', { cause });
    },
  );
  const { imageWidth: width = 1, imageHeight: height = 1 } = frames[0] ?? {};
  const canvas = Object.assign(document.createElement('canvas'), { width: width * 2, height: height * 2 });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('画布不可用');
  for (const [index, image] of images.entries()) {
    context.drawImage(image, (index % 2) * width, Math.floor(index / 2) * height, width, height);
  }
  return canvas.toDataURL(frameOptions.mime, frameOptions.quality);
}

async function drawPoster(
  projectId: string,
  nodeId: string,
  videoUrl: string,
  seconds: number,
): Promise<Poster | undefined> {
  // The montage gets only part of the time, so that the first frame can still be stored in its place.
  const montageDeadline = Date.now() + posterWindowMs * 0.75;
  const grabber = await createVideoFrameGrabber(videoUrl);
  try {
    const first = await grabber.grab('first', frameOptions);
    const montage =
      seconds > montageAboveSeconds && isAssetReference(videoUrl)
        ? await withTimeout(composeMontage(grabber, seconds), montageDeadline - Date.now(), '拼帧超时').catch(
            () => undefined,
          )
        : undefined;
    const saved = await fileStorageService.saveImage(
      projectId,
      `poster-${nodeId}.jpg`,
      montage ?? first.frameData,
    );
    return saved.success && saved.path
      ? { posterUrl: toAssetUrl(saved.path), posterKind: montage ? 'montage' : 'first' }
      : undefined;
  } finally {
    grabber.close();
  }
}

const posters = createSingleFlight<string, Poster | undefined>();

/** A picture of a video that the agent can look at; nothing when there is none in time. */
export function makeVideoPoster(
  projectId: string,
  nodeId: string,
  videoUrl: string,
  seconds = 0,
): Promise<Poster | undefined> {
  const work = posters.run(nodeId, () => drawPoster(projectId, nodeId, videoUrl, seconds));
  return withTimeout(work, posterWindowMs, '封面超时').catch(() => undefined);
}
