import type { CanvasSize } from '../../model/project';
import { countRenderEvent, isRenderPerfEnabled, recordRenderStageTimings } from '../renderPerf';
import { createCompositor } from './compositorModule';
import type {
  BackendKind,
  CompositorBackend,
  CompositorFrame,
  CompositorTexture,
  TextureSource,
} from './records';
import { hasSameSize, prepareSurface, stageTextureSource } from './surfaces';

interface CacheEntry {
  texture: CompositorTexture;
  /** The canvas that the texture was drawn or copied into; null where the source itself was uploaded. */
  staging: OffscreenCanvas | null;
}

function showsSame(a: CompositorTexture, b: CompositorTexture): boolean {
  if (!hasSameSize(a, b)) return false;
  if (a.kind === 'rendered') return b.kind === 'rendered' && a.contentHash === b.contentHash;
  return b.kind === 'external' && a.source === b.source && a.timestamp === b.timestamp;
}

function paint(texture: CompositorTexture, reuse: OffscreenCanvas | null | undefined): TextureSource {
  const { id, width, height } = texture;
  if (texture.kind === 'external')
    return stageTextureSource({ ...texture, label: `texture upload ${id}`, reuse });
  const ctx = prepareSurface({ width, height, reuse, noContext: `无法获取纹理 ${id} 的 2D 上下文` });
  texture.draw(ctx);
  return ctx.canvas;
}

/** An output canvas, and the cache that keeps unchanged textures from being drawn and uploaded again. */
export class Compositor {
  private backend: CompositorBackend | null = null;
  private lastFrame: CompositorFrame | null = null;
  private readonly cache = new Map<string, CacheEntry>();

  /** Without a kind, the one that suits the machine. */
  constructor(private readonly options: { kind?: BackendKind; isTransparent?: boolean } = {}) {}

  ensureInitialized({ width, height }: CanvasSize): void {
    this.backend ??= createCompositor({ ...this.options, width, height, onRestored: () => this.restore() });
    if (!hasSameSize(this.getCanvas(), { width, height })) this.backend.resizeCompositor({ width, height });
  }

  getCanvas(): HTMLCanvasElement {
    return this.started().getCompositorCanvas();
  }

  /** Afterwards the back end holds exactly these textures. */
  syncTextures(textures: readonly CompositorTexture[]): void {
    const backend = this.started();
    const wanted = new Set(textures.map(({ id }) => id));
    for (const id of this.cache.keys()) if (!wanted.has(id)) this.release(id);

    for (const texture of textures) {
      const { id, width, height } = texture;
      const entry = this.cache.get(id);
      if (entry && showsSame(entry.texture, texture)) {
        countRenderEvent({ name: 'textureCacheHit' });
        continue;
      }
      try {
        const source = paint(texture, entry?.staging);
        backend.uploadCompositorTexture({ id, source });
        const isBorrowed = texture.kind === 'external' && source === texture.source;
        this.cache.set(id, { texture, staging: isBorrowed ? null : (source as OffscreenCanvas) });
      } catch (error) {
        // The staging canvas is half painted, and must not pass for the texture that it held before.
        this.release(id);
        throw error;
      }
      countRenderEvent({ name: 'textureUpload' });
      countRenderEvent({ name: 'textureUploadPixels', by: width * height });
    }
  }

  render(frame: CompositorFrame): void {
    const backend = this.started();
    this.lastFrame = frame;
    backend.renderCompositorFrame(frame);
    if (isRenderPerfEnabled()) recordRenderStageTimings(backend.takeCompositorStageTimings());
  }

  dispose(): void {
    this.backend?.dispose();
    this.backend = null;
    this.lastFrame = null;
    this.cache.clear();
  }

  private release(id: string): void {
    this.started().releaseCompositorTexture(id);
    this.cache.delete(id);
  }

  /** Draws the last frame again, since a paused preview doesn't ask for it. */
  private restore(): void {
    const textures = [...this.cache.values()].map(({ texture }) => texture);
    this.cache.clear();
    this.syncTextures(textures);
    if (this.lastFrame) this.render(this.lastFrame);
  }

  private started(): CompositorBackend {
    if (!this.backend) throw new Error('合成器尚未初始化');
    return this.backend;
  }
}

/** The preview's compositor: its canvas is the one that the user sees. */
export const compositor = new Compositor();
