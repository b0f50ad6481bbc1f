import { hasSeveralImages } from '@/canvas/model/nodeContent';
import { getNodeMedia } from '@/canvas/model/nodeMedia';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { placesOfAsset } from '@/canvas/view/commands/openLocation';
import { isLocalAssetUrl } from '@/common/assetUrl';
import { readFrameRate, readSeconds, readShownSize } from '@/common/mediaDescription';
import { platformHost } from '@/platform/platformHost';
import { toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import { loadVideoMetadata } from '@/storage/media/videos';
import type { MediaKind } from '../body/bodyRules';
import { type MediaFacts, parseVideoMeta, type VideoMeta } from './mediaInfoRows';

/** The facts that are known without opening the file. */
export function knownMediaFacts(data: CanvasNodeData, kind: MediaKind): MediaFacts {
  return {
    kind,
    mediaUrl: toDisplayMediaUrl(getNodeMedia(data)[kind]),
    localFilePath: hasSeveralImages(data) ? undefined : data.localFilePath,
    isDesktop: platformHost.capabilities.localFiles,
    platform: platformHost.shell.platform,
  };
}

/** The host's description of a file on this machine, also of one that the browser can't open. */
async function describeFile(filePath: string): Promise<string> {
  if (!platformHost.capabilities.ffmpeg) return '';
  const answer = await platformHost.process.probeVideoMeta({ filePath }).catch(() => undefined);
  return answer?.success ? answer.stderr : '';
}

export async function readVideoCodecAndFps(filePath: string): Promise<VideoMeta | null> {
  return parseVideoMeta(await describeFile(filePath));
}

/** What is known of a film on this machine. Of a film on the web that is nothing. */
export async function readFilmFacts(
  filePath: string,
): Promise<{ size?: Size; seconds?: number; fps?: number }> {
  const description = await describeFile(filePath);
  return {
    size: readShownSize(description),
    seconds: readSeconds(description),
    fps: readFrameRate(description),
  };
}

async function findFile({
  localFilePath,
  mediaUrl = '',
  isDesktop,
}: MediaFacts): Promise<string | undefined> {
  if (!isDesktop) return undefined;
  const places = isLocalAssetUrl(mediaUrl) ? await placesOfAsset(mediaUrl) : [];
  for (const path of [localFilePath, ...places]) {
    if (path && (await platformHost.media.checkFileExists(path))) return path;
  }
  return undefined;
}

/** A video element also reads sounds. */
async function measurePlayable(url: string): Promise<Partial<MediaFacts>> {
  const video = Object.assign(document.createElement('video'), { preload: 'metadata' });
  const release = await loadVideoMetadata(video, url).catch(() => undefined);
  const { videoWidth: width, videoHeight: height, duration } = video;
  video.removeAttribute('src');
  video.load();
  release?.();
  return { pixelSize: width > 0 ? { width, height } : undefined, durationSeconds: duration };
}

/** Adds what the file itself says. What it doesn't give away stays unknown. */
export async function measureMedia(known: MediaFacts): Promise<MediaFacts> {
  const { kind, mediaUrl = '' } = known;
  const path = await findFile(known).catch(() => undefined);
  const [measured, videoMeta] = await Promise.all([
    kind === 'image'
      ? getImageNaturalSize(mediaUrl).then(pixelSize => ({ pixelSize }))
      : measurePlayable(mediaUrl),
    kind === 'video' && path ? readVideoCodecAndFps(path) : null,
  ]);
  return { ...known, ...measured, videoMeta, localFilePath: path ?? known.localFilePath };
}
