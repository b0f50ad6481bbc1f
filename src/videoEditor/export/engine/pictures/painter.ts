import type { MediaAsset } from '../../../model/media';
import type { ProjectSettings } from '../../../model/project';
import type { MediaTime } from '../../../model/time';
import type { SceneTracks } from '../../../model/tracks';
import { Compositor } from '../../../render/compositor/Compositor';
import { buildCompositorFrame } from '../../../render/frame/buildCompositorFrame';
import { buildRenderTree } from '../../../render/tree/buildRenderTree';
import { resolveRenderTree } from '../../../render/tree/resolveRenderTree';
import { createFilmPainter } from './filmPainter';
import { openFilms } from './films';
import type { Scene } from './layers';

/** A cut as it stood at one moment. Later edits don't reach it. */
export interface Cut {
  settings: ProjectSettings;
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  duration: MediaTime;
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
    /** Paints on a 2D canvas without a background. */
    paintSheet: (scene: Scene) => compose(transparent, scene),
    close() {
      films.close();
      opaque.dispose();
      transparent.dispose();
    },
  };
}
