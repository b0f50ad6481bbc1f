import { onTestFinished } from 'vitest';
import { registerMasks } from '@/videoEditor/masks/maskRegistry';
import { VideoFrameCache } from '@/videoEditor/media/video/videoFrameCache';
import { DEFAULT_FPS } from '@/videoEditor/model/defaults';
import type { MediaAsset } from '@/videoEditor/model/media';
import type { ProjectBackground } from '@/videoEditor/model/project';
import { CanvasRenderer } from '@/videoEditor/render/CanvasRenderer';
import { Compositor } from '@/videoEditor/render/compositor/Compositor';
import type { BackendKind } from '@/videoEditor/render/compositor/records';
import { buildRenderTree } from '@/videoEditor/render/tree/buildRenderTree';
import { type GivenTracks, mediaAsset, sceneTracks, seconds } from './cut';

// For tests in the browser: small frames from the renderer, and drawings to hold against them.

export const FRAME = { width: 128, height: 72 };

export type Paint = (ctx: OffscreenCanvasRenderingContext2D) => void;

export function drawing(paint: Paint, { width, height } = FRAME): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height);
  paint(canvas.getContext('2d') as OffscreenCanvasRenderingContext2D);
  return canvas;
}

export async function imageAsset(id: string, canvas: OffscreenCanvas): Promise<MediaAsset> {
  return mediaAsset(id, { type: 'image', file: new File([await canvas.convertToBlob()], id) });
}

/** Over black, as a frame is. */
export function pixelsOf(picture: CanvasImageSource): Uint8ClampedArray {
  const ctx = drawing(black => black.fillRect(0, 0, FRAME.width, FRAME.height)).getContext(
    '2d',
  ) as OffscreenCanvasRenderingContext2D;
  ctx.drawImage(picture, 0, 0);
  return ctx.getImageData(0, 0, FRAME.width, FRAME.height).data;
}

export interface GivenPicture extends GivenTracks {
  background?: ProjectBackground;
  isPreview?: boolean;
}

/** A renderer of its own for one cut, closed with the test. */
export function openRenderer({
  kind,
  mediaAssets,
  background = { type: 'color', color: 'transparent' },
  isPreview,
  ...tracks
}: GivenPicture & { kind: BackendKind; mediaAssets: MediaAsset[] }) {
  registerMasks();
  const frames = new VideoFrameCache();
  const compositor = new Compositor({ kind });
  onTestFinished(() => {
    compositor.dispose();
    frames.clearAll();
  });
  const renderer = new CanvasRenderer({ ...FRAME, fps: DEFAULT_FPS, frames, compositor });
  const node = buildRenderTree({
    canvasSize: FRAME,
    tracks: sceneTracks(tracks),
    mediaAssets,
    duration: seconds(10),
    background,
    isPreview,
  });
  return {
    node,
    renderer,
    frames,
    async pixelsAt(at: number) {
      await renderer.render({ node, time: seconds(at) });
      return pixelsOf(renderer.getOutputCanvas());
    },
  };
}
