import { findVisibleItems } from '../placement';
import type { BackendOptions, CompositorBackend } from '../records';
import { createStageClock } from '../stageClock';
import { createGlPainter } from './painter';

export function createGlBackend({ width, height, onRestored }: BackendOptions): CompositorBackend {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  // The picture is read after the task that drew it, by the encoder and by snapshots.
  const gl = canvas.getContext('webgl2', { antialias: false, depth: false, preserveDrawingBuffer: true });
  if (!gl) throw new Error('WebGL2 is not available');
  let painter = createGlPainter(gl);
  const clock = createStageClock();
  const listening = new AbortController();

  // The browser gives a context back only to a page that asks for it.
  canvas.addEventListener('webglcontextlost', event => event.preventDefault(), { signal: listening.signal });
  canvas.addEventListener(
    'webglcontextrestored',
    () => {
      try {
        painter = createGlPainter(gl);
      } catch (error) {
        // Nothing can be drawn any more. The page's error screen shows this message.
        Object.assign(globalThis, { __wasmPanic: (error as Error).message });
        throw error;
      }
      onRestored();
    },
    { signal: listening.signal },
  );

  return {
    getCompositorCanvas: () => canvas,
    resizeCompositor: size => void Object.assign(canvas, { width: size.width, height: size.height }),
    uploadCompositorTexture: ({ id, source }) => painter.upload(id, source),
    releaseCompositorTexture: id => painter.release(id),
    takeCompositorStageTimings: clock.take,

    renderCompositorFrame(frame) {
      painter.begin(frame);
      for (const item of findVisibleItems(frame).items) {
        clock.measure(item.type, () =>
          item.type === 'layer' ? painter.drawLayer(item) : painter.applySceneEffect(item),
        );
      }
      painter.show();
      // A lost context ignores every call, and an export would go on with empty frames.
      if (gl.isContextLost()) throw new Error('显卡的绘图上下文已丢失，请稍后重试');
    },

    dispose() {
      listening.abort();
      gl.getExtension('WEBGL_lose_context')?.loseContext();
    },
  };
}
