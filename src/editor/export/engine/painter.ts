import { VideoFrameCache } from '../../media/video/videoFrameCache';
import type { MediaAsset } from '../../model/media';
import type { ProjectSettings } from '../../model/project';
import type { MediaTime } from '../../model/time';
import type { SceneTracks } from '../../model/tracks';
import { CanvasRenderer } from '../../render/CanvasRenderer';
import { Compositor } from '../../render/compositor/Compositor';
import { buildRenderTree } from '../../render/tree/buildRenderTree';

/** A cut as it stood at one moment. Later edits don't reach it. */
export interface Cut {
  settings: ProjectSettings;
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  duration: MediaTime;
}

export interface Painter {
  /** Always the same canvas. */
  paint(time: MediaTime): Promise<HTMLCanvasElement>;
  close(): void;
}

/** Draws a cut at full size, with decoders and a compositor of its own: the preview goes on beside it. */
export function openPainter({ settings: { canvasSize, fps, background }, ...timeline }: Cut): Painter {
  const node = buildRenderTree({ ...timeline, canvasSize, background });
  const frames = new VideoFrameCache({ strict: true });
  const compositor = new Compositor();
  const renderer = new CanvasRenderer({ ...canvasSize, fps, frames, compositor });
  return {
    async paint(time) {
      const since = performance.now();
      await renderer.render({ node, time });
      frames.releaseIdle({ since });
      return renderer.getOutputCanvas();
    },
    close() {
      frames.clearAll();
      compositor.dispose();
    },
  };
}
