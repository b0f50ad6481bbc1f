import type { MediaAsset } from '../../../model/media';
import type { CanvasSize, ProjectSettings } from '../../../model/project';
import type { MediaTime } from '../../../model/time';
import type { SceneTracks } from '../../../model/tracks';
import { Compositor } from '../../../render/compositor/Compositor';
import { buildCompositorFrame } from '../../../render/frame/buildCompositorFrame';
import { buildRenderTree } from '../../../render/tree/buildRenderTree';
import { resolveRenderTree } from '../../../render/tree/resolveRenderTree';
import { yuvToRgb } from './conversions';
import { type Film, openFilms } from './films';
import type { Scene } from './layers';
import { copySample, createYuvPicture, isYuvSample } from './yuv';

/** A cut as it stood at one moment. Later edits don't reach it. */
export interface Cut {
  settings: ProjectSettings;
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  duration: MediaTime;
}

/** Paints a decoded frame onto its canvas: in the very colours that it has unpainted, if it can ever go so. */
function createFilmPainter(size: CanvasSize) {
  let scratch: { yuv: ReturnType<typeof createYuvPicture>; image: ImageData } | undefined;
  const shownOn = new WeakMap<OffscreenCanvas, Film['sample']>();
  return async ({ canvas, sample }: Film): Promise<void> => {
    if (shownOn.get(canvas) === sample) return;
    shownOn.set(canvas, sample);
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) throw new Error('无法获取视频画面的 2D 上下文');
    if (!isYuvSample(sample, size)) {
      // A film with transparency would let the canvas's last frame show through.
      if (sample.hasAlpha) context.clearRect(0, 0, canvas.width, canvas.height);
      return sample.drawWithFit(context, { fit: 'fill' });
    }
    scratch ??= { yuv: createYuvPicture(size), image: new ImageData(size.width, size.height) };
    await copySample(sample, scratch.yuv);
    yuvToRgb(scratch.yuv, new Int32Array(scratch.image.data.buffer));
    context.putImageData(scratch.image, 0, 0);
  };
}

/** Draws a cut at full size, with decoders and compositors of its own: the preview goes on beside it. */
export function openPainter({ settings: { canvasSize, background }, ...timeline }: Cut) {
  const node = buildRenderTree({ ...timeline, canvasSize, background });
  const films = openFilms(node);
  const paintFilm = createFilmPainter(canvasSize);
  const opaque = new Compositor();
  const transparent = new Compositor({ kind: '2d', isTransparent: true });

  async function compose(compositor: Compositor, scene: Scene): Promise<HTMLCanvasElement> {
    for (const film of scene.films) await paintFilm(film);
    compositor.ensureInitialized(canvasSize);
    compositor.syncTextures(scene.textures);
    compositor.render(scene.frame);
    return compositor.getCanvas();
  }

  return {
    /** Good until the next is asked for. */
    async sceneAt(time: MediaTime): Promise<Scene> {
      await resolveRenderTree({ node, renderer: canvasSize, time, frames: films.source });
      return { ...buildCompositorFrame({ node, renderer: canvasSize }), films: await films.read(time) };
    },
    paint: (scene: Scene) => compose(opaque, scene),
    /** On a 2D canvas without a background. */
    paintSheet: (scene: Scene) => compose(transparent, scene),
    close() {
      films.close();
      opaque.dispose();
      transparent.dispose();
    },
  };
}
