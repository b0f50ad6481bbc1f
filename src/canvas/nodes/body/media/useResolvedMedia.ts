import { useEffect, useEffectEvent, useMemo, useReducer, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { createLog } from '@/common/log';
import { assetReadError, noteAssetRead } from '@/storage/media/assetBytes';
import { CutOffImageError } from '@/storage/media/cutOffImage';
import { mediaSyncStateOf } from '@/storage/media/sync/syncState';
import { type NodeMediaSyncState, useNodeMediaSyncState } from '@/storage/media/sync/useNodeMediaSyncState';
import { type MediaSources, peekNodeMedia, type ResolvedMedia, resolveNodeMedia } from './resolveNodeMedia';
import { forgetSmallPictures } from './thumbnails';

const log = createLog('canvas');

export interface NodeMediaState extends ResolvedMedia, NodeMediaSyncState {
  /** More of the node's media may still come. */
  isResolving: boolean;
  /** Neither a thumbnail nor the picture itself could be shown. */
  isBroken: boolean;
  handleImageError(): void;
  /** Tries everything again, as the user may have mended the file. */
  reload(): void;
}

/** The media that one run of `resolveNodeMedia` has found. A new run makes them worthless. */
interface Findings {
  request: { sources: MediaSources };
  media: ResolvedMedia;
  isDone?: boolean;
  isBroken?: boolean;
}

const same = (sources: MediaSources) => sources;
const isAwaited = (media: ResolvedMedia) => Object.values(media).some(url => mediaSyncStateOf(url));

/** Turns stored addresses into what elements can load, and makes the small pictures that are lacking. */
export function useResolvedMedia(
  given: MediaSources,
  keepThumbnail?: (picture: string) => void,
): NodeMediaState {
  const sources = useShallow(same)(given);
  const [attempt, retry] = useReducer((count: number) => count + 1, 0);
  const request = useMemo(() => ({ sources, attempt, atOnce: peekNodeMedia(sources) }), [sources, attempt]);
  const [lastFindings, setFindings] = useState<Findings>();
  const findings = lastFindings?.request === request ? lastFindings : undefined;
  // A medium that isn't here yet still counts as awaited while it is looked for again.
  const awaited = lastFindings?.request.sources === sources && isAwaited(lastFindings.media);
  const media = findings?.media ?? (awaited ? lastFindings.media : request.atOnce);
  const keep = useEffectEvent((picture: string) => keepThumbnail?.(picture));

  useEffect(() => {
    const { image, video, audio, thumbnail } = request.sources;
    if (!(image || video || audio)) return;
    if (thumbnail && !assetReadError(thumbnail) && request.atOnce.resolvedImage) return;
    const controller = new AbortController();
    const { signal } = controller;
    function note(found: ResolvedMedia, outcome?: Pick<Findings, 'isDone' | 'isBroken'>) {
      if (signal.aborted) return;
      setFindings(before => {
        const known = before?.request === request ? before : { request, media: request.atOnce };
        return { ...known, media: { ...known.media, ...found }, ...outcome };
      });
    }
    const keepThumbnail = (picture: string) => void (signal.aborted || keep(picture));
    void resolveNodeMedia(request.sources, { signal, show: note, keepThumbnail })
      .catch(error => {
        log.warn('media of a node could not be resolved:', error);
        if (error instanceof CutOffImageError) note({}, { isBroken: true });
      })
      .then(() => note({}, { isDone: true }));
    return () => controller.abort();
  }, [request]);

  const stored = [sources.image, sources.video, sources.audio, sources.audioCover, sources.thumbnail];

  function reload() {
    for (const address of stored) {
      if (!address) continue;
      noteAssetRead(address);
      forgetSmallPictures(address);
    }
    retry();
  }

  /** A thumbnail that fails gets one more chance for the picture behind it. */
  function handleImageError() {
    const { thumbnail } = sources;
    if (!thumbnail || assetReadError(thumbnail)) return setFindings({ request, media, isBroken: true });
    noteAssetRead(thumbnail, '图片加载失败');
    retry();
  }

  return {
    ...media,
    ...useNodeMediaSyncState({ stored, resolved: Object.values(media), onRetry: reload }),
    isResolving: !findings?.isDone,
    isBroken: findings?.isBroken ?? false,
    handleImageError,
    reload,
  };
}
