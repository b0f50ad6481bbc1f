/*
 * Turns the timeline's tracks into a draft for another editor: its content, its metadata, the
 * files to copy and a list of what stayed behind. One builder takes the tracks in turn, and their
 * order becomes that of the draft's tracks. An element's times become microseconds, and its
 * medium, speed, fade or text becomes a material that its segment names by id. The calls share the
 * material lists, the file table, the dropped list and the running length, so finish() must come
 * last and a builder serves one draft.
 */
import { elementAtRest } from '../../animation/rest';
import {
  type AudibleElement,
  type CroppableElement,
  type CropRect,
  elementEnd,
  isCroppableElement,
  isHideableElement,
  type MediaBackedElement,
  type TimelineElement,
} from '../../model/elements';
import { readTextParam } from '../../model/params';
import type { CanvasSize, ProjectBackground } from '../../model/project';
import { retimeRate } from '../../model/retime';
import { dbToAmplitude, elementVolumeDb, isElementMuted } from '../../model/sound';
import type { SceneTracks, TimelineTrack, TrackTransition } from '../../model/tracks';
import { listPlayedTransitions } from '../../timeline/transitions/trackTransitions';
import {
  type DraftContent,
  type DraftFile,
  type DraftMeta,
  type DraftPlace,
  draftContent,
  draftMeta,
  newDraftId,
  toMicroseconds,
} from './draftFormat';
import { type DroppedFeature, DroppedFeatureList } from './droppedFeatures';
import { materialFileName } from './fileNames';
import {
  audioMaterial,
  type DraftMedia,
  draftFile,
  fadeMaterial,
  JIANYING_TRANSITIONS,
  speedMaterial,
  splitFades,
  textMaterial,
  transitionMaterial,
  type UsedMaterials,
  videoMaterial,
} from './materials';
import {
  clipOf,
  type DraftTrack,
  type DraftTrackType,
  draftTrack,
  type SegmentFacts,
  type TimeRange,
} from './segments';

export interface JianyingDraftInput extends DraftPlace {
  tracks: SceneTracks;
  media: readonly DraftMedia[];
  canvas: CanvasSize;
  background: ProjectBackground;
  fps: number;
  /** The separator in the host's paths. */
  sep: string;
}

export interface JianyingDraftResult {
  draftContent: DraftContent;
  draftMeta: DraftMeta;
  /** The files to copy into the draft's folder. */
  files: { mediaId: string; relPath: string }[];
  dropped: DroppedFeature[];
}

export function buildJianyingDraft(input: JianyingDraftInput): JianyingDraftResult {
  const { main, overlay, audio } = input.tracks;
  const builder = new JianyingDraftBuilder(input);
  // The main track goes in first, then the overlays from last to first: overlays [a, b] give main,
  // b, a.
  for (const track of [main, ...overlay.toReversed()]) {
    if (track.type === 'video') builder.videoTrack(track);
    else if (track.type === 'text') builder.textTrack(track);
    else builder.dropTrack(track);
  }
  for (const track of audio) builder.audioTrack(track);
  // Sounds of unseen films follow the audio tracks, so they add no track between the pictures.
  for (const track of [main, ...overlay]) builder.hiddenSound(track);
  return builder.finish();
}

/**
 * filter() makes a new array, so the sort leaves the timeline's own order alone.
 */
function visibleElements({ hidden, elements }: TimelineTrack): TimelineElement[] {
  if (hidden) return [];
  return elements
    .filter(element => !(isHideableElement(element) && element.hidden))
    .sort((a, b) => a.startTime - b.startTime);
}

/**
 * Only an explicit false turns a film's own sound off; a missing flag counts as on.
 */
const isSilent = (element: AudibleElement) =>
  isElementMuted(element) || (element.type === 'video' && element.isSourceAudioEnabled === false);

const endOf = ({ start, duration }: TimeRange) => start + duration;

/** Adds a material to its list, and answers its id. */
function append<Material extends { id: string }>(list: Material[], material: Material): string {
  list.push(material);
  return material.id;
}

/** The entry of that key, which the first to ask makes. */
function once<Value>(known: Map<string, Value>, key: string, make: () => Value): Value {
  // The entry is stored after make() returns, so make() still sees the map without it; file()
  // numbers its files by that. Setting a known key again keeps its place in the map.
  const value = known.get(key) ?? make();
  known.set(key, value);
  return value;
}

class JianyingDraftBuilder {
  private readonly input: JianyingDraftInput;
  private readonly dropped = new DroppedFeatureList();
  private readonly tracks: DraftTrack[] = [];
  /** Kept by media id, as are the audios; the videos by media id and crop. */
  private readonly files = new Map<string, DraftFile & { fileName: string }>();
  private readonly audios = new Map<string, UsedMaterials['audios'][number]>();
  private readonly videos = new Map<string, UsedMaterials['videos'][number]>();
  /**
   * These hold one entry per use, not shared ones: two clips at the same speed get two speed
   * materials.
   */
  private readonly lists: Omit<UsedMaterials, 'audios' | 'videos'> = {
    speeds: [],
    audio_fades: [],
    transitions: [],
    texts: [],
  };
  /**
   * The latest end of the elements placed so far, in microseconds. Only target() raises it, so an
   * element that is skipped before that doesn't lengthen the draft.
   */
  private length = 0;

  constructor(input: JianyingDraftInput) {
    this.input = input;
    const { background } = input;
    // A black or transparent background needs no note; another colour is noted by its value.
    const isBlack = background.type === 'color' && ['#000000', 'transparent'].includes(background.color);
    if (!isBlack) this.dropped.add('background', background.type === 'blur' ? '模糊' : background.color);
  }

  videoTrack(track: TimelineTrack): void {
    // Keyed by element id so that transitions can find their clips, and filled in order of start
    // time, which the values keep.
    const carried = new Map<string, SegmentFacts & { name: string }>();
    for (const element of visibleElements(track).filter(isCroppableElement)) {
      const media = this.carry(element);
      if (media) carried.set(element.id, { ...this.videoSegment(element, media), name: element.name });
    }
    // Runs before the track is pushed, because a transition still adds to the references of its
    // left clip. A clip without a medium isn't in the map, and its transitions are passed over.
    for (const transition of listPlayedTransitions(track)) {
      const [left, right] = [carried.get(transition.leftElementId), carried.get(transition.rightElementId)];
      if (left && right) this.transition(transition, left, `${left.name} → ${right.name}`);
    }
    this.pushTrack('video', track.muted, [...carried.values()]);
  }

  textTrack(track: TimelineTrack): void {
    const segments: SegmentFacts[] = [];
    for (const element of visibleElements(track)) {
      // A text of nothing but spaces is left out without a note.
      if (element.type !== 'text' || !readTextParam(element.params, 'content', '').trim()) continue;
      this.dropped.addFeaturesOf(element);
      segments.push({
        materialId: append(this.lists.texts, textMaterial(element)),
        target: this.target(element),
        references: [newDraftId()],
        clip: clipOf(element, this.input.canvas),
      });
    }
    this.pushTrack('text', false, segments);
  }

  audioTrack(track: TimelineTrack): void {
    const segments: SegmentFacts[] = [];
    // The track's hidden flag is overridden, so its sounds are written anyway; muting is handed on
    // with the track.
    for (const element of visibleElements({ ...track, hidden: false })) {
      if (element.type !== 'audio') continue;
      if (element.sourceType === 'library') {
        this.dropped.add('libraryAudio', element.name);
        continue;
      }
      const media = this.carry(element);
      if (!media) continue;
      const played = this.played(element);
      segments.push({ ...played, materialId: this.audioMaterial(media, endOf(played.source)) });
    }
    this.pushTrack('audio', track.muted, segments);
  }

  /** A film that isn't seen is heard all the same. */
  hiddenSound(track: TimelineTrack): void {
    const segments: SegmentFacts[] = [];
    for (const element of track.elements.toSorted((a, b) => a.startTime - b.startTime)) {
      // Films that are seen already carry their sound in their video segment; taking them here
      // would play it twice.
      if (element.type !== 'video' || !(track.hidden || element.hidden) || isSilent(element)) continue;
      // Looked up directly rather than through carry(), which would list features and missing
      // media of a clip that nobody sees.
      const media = this.input.media.find(({ id }) => id === element.mediaId);
      if (!media || media.hasAudio === false) continue;
      const played = this.played(element);
      segments.push({ ...played, materialId: this.audioMaterial(media, endOf(played.source)) });
    }
    this.pushTrack('audio', track.muted, segments);
  }

  dropTrack(track: TimelineTrack): void {
    for (const { type, name } of visibleElements(track)) {
      if (track.type === 'effect') this.dropped.add('effectTrack', name);
      else this.dropped.add(type === 'sticker' ? 'sticker' : 'graphic', name);
    }
  }

  finish(): JianyingDraftResult {
    const { input, tracks, length: duration } = this;
    // Read only now, since material durations may grow until the last segment is added.
    const materials = { ...this.lists, videos: [...this.videos.values()], audios: [...this.audios.values()] };
    return {
      draftContent: draftContent({ canvas: input.canvas, fps: input.fps, duration, materials, tracks }),
      draftMeta: draftMeta(input, duration, [...this.files.values()]),
      files: [...this.files].map(([mediaId, { fileName }]) => ({
        mediaId,
        relPath: `materials/${fileName}`,
      })),
      dropped: this.dropped.entries(),
    };
  }

  /** The element's medium. Notes what stays behind: without a medium, all of it. */
  private carry(element: MediaBackedElement): DraftMedia | undefined {
    const media = this.input.media.find(({ id }) => id === element.mediaId);
    if (media) this.dropped.addFeaturesOf(element);
    else this.dropped.add('missingMedia', element.name);
    return media;
  }

  private videoSegment(element: CroppableElement, media: DraftMedia): SegmentFacts {
    // A still has no speed, trim or sound of its own, so it gets speed 1 and a source as long as
    // its place on the timeline.
    const facts = element.type === 'video' ? this.played(element) : undefined;
    const target = facts?.target ?? this.target(element);
    // A film element whose medium is an image also reads from 0, whatever its trim.
    const source = facts && media.type !== 'image' ? facts.source : { start: 0, duration: target.duration };
    return {
      ...(facts ?? { target, references: [this.speed(1)] }),
      source,
      materialId: this.visualMaterial(media, element.crop, endOf(source)),
      clip: clipOf(element, this.input.canvas),
    };
  }

  /** The facts that the segments of films and sounds have in common. */
  private played(element: AudibleElement) {
    const rate = retimeRate(element);
    // A change of pitch is noted only where it would be heard: at another rate, without pitch
    // keeping, and not silent.
    if (rate !== 1 && !element.retime?.maintainPitch && !isSilent(element)) {
      this.dropped.add('pitch', element.name);
    }
    const target = this.target(element);
    // The source length follows from the rounded target: 2,000,000 µs at rate 1.5 read 3,000,000
    // µs. The speed must stay first among the references, as transition() counts on it.
    return {
      rate,
      target,
      source: { start: toMicroseconds(element.trimStart), duration: Math.round(target.duration * rate) },
      volume: isSilent(element) ? 0 : dbToAmplitude(elementVolumeDb(elementAtRest(element))),
      references: [this.speed(rate), this.fade(element)].filter(id => id !== undefined),
    };
  }

  /** Rounds the element's ends, not its length: neighbours would overlap by a microsecond, or leave a gap. */
  private target(element: TimelineElement): TimeRange {
    const [start, end] = [toMicroseconds(element.startTime), toMicroseconds(elementEnd(element))];
    this.length = Math.max(this.length, end);
    return { start, duration: end - start };
  }

  private speed(rate: number): string {
    return append(this.lists.speeds, speedMaterial(rate));
  }

  private fade(element: AudibleElement): string | undefined {
    const { fadeIn, fadeOut } = splitFades(element);
    return fadeIn || fadeOut ? append(this.lists.audio_fades, fadeMaterial(fadeIn, fadeOut)) : undefined;
  }

  /** The left clip names it, after its speed and before its fade. */
  private transition({ type, duration }: TrackTransition, left: SegmentFacts, name: string): void {
    // [speed, fade] becomes [speed, transition, fade]. A type without a counterpart in the table
    // is noted with both clip names.
    const known = JIANYING_TRANSITIONS.get(type);
    if (known)
      left.references.splice(1, 0, append(this.lists.transitions, transitionMaterial(known, duration)));
    else this.dropped.add('transition', name);
  }

  /** Where the medium's copy will lie. */
  private file(media: DraftMedia): DraftFile {
    return once(this.files, media.id, () => {
      // The size is read before this entry is stored, so the first file gets number 1.
      const fileName = materialFileName(this.files.size + 1, media.name);
      const path = [this.input.draftDir, 'materials', fileName].join(this.input.sep);
      return { ...draftFile(media, path), fileName };
    });
  }

  private visualMaterial(media: DraftMedia, crop: CropRect | undefined, sourceEnd: number): string {
    // Clips with the same medium and crop share a material. A missing crop is written as null, so
    // the uncropped ones share theirs too.
    const key = JSON.stringify([media.id, crop]);
    const material = once(this.videos, key, () =>
      videoMaterial(media, this.file(media), this.input.canvas, crop),
    );
    // A shared film must reach as far as its furthest use: clips ending at 5 s and 8 s of the
    // source need at least 8 s. Images keep their duration.
    if (material.type === 'video') material.duration = Math.max(material.duration, sourceEnd);
    return material.id;
  }

  private audioMaterial(media: DraftMedia, sourceEnd: number): string {
    const material = once(this.audios, media.id, () => audioMaterial(media, this.file(media)));
    // Grows with each use, as for films; seen and unseen elements may share the material.
    material.duration = Math.max(material.duration, sourceEnd);
    return material.id;
  }

  private pushTrack(type: DraftTrackType, muted: boolean | undefined, segments: SegmentFacts[]): void {
    // Empty tracks are skipped before an index is given out, so the indices run from 0 without
    // gaps.
    if (segments.length > 0) this.tracks.push(draftTrack(type, this.tracks.length, muted === true, segments));
  }
}
