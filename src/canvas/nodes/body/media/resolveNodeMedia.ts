import { hasSeveralImages, shownImageOf } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { assetHashOf, isAssetReference } from '@/common/assetUrl';
import { afterPaint } from '@/common/async';
import { arrivingMedia } from '@/storage/media/arrivingMedia';
import { assetReadError } from '@/storage/media/assetBytes';
import { peekAssetDisplayUrl, toDisplayMediaUrl } from '@/storage/media/displayUrl';
import { resolveCanvasSafeUrl } from '@/storage/media/streamUrl';
import { mediaSyncStateOf, needsResolving } from '@/storage/media/sync/syncState';
import {
  peekImageThumbnail,
  resolveImageThumbnail,
  resolveReference,
  resolveVideoPoster,
} from './thumbnails';

/** The fields of a node that decide what it shows. */
export interface MediaSources {
  image?: string;
  video?: string;
  audio?: string;
  audioCover?: string;
  /** The small version of the picture, or the film's poster. */
  thumbnail?: string;
  assetId?: string;
  localFilePath?: string;
  mediaMissing?: boolean;
  /** The picture is one of several, and the node has no place for its thumbnail. */
  isOneOfSeveral?: boolean;
}

/** Addresses that elements can load. In the browser edition, an asset reference remains until its medium has come. */
export interface ResolvedMedia {
  /** The thumbnail wherever there is one: never what an editor should read. */
  resolvedImage?: string;
  resolvedVideo?: string;
  resolvedVideoPoster?: string;
  resolvedAudio?: string;
  resolvedAudioCover?: string;
}

/** A node shows one medium: a picture beside a film or a sound is its cover. */
export function mediaSourcesOf(data: CanvasNodeData): MediaSources {
  const { video, audio, thumbnail, assetId, localFilePath, mediaMissing } = data;
  const image = shownImageOf(data);
  if (hasSeveralImages(data)) return { image, mediaMissing, isOneOfSeveral: true };
  if (video) return { video, thumbnail, assetId, localFilePath, mediaMissing };
  const cover = typeof data.audioCover === 'string' ? data.audioCover : undefined;
  if (audio) return { audio, audioCover: cover || thumbnail || image };
  return image ? { image, thumbnail, assetId, mediaMissing } : {};
}

function peekReference(address: string | undefined): string | undefined {
  const url = toDisplayMediaUrl(address);
  return (needsResolving(url) ? peekAssetDisplayUrl(url) : url) || undefined;
}

/** Finds the media that can be shown at once: a node that scrolls into view has its picture in its first frame. */
export function peekNodeMedia({ image, video, audio, audioCover, thumbnail }: MediaSources): ResolvedMedia {
  const small = thumbnail && !assetReadError(thumbnail) ? peekReference(thumbnail) : undefined;
  return {
    resolvedImage: image && (small ?? peekImageThumbnail(image)),
    resolvedVideo: peekReference(video),
    resolvedVideoPoster: video && small,
    resolvedAudio: peekReference(audio),
    resolvedAudioCover: audioCover && peekImageThumbnail(audioCover),
  };
}

export interface ResolutionRun {
  signal: AbortSignal;
  show(found: ResolvedMedia): void;
  /** The node has no thumbnail of its own, and this one spares the work next time. */
  keepThumbnail(thumbnail: string): void;
}

async function usableThumbnail(thumbnail: string | undefined): Promise<string | undefined> {
  if (!thumbnail || assetReadError(thumbnail)) return undefined;
  const url = await resolveReference(thumbnail);
  return mediaSyncStateOf(url) ? undefined : url;
}

async function resolveImage(image: string, sources: MediaSources, run: ResolutionRun) {
  const own = await usableThumbnail(sources.thumbnail);
  if (own) return run.show({ resolvedImage: own });
  if (arrivingMedia.has(image)) {
    await arrivingMedia.firstTry(image);
    // The node holds the file by now, and resolves that. One that was copied meanwhile still has the link.
    await afterPaint();
    if (run.signal.aborted) return;
  }
  // A node with several pictures doesn't tell which of them is missing, so the shown one is tried.
  if (sources.mediaMissing && !sources.isOneOfSeveral) return run.show({ resolvedImage: undefined });
  const thumbnail = await resolveImageThumbnail(image, run.signal, sources.assetId);
  run.show({ resolvedImage: thumbnail ?? (await resolveReference(image)) });
  if (thumbnail && isAssetReference(image) && !sources.isOneOfSeveral) run.keepThumbnail(thumbnail);
}

async function resolveVideo(video: string, sources: MediaSources, run: ResolutionRun) {
  const playable = assetHashOf(video)
    ? (await resolveCanvasSafeUrl(video)).url
    : await resolveReference(video);
  run.show({ resolvedVideo: playable });
  const own = await usableThumbnail(sources.thumbnail);
  const poster = own ?? (await resolveVideoPoster({ ...sources, video, playable }, run.signal));
  run.show({ resolvedVideoPoster: poster });
  if (poster && !own) run.keepThumbnail(poster);
}

async function resolveAudio(audio: string, { audioCover }: MediaSources, run: ResolutionRun) {
  run.show({ resolvedAudio: await resolveReference(audio) });
  if (!audioCover) return;
  const small = await resolveImageThumbnail(audioCover, run.signal);
  run.show({ resolvedAudioCover: small ?? (await resolveReference(audioCover)) });
}

/** Shows each address as soon as it is known. */
export async function resolveNodeMedia(sources: MediaSources, run: ResolutionRun): Promise<void> {
  if (sources.video) await resolveVideo(sources.video, sources, run);
  else if (sources.audio) await resolveAudio(sources.audio, sources, run);
  else if (sources.image) await resolveImage(sources.image, sources, run);
}
