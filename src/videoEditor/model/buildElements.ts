import { DEFAULT_ELEMENT_DURATION, EDITOR_DEFAULTS } from './defaults';
import type {
  ElementDraft,
  GraphicElement,
  LibraryAudioElement,
  MediaBackedElement,
  StickerElement,
  TextElement,
} from './elements';
import type { MediaAsset, MediaType } from './media';
import type { ElementParams } from './params';
import { type MediaTime, mediaTimeFromSeconds, ZERO_TIME } from './time';

const { visualParams, volume } = EDITOR_DEFAULTS.element;
/** The scale of a new sticker or shape, which would fill the picture at 1. */
const addedScale = { 'transform.scaleX': 1 / 3, 'transform.scaleY': 1 / 3 };
const soundParams = { volume, muted: false };

export function untrimmedSpan(startTime: MediaTime, duration: MediaTime = DEFAULT_ELEMENT_DURATION) {
  return { startTime, duration, trimStart: ZERO_TIME, trimEnd: ZERO_TIME };
}

export function buildMediaElement({
  mediaId,
  mediaType,
  name,
  duration,
  startTime,
  buffer,
}: {
  mediaId: string;
  mediaType: MediaType;
  name: string;
  duration: MediaTime;
  startTime: MediaTime;
  buffer?: AudioBuffer;
}): ElementDraft<MediaBackedElement> {
  const base = { mediaId, name, ...untrimmedSpan(startTime, duration) };
  switch (mediaType) {
    case 'image':
      return { ...base, type: 'image', params: { ...visualParams } };
    case 'video':
      return {
        ...base,
        type: 'video',
        sourceDuration: duration,
        params: { ...visualParams, ...soundParams },
      };
    case 'audio':
      return {
        ...base,
        type: 'audio',
        sourceType: 'upload',
        sourceDuration: duration,
        params: { ...soundParams },
        ...(buffer && { buffer }),
      };
  }
}

/** The whole of an asset; a picture, or a film whose length isn't known, gets the usual duration. */
export function buildAssetElement(
  {
    id: mediaId,
    type: mediaType,
    name,
    duration: seconds,
  }: Pick<MediaAsset, 'id' | 'type' | 'name' | 'duration'>,
  startTime: MediaTime,
): ElementDraft<MediaBackedElement> {
  const duration = seconds ? mediaTimeFromSeconds({ seconds }) : DEFAULT_ELEMENT_DURATION;
  return buildMediaElement({ mediaId, mediaType, name, duration, startTime });
}

export function buildLibraryAudioElement({
  sourceUrl,
  name,
  duration,
  startTime,
  buffer,
}: {
  sourceUrl: string;
  name: string;
  duration: MediaTime;
  startTime: MediaTime;
  buffer?: AudioBuffer;
}): ElementDraft<LibraryAudioElement> {
  return {
    type: 'audio',
    sourceType: 'library',
    sourceUrl,
    name,
    ...untrimmedSpan(startTime, duration),
    sourceDuration: duration,
    params: { ...soundParams },
    ...(buffer && { buffer }),
  };
}

export function buildTextElement({
  raw,
  startTime,
}: {
  raw: { name?: string; params?: ElementParams; duration?: MediaTime };
  startTime: MediaTime;
}): ElementDraft<TextElement> {
  const { name, params } = EDITOR_DEFAULTS.text.element;
  return {
    type: 'text',
    name: raw.name ?? name,
    ...untrimmedSpan(startTime, raw.duration),
    params: { ...params, ...raw.params },
  };
}

export function buildStickerElement({
  stickerId,
  name = stickerId,
  startTime,
  intrinsicWidth,
  intrinsicHeight,
}: {
  stickerId: string;
  name?: string;
  startTime: MediaTime;
  intrinsicWidth?: number;
  intrinsicHeight?: number;
}): ElementDraft<StickerElement> {
  return {
    type: 'sticker',
    stickerId,
    name,
    ...untrimmedSpan(startTime),
    intrinsicWidth,
    intrinsicHeight,
    params: { ...visualParams, ...addedScale },
  };
}

/** Params of the graphic that aren't given read as its definition's defaults. */
export function buildGraphicElement({
  definitionId,
  name = definitionId,
  startTime,
  params,
}: {
  definitionId: string;
  name?: string;
  startTime: MediaTime;
  params?: ElementParams;
}): ElementDraft<GraphicElement> {
  return {
    type: 'graphic',
    definitionId,
    name,
    ...untrimmedSpan(startTime),
    params: { ...visualParams, ...addedScale, ...params },
  };
}
