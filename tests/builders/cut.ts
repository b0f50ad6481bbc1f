import { captionName } from '@/videoEditor/model/captions';
import { DEFAULT_ELEMENT_DURATION } from '@/videoEditor/model/defaults';
import type {
  EffectElement,
  GraphicElement,
  ImageElement,
  StickerElement,
  TextElement,
  TimelineElement,
  UploadAudioElement,
  VideoElement,
} from '@/videoEditor/model/elements';
import { elementEnd, sortElements } from '@/videoEditor/model/elements';
import type { Keyframe, ScalarChannel } from '@/videoEditor/model/keyframes';
import type { MediaAsset } from '@/videoEditor/model/media';
import { buildProject, type EditorProject, type ProjectSettings } from '@/videoEditor/model/project';
import { type MediaTime, mediaTimeFromSeconds, mediaTimeToSeconds } from '@/videoEditor/model/time';
import {
  createTrack,
  type SceneTracks,
  type TimelineTrack,
  TRACK_TYPE_BY_ELEMENT_TYPE,
} from '@/videoEditor/model/tracks';

export const seconds = (count: number): MediaTime => mediaTimeFromSeconds({ seconds: count });
export const inSeconds = (time: MediaTime) => mediaTimeToSeconds({ time });

/** `at` and `length` are in seconds (0 and 5 by default); the element's own fields are in ticks. */
type Given<Element> = Partial<Omit<Element, 'id' | 'type'>> & { at?: number; length?: number };

function placed<Rest extends { at?: number; length?: number }>(
  id: string,
  { at = 0, length, ...rest }: Rest,
) {
  const duration = length === undefined ? DEFAULT_ELEMENT_DURATION : seconds(length);
  return [
    { id, name: id, startTime: seconds(at), duration, trimStart: 0, trimEnd: 0, params: {} },
    rest,
  ] as const;
}

/** Plays the asset "film". Its source is just long enough for its trims, unless `sourceDuration` is given. */
export function videoClip(id: string, given: Given<VideoElement> = {}): VideoElement {
  const [base, rest] = placed(id, given);
  return withSource({ ...base, type: 'video', mediaId: 'film', ...rest });
}

/** Plays the asset "sound". */
export function audioClip(id: string, given: Given<UploadAudioElement> = {}): UploadAudioElement {
  const [base, rest] = placed(id, given);
  return withSource({ ...base, type: 'audio', sourceType: 'upload', mediaId: 'sound', ...rest });
}

function withSource<Element extends VideoElement | UploadAudioElement>(element: Element): Element {
  const played = Math.round(element.duration * (element.retime?.rate ?? 1));
  return { sourceDuration: element.trimStart + played + element.trimEnd, ...element };
}

/** Shows the asset "picture". */
export function imageClip(id: string, given: Given<ImageElement> = {}): ImageElement {
  const [base, rest] = placed(id, given);
  return { ...base, type: 'image', mediaId: 'picture', ...rest };
}

export function textClip(id: string, given: Given<TextElement> = {}): TextElement {
  const [base, rest] = placed(id, given);
  return { ...base, type: 'text', ...rest, params: { content: id, ...given.params } };
}

/** What recognition and a file's import make: "Caption 1", "Caption 2", …, with the ids 0, 1, …. */
export const captionsAt = (...times: [at: number, length: number][]) =>
  times.map(([at, length], index) => textClip(`${index}`, { name: captionName(index), at, length }));

export function stickerClip(id: string, given: Given<StickerElement> = {}): StickerElement {
  const [base, rest] = placed(id, given);
  return { ...base, type: 'sticker', stickerId: 'custom:sticker', ...rest };
}

export function graphicClip(id: string, given: Given<GraphicElement> = {}): GraphicElement {
  const [base, rest] = placed(id, given);
  return { ...base, type: 'graphic', definitionId: 'rectangle', ...rest };
}

export function effectClip(id: string, given: Given<EffectElement> = {}): EffectElement {
  const [base, rest] = placed(id, given);
  return { ...base, type: 'effect', effectType: 'blur', ...rest };
}

/** Clips of one length, each behind the one before: `inRow(videoClip, 5, 'a', 'b')`. */
export const inRow = <Element>(
  clip: (id: string, given: { at: number; length: number }) => Element,
  length: number,
  ...ids: string[]
): Element[] => ids.map((id, index) => clip(id, { at: index * length, length }));

/** Of the type that its first element needs. */
export function track(
  id: string,
  elements: TimelineElement[] = [],
  given: Partial<TimelineTrack> = {},
): TimelineTrack {
  const type = given.type ?? TRACK_TYPE_BY_ELEMENT_TYPE[elements[0]?.type ?? 'video'];
  return { ...createTrack({ id, type }), elements, ...given };
}

export interface GivenTracks {
  overlay?: TimelineTrack[];
  /** A track, or the elements of the track "main". */
  main?: TimelineTrack | TimelineElement[];
  audio?: TimelineTrack[];
}

export function sceneTracks({ overlay = [], main = [], audio = [] }: GivenTracks = {}): SceneTracks {
  return { overlay, main: Array.isArray(main) ? track('main', main) : main, audio };
}

export interface GivenCut extends GivenTracks {
  id?: string;
  settings?: Partial<ProjectSettings>;
}

/** A project with one scene. */
export function cutProject({ id = 'cut', settings, ...tracks }: GivenCut = {}): EditorProject {
  const project = buildProject({ id, name: '剪辑' });
  const scenes = project.scenes.map(scene => ({ ...scene, tracks: sceneTracks(tracks) }));
  return { ...project, scenes, settings: { ...project.settings, ...settings } };
}

/** A video of five seconds with sound, whose file is empty unless one is given. */
export function mediaAsset(id: string, given: Partial<MediaAsset> = {}): MediaAsset {
  const { type = 'video', file = new File([], id) } = given;
  const facts = {
    video: { width: 1920, height: 1080, duration: 5, fps: 30, hasAudio: true },
    image: { width: 1920, height: 1080 },
    audio: { duration: 5 },
  }[type];
  return { id, name: id, type, file, url: URL.createObjectURL(file), ...facts, ...given };
}

/** Linear keys "k0", "k1", …, each given as its time in seconds and its value. */
export function channel(...keys: [at: number, value: number, given?: Partial<Keyframe>][]): ScalarChannel {
  return {
    keys: keys.map(([at, value, given], index) => ({
      id: `k${index}`,
      time: seconds(at),
      value,
      segmentToNext: 'linear',
      ...given,
    })),
  };
}

/** What a track shows, for expectations: "a 0-5", "b 5-7.5". */
export function spans({ elements }: TimelineTrack): string[] {
  return sortElements(elements).map(
    element => `${element.name} ${inSeconds(element.startTime)}-${inSeconds(elementEnd(element))}`,
  );
}
