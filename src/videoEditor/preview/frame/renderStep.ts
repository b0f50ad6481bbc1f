import type { EditorCore } from '../../core/EditorCore';
import { type PreviewQuality, usePreviewQualityStore } from '../../core/stores/previewQualityStore';
import { editorLog } from '../../log';
import { videoFrameCache } from '../../media/video/videoFrameCache';
import type { MediaTime } from '../../model/time';
import type { CanvasRenderer } from '../../render/CanvasRenderer';
import type { RootNode } from '../../render/tree/nodes';
import { PreviewRenderTreeSync } from './PreviewRenderTreeSync';
import { warmUpcomingFilms } from './prefetch';

const DECODE_MAX_WIDTH: Record<PreviewQuality, number | null> = { original: null, smooth: 960 };

/** Decoding takes many turns of the page's thread, and gets too few of them between frames that are slow to draw. */
const MAX_WAIT_FOR_SOUND_MS = 250;

type FrameRenderer = Pick<CanvasRenderer, 'render'>;

/**
 * Answers what to do on each display frame: draw the frame under the playhead, unless it is on screen or another one is
 * on its way. It outlives a renderer, since all of them draw into one canvas and a late frame would cover a newer one.
 */
export function createRenderStep(editor: EditorCore): (renderer: FrameRenderer) => Promise<void> {
  const treeSync = new PreviewRenderTreeSync(editor);
  let shown:
    | { renderer: FrameRenderer; node: RootNode; time: MediaTime; quality: PreviewQuality }
    | undefined;
  let failedTree: RootNode | undefined;
  let isRendering = false;
  let drawnAt = Number.NEGATIVE_INFINITY;

  return async renderer => {
    if (isRendering) return;
    // A dropped frame is less bad than a gap in the sound.
    if (editor.audio.isRunningLow() && performance.now() - drawnAt < MAX_WAIT_FOR_SOUND_MS) return;
    treeSync.update();
    const node = editor.renderer.getRenderTree();
    if (!node) return;

    // An export draws each frame at its start.
    const time = editor.timeline.getShownFrameTime();
    const { quality } = usePreviewQualityStore.getState();
    if (
      shown?.time === time &&
      shown.node === node &&
      shown.renderer === renderer &&
      shown.quality === quality
    )
      return;

    videoFrameCache.setDecodeMaxWidth({ maxWidth: DECODE_MAX_WIDTH[quality] });
    shown = { renderer, node, time, quality };
    isRendering = true;
    const since = performance.now();
    try {
      await renderer.render({ node, time });
      // Films are warmed up after the frame: a clip that begins with it takes the decoder that waited for it.
      if (editor.playback.getIsPlaying()) warmUpcomingFilms(node, time);
      videoFrameCache.releaseIdleSoon({ since });
    } catch (error) {
      // The next frame tries again, but a tree is reported only once.
      shown = undefined;
      if (failedTree === node) return;
      failedTree = node;
      editorLog.error('Preview render failed at', time, error);
      throw error;
    } finally {
      isRendering = false;
      drawnAt = performance.now();
    }
  };
}
