import type { CommandResult } from '../../core/commands/Command';
import { TracksCommand, type TracksEdit } from '../../core/commands/TracksCommand';
import { graphicRegistry } from '../../graphics/graphicRegistry';
import { editorLog } from '../../log';
import { isCaption } from '../../model/captions';
import { DEFAULT_CANVAS_SIZE, DEFAULT_ELEMENT_DURATION, DEFAULT_FPS } from '../../model/defaults';
import { isCroppableElement, isMediaBacked, type TimelineElement } from '../../model/elements';
import { fitEncoder } from '../../model/encodableSize';
import { frameRateFromNumber, frameRateToNumber } from '../../model/frames';
import { generateUUID } from '../../model/ids';
import { highestVideoFps, type MediaAsset } from '../../model/media';
import type { ProjectSettings } from '../../model/project';
import { selectOnly } from '../../model/selection';
import { ZERO_TIME } from '../../model/time';
import { findTrack, listElements, type SceneTracks } from '../../model/tracks';
import { sameCanvasSize } from '../../panels/settings/canvasPresets';
import {
  applyPlacement,
  type ElementPlacement,
  resolveTrackPlacement,
  validateElementForTrack,
} from '../placement/placement';
import { listShownTexts, standClear } from '../placement/standClear';
import { makeOwn } from './elementRefs';

type Lengths = 'trimStart' | 'trimEnd' | 'duration';

export type NewElement<Element extends TimelineElement = TimelineElement> = Element extends unknown
  ? Omit<Element, 'id' | Lengths> & Partial<Pick<Element, Lengths>>
  : never;

export interface ElementInsertion {
  element: NewElement;
  placement: ElementPlacement;
}

function findFault(element: TimelineElement): string | undefined {
  if (isMediaBacked(element)) return element.mediaId ? undefined : 'Element requires mediaId';
  switch (element.type) {
    case 'audio':
      return element.sourceUrl ? undefined : 'Library audio element must have sourceUrl';
    case 'sticker':
      return element.stickerId ? undefined : 'Sticker element must have stickerId';
    case 'graphic':
      return graphicRegistry.has(element.definitionId)
        ? undefined
        : 'Graphic element must have a valid definitionId';
    case 'text':
      return element.params.content ? undefined : 'Text element must have content';
    case 'effect':
      return element.effectType ? undefined : 'Effect element must have effectType';
  }
}

function findPlacementFault(
  tracks: SceneTracks,
  element: TimelineElement,
  placement: ElementPlacement,
): string | undefined {
  if (placement.mode === 'auto')
    return (
      placement.trackType &&
      validateElementForTrack({ element, track: { type: placement.trackType } }).errorMessage
    );
  const track = findTrack(tracks, placement.trackId);
  return track
    ? validateElementForTrack({ element, track }).errorMessage
    : `Track not found: ${placement.trackId}`;
}

const MIN_ADOPTED_FPS = 23.9;

function settingsFromPicture({ type, width, height, fps }: MediaAsset): Partial<ProjectSettings> {
  const canvasSize = width && height ? fitEncoder({ width, height }) : undefined;
  return {
    ...(canvasSize && { canvasSize, originalCanvasSize: canvasSize }),
    // A recorded screen may have few frames, and the films after it would be shown with as few.
    ...(type === 'video' && fps && fps > MIN_ADOPTED_FPS ? { fps: frameRateFromNumber(fps) } : undefined),
  };
}

export class InsertElementCommand extends TracksCommand<ElementInsertion> {
  private readonly elementId = generateUUID();
  private trackId: string | null = null;
  private formatChange?: Record<'before' | 'after', Partial<ProjectSettings>>;

  /** Null as long as nothing was inserted. */
  getTrackId(): string | null {
    return this.trackId;
  }

  override undo(): void {
    this.setFormat(this.formatChange?.before);
    super.undo();
  }

  override redo(): CommandResult | undefined {
    this.setFormat(this.formatChange?.after);
    return super.redo();
  }

  protected edit(tracks: SceneTracks): TracksEdit | undefined {
    const {
      trimStart = ZERO_TIME,
      trimEnd = ZERO_TIME,
      duration = DEFAULT_ELEMENT_DURATION,
    } = this.input.element;
    const element = standClear(
      { ...this.input.element, id: this.elementId, trimStart, trimEnd, duration },
      listShownTexts(tracks),
      this.editor.project.getActive().settings.canvasSize,
    );
    const fault = findFault(element) ?? findPlacementFault(tracks, element, this.input.placement);
    const isPlaceable = !fault && this.place(tracks, element);
    if (isPlaceable) this.adoptFormatOf(element, tracks);
    // The texts that lie there have been fitted to the format.
    const placed = isPlaceable && this.place(this.editor.timeline.getTracks() ?? tracks, element);
    if (!placed) {
      editorLog.error(fault ?? 'The track is locked or has no room for the element');
      return undefined;
    }
    this.trackId = placed.targetTrackId;
    const isChosen = this.input.placement.mode === 'explicit';
    return {
      tracks: isChosen ? makeOwn(placed.updatedTracks, [this.trackId]) : placed.updatedTracks,
      selection: selectOnly([{ trackId: this.trackId, elementId: this.elementId }]),
    };
  }

  private place(tracks: SceneTracks, element: TimelineElement) {
    const { placement } = this.input;
    const placementResult = resolveTrackPlacement({
      tracks,
      elementType: element.type,
      timeSpans: [element],
      isForCaptions: isCaption(element),
      strategy:
        placement.mode === 'explicit'
          ? { type: 'explicit', trackId: placement.trackId }
          : { type: 'firstAvailable' },
      mainTrackMagnet: this.editor.command.magnetOptions.mainTrackMagnetEnabled,
    });
    if (!placementResult) return null;
    const seam = placementResult.kind === 'existingTrack' ? placementResult.adjustedStartTime : undefined;
    return applyPlacement({
      tracks,
      placementResult,
      elements: [{ ...element, startTime: seam ?? element.startTime }],
      newTrackInsertIndexOverride: placement.mode === 'auto' ? placement.insertIndex : undefined,
    });
  }

  /**
   * The first picture gives the cut its size and rate, unless they were chosen by hand. Undo leaves them on a timeline
   * that has always been empty. Else what lies there, or comes back with the next undo, needs the format that it had.
   */
  private adoptFormatOf(element: TimelineElement, tracks: SceneTracks): void {
    if (!isCroppableElement(element)) return;
    const { media, project } = this.editor;
    const asset = media.getAsset({ id: element.mediaId });
    const settings = project.getActiveOrNull()?.settings;
    if (!asset || !settings) return;
    const { canvasSize, fps, originalCanvasSize } = settings;
    const others = listElements(tracks);
    const hasOwnFormat = originalCanvasSize || others.some(other => isCroppableElement(other.element));
    if (others.length > 0 && hasOwnFormat) return;
    const isChosen = !sameCanvasSize(canvasSize, originalCanvasSize ?? DEFAULT_CANVAS_SIZE);
    // Imported films only raise the rate. In a cut that is begun anew, it may be that of the first film.
    const raised = Math.max(frameRateToNumber(DEFAULT_FPS), highestVideoFps(media.getAssets()));
    const isRateChosen =
      !originalCanvasSize && frameRateToNumber(fps) < frameRateToNumber(frameRateFromNumber(raised));
    const after = {
      ...settingsFromPicture(asset),
      ...(isChosen && { canvasSize }),
      ...(isRateChosen && { fps }),
    };
    if (originalCanvasSize || others.length > 0)
      this.formatChange = { before: { canvasSize, fps, originalCanvasSize }, after };
    this.setFormat(after);
  }

  private setFormat(settings: Partial<ProjectSettings> | undefined): void {
    if (settings) this.editor.project.updateSettings({ settings, pushHistory: false });
  }
}
