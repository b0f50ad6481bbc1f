import { compositeOperationOf } from '../../../model/canvas2d';
import { featherPasses, toShaderPasses } from '../passes';
import { findVisibleItems, fullOutputTransform, placeMaskCanvas } from '../placement';
import type {
  BackendOptions,
  CompositorBackend,
  CompositorLayer,
  CompositorSceneEffect,
  LayerMask,
  LayerTransform,
  TextureSource,
} from '../records';
import { createStageClock } from '../stageClock';
import { prepareSurface } from '../surfaces';
import { createBlur } from './blur';

/** Composes with 2D calls: for machines without WebGL2, and several times faster than one that is emulated. */
export function createCanvasBackend({
  width,
  height,
  onRestored,
  isTransparent = false,
}: BackendOptions): CompositorBackend {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { alpha: isTransparent });
  if (!context) throw new Error('无法获取合成器的 2D 上下文');
  const ctx = context;
  canvas.addEventListener('contextrestored', onRestored);

  const textures = new Map<string, TextureSource>();
  /** Masks by texture id. A mask mostly stands still while its film plays. */
  const featheredMasks = new Map<string, { feather: number; shape: TextureSource }>();
  const clock = createStageClock();
  const blurPicture = createBlur();
  const blurMask = createBlur();
  let masked: OffscreenCanvasRenderingContext2D | undefined;

  function texture(id: string): TextureSource {
    const source = textures.get(id);
    if (!source) throw new Error(`缺少纹理 ${id}`);
    return source;
  }

  function maskShape({ textureId, feather }: LayerMask): TextureSource {
    if (feather <= 0) return texture(textureId);
    const kept = featheredMasks.get(textureId);
    if (kept?.feather === feather) return kept.shape;
    const { width, height } = canvas;
    const soft = blurMask({ source: texture(textureId), size: canvas, passes: featherPasses({ feather }) });
    const shape = prepareSurface({ width, height });
    shape.drawImage(soft, 0, 0, width, height);
    featheredMasks.set(textureId, { feather, shape: shape.canvas });
    return shape.canvas;
  }

  function applyMask(picture: TextureSource, transform: LayerTransform, mask: LayerMask): TextureSource {
    masked = prepareSurface({ width: canvas.width, height: canvas.height, reuse: masked?.canvas });
    placeMaskCanvas(masked, picture, transform);
    masked.globalCompositeOperation = mask.inverted ? 'destination-out' : 'destination-in';
    masked.drawImage(maskShape(mask), 0, 0);
    return masked.canvas;
  }

  function drawLayer({
    textureId,
    transform,
    opacity,
    blendMode,
    effectPassGroups,
    mask,
  }: CompositorLayer): void {
    const picture = blurPicture({
      source: texture(textureId),
      size: transform,
      passes: toShaderPasses(effectPassGroups.flat()),
    });
    ctx.globalAlpha = Math.min(1, opacity);
    ctx.globalCompositeOperation = compositeOperationOf(blendMode);
    if (mask && !mask.keptRect) {
      ctx.drawImage(applyMask(picture, transform, mask), 0, 0);
      return;
    }
    ctx.save();
    if (mask?.keptRect) {
      const { x, y, width, height } = mask.keptRect;
      ctx.beginPath();
      ctx.rect(x, y, width, height);
      ctx.clip();
    }
    placeMaskCanvas(ctx, picture, transform);
    ctx.restore();
  }

  function drawPlainly(): void {
    ctx.globalAlpha = 1;
    ctx.globalCompositeOperation = 'source-over';
  }

  function applySceneEffect({ effect_pass_groups: groups }: CompositorSceneEffect): void {
    const picture = blurPicture({ source: canvas, size: canvas, passes: toShaderPasses(groups.flat()) });
    drawPlainly();
    placeMaskCanvas(ctx, picture, fullOutputTransform(canvas));
  }

  return {
    getCompositorCanvas: () => canvas,
    resizeCompositor: size => void Object.assign(canvas, { width: size.width, height: size.height }),
    takeCompositorStageTimings: clock.take,

    uploadCompositorTexture({ id, source }) {
      textures.set(id, source);
      featheredMasks.delete(id);
    },

    releaseCompositorTexture(id) {
      textures.delete(id);
      featheredMasks.delete(id);
    },

    renderCompositorFrame(frame) {
      const { items, isCovered } = findVisibleItems(frame);
      if (isTransparent) ctx.clearRect(0, 0, canvas.width, canvas.height);
      else if (!isCovered) {
        const [red, green, blue] = frame.clear.color;
        drawPlainly();
        ctx.fillStyle = `rgb(${red * 255} ${green * 255} ${blue * 255})`;
        ctx.fillRect(0, 0, canvas.width, canvas.height);
      }
      for (const item of items) {
        clock.measure(item.type, () => (item.type === 'layer' ? drawLayer(item) : applySceneEffect(item)));
      }
    },

    dispose() {
      canvas.removeEventListener('contextrestored', onRestored);
      textures.clear();
      canvas.width = 0;
    },
  };
}
