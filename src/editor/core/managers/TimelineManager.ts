import {
  AddClipEffectCommand,
  type EffectRef,
  RemoveClipEffectCommand,
  ReorderClipEffectsCommand,
  ToggleClipEffectCommand,
  UpdateClipEffectParamsCommand,
} from '../../effects/effectCommands';
import type { ElementRef, TimelineElement } from '../../model/elements';
import { lastFrameTime } from '../../model/frames';
import type { ElementParams } from '../../model/params';
import { type MediaTime, ZERO_TIME } from '../../model/time';
import {
  computeTracksDuration,
  type ElementWithTrack,
  findElement,
  findTrack,
  listElements,
  type SceneTracks,
  type TimelineTrack,
} from '../../model/tracks';
import type { EditorCore } from '../EditorCore';
import { Notifier } from '../notifier';
import type { MagnetInput } from './CommandManager';

/** Reads the active scene's tracks, and is their only writer. */
export class TimelineManager extends Notifier {
  constructor(private readonly editor: EditorCore) {
    super();
  }

  /** The committed tracks; none while no scene is active. */
  getTracks(): SceneTracks | undefined {
    return this.editor.scenes.getActiveSceneOrNull()?.tracks;
  }

  /** No step of the history: commands call this. */
  updateTracks(tracks: SceneTracks): void {
    this.editor.scenes.updateSceneTracks({ tracks });
    this.notify();
  }

  /** Writes what a rule makes of the tracks, unless it leaves them as they are. */
  changeTracks(rule: (input: { tracks: SceneTracks }) => SceneTracks): void {
    const tracks = this.getTracks();
    const next = tracks && rule({ tracks });
    if (next && next !== tracks) this.updateTracks(next);
  }

  normalizeForMagnet(input: MagnetInput): SceneTracks {
    return this.editor.command.normalizeForMagnet(input);
  }

  getTrackById({ trackId }: { trackId: string }): TimelineTrack | undefined {
    const tracks = this.getTracks();
    return tracks && findTrack({ tracks, trackId });
  }

  getElementByRef({ trackId, elementId }: ElementRef): TimelineElement | undefined {
    const tracks = this.getTracks();
    return tracks && findElement({ tracks, trackId, elementId });
  }

  /** References that name nothing are left out. */
  getElementsWithTracks({ elements }: { elements: readonly ElementRef[] }): ElementWithTrack[] {
    return elements.flatMap(({ trackId, elementId }) => {
      const track = this.getTrackById({ trackId });
      const element = track?.elements.find(({ id }) => id === elementId);
      return track && element ? [{ trackId, elementId, track, element }] : [];
    });
  }

  findTrackIdForElement({ elementId }: { elementId: string }): string | null {
    const tracks = this.getTracks();
    return (tracks && listElements({ tracks }).find(found => found.elementId === elementId)?.trackId) ?? null;
  }

  getTotalDuration(): MediaTime {
    const tracks = this.getTracks();
    return tracks ? computeTracksDuration({ tracks }) : ZERO_TIME;
  }

  getLastFrameTime(): MediaTime {
    const fps = this.editor.project.getActiveOrNull()?.settings.fps;
    return fps ? lastFrameTime({ duration: this.getTotalDuration(), fps }) : ZERO_TIME;
  }

  /** Answers the new effect's id; null when the element takes none. */
  addClipEffect(input: ElementRef & { effectType: string }): string | null {
    return this.editor.command.execute({ command: new AddClipEffectCommand(input) }).getEffectId();
  }

  removeClipEffect(input: EffectRef): void {
    this.editor.command.execute({ command: new RemoveClipEffectCommand(input) });
  }

  toggleClipEffect(input: EffectRef): void {
    this.editor.command.execute({ command: new ToggleClipEffectCommand(input) });
  }

  updateClipEffectParams(input: EffectRef & { params: ElementParams }): void {
    this.editor.command.execute({ command: new UpdateClipEffectParamsCommand(input) });
  }

  reorderClipEffects(input: ElementRef & { fromIndex: number; toIndex: number }): void {
    this.editor.command.execute({ command: new ReorderClipEffectsCommand(input) });
  }
}
