import { shallow } from 'zustand/shallow';
import type { EditorCore } from '../../core/EditorCore';
import type { SceneTracks } from '../../model/tracks';
import { buildRenderTree, type KnownNodes } from '../../render/tree/buildRenderTree';
import { getDisplayedTracks } from './displayedTracks';

/** Keeps the renderer's tree in step with the cut. It is asked once a frame, however many edits came since. */
export class PreviewRenderTreeSync {
  private built?: { tracks: SceneTracks; setting: object; knownNodes: KnownNodes };

  constructor(private readonly editor: EditorCore) {}

  update(): void {
    const { project, media, timeline, renderer } = this.editor;
    const settings = project.getActiveOrNull()?.settings;
    const tracks = getDisplayedTracks(this.editor);
    if (!settings || !tracks) return;

    const setting = {
      mediaAssets: media.getAssets(),
      canvasSize: settings.canvasSize,
      background: settings.background,
    };
    const kept = shallow<object | undefined>(this.built?.setting, setting) ? this.built : undefined;
    if (kept?.tracks === tracks) return;

    const knownNodes: KnownNodes = kept?.knownNodes ?? new WeakMap();
    this.built = { tracks, setting, knownNodes };
    const duration = timeline.getTotalDuration();
    renderer.setRenderTree({
      renderTree: buildRenderTree({ ...setting, tracks, duration, knownNodes, isPreview: true }),
    });
  }
}
