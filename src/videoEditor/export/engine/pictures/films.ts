import type { VideoSample } from 'mediabunny';
import { blameMedium } from '../../../media/MediaError';
import { openVideo } from '../../../media/video/openVideo';
import type { CanvasSize } from '../../../model/project';
import { type MediaTime, mediaTimeToSeconds, TICKS_PER_SECOND } from '../../../model/time';
import { type RootNode, TransitionNode, VideoNode } from '../../../render/tree/nodes';
import { type FrameSource, sourceTimeAt } from '../../../render/tree/pictures';
import { transitionRegistry } from '../../../timeline/transitions/transitionRegistry';
import { createReels } from './reels';

/** A decoded frame, and the canvas that stands for it in the tree. Nothing has been painted on that. */
export interface Film {
  canvas: OffscreenCanvas;
  sample: VideoSample;
}

/** How long before its clip a decoder starts: it has to work its way there from a key frame. */
const DECODER_LEAD: MediaTime = TICKS_PER_SECOND;

async function readShape(file: Blob): Promise<CanvasSize & { hasAlpha: boolean }> {
  const { input, track } = await openVideo(file);
  try {
    return {
      width: await track.getDisplayWidth(),
      height: await track.getDisplayHeight(),
      hasAlpha: await track.canBeTransparent(),
    };
  } finally {
    input.dispose();
  }
}

/** When each film first shows, in their order, and where it stands then. A transition may bring that forward. */
function findEntries({ children }: RootNode) {
  const heads = new Map(
    children
      .filter(node => node instanceof TransitionNode)
      .filter(({ params }) => transitionRegistry.get(params.type).kind !== 'dip')
      .map(({ params }) => [params.right.params, params.duration / 2]),
  );
  return children
    .filter(node => node instanceof VideoNode)
    .map(({ params }) => {
      const at = params.timeOffset - (heads.get(params) ?? 0);
      const time = mediaTimeToSeconds({ time: Math.max(0, sourceTimeAt(params, at)) });
      return { at, file: params.file, time };
    })
    .sort((a, b) => a.at - b.at);
}

/** The films of a tree. It is resolved with blank canvases, since most frames never need their pixels in RGB. */
export function openFilms(tree: RootNode) {
  const entries = findEntries(tree);
  const reels = createReels();
  const shapes = new Map<Blob, ReturnType<typeof readShape>>();
  const canvases = new Map<string, OffscreenCanvas>();
  const files = new WeakMap<CanvasImageSource, Blob>();

  const source: FrameSource = {
    async getFrameAt({ mediaId: key, file, time }) {
      const shape = shapes.get(file) ?? readShape(file);
      shapes.set(file, shape);
      const { width, height, hasAlpha } = await shape.catch(blameMedium(file));
      const canvas = canvases.get(key) ?? new OffscreenCanvas(width, height);
      canvases.set(key, canvas);
      files.set(canvas, file);
      return { canvas, timestamp: time, duration: 0, hasAlpha };
    },
    releaseSink() {},
  };

  /** Decodes what the tree shows, once it is resolved for that time. */
  async function read(time: MediaTime): Promise<Film[]> {
    const shown = tree.children.flatMap(node => {
      const visual =
        node instanceof VideoNode
          ? node.resolved
          : node instanceof TransitionNode && node.resolved?.overlay?.visual;
      if (!visual) return [];
      const { source: canvas, timestamp = 0 } = visual.picture;
      const file = files.get(canvas);
      return file ? { canvas: canvas as OffscreenCanvas, file, time: timestamp } : [];
    });
    for (const [key, canvas] of canvases)
      if (!shown.some(film => film.canvas === canvas)) canvases.delete(key);
    const next = entries.find(({ at }) => at > time && at - time <= DECODER_LEAD);
    const samples = await reels.read(shown, next);
    return shown.map(({ canvas }, index) => ({ canvas, sample: samples[index] as VideoSample }));
  }

  return { source, read, close: reels.close };
}
