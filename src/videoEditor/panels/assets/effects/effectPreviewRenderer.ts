/*
 * Draws the square picture on an effect's card: a test photo with the effect applied to it. The
 * photo is loaded when the renderer is constructed and kept at preview size in an offscreen
 * canvas. A render then looks up the effect, fills in its context and draws by one of three
 * routes: a canvas filter, an overlay on top, or shader passes. Until the photo has loaded, a
 * render only clears its target, so a caller has to listen for the photo and render again.
 */
import { createListeners } from '@/common/listeners';
import { getEffectDefaults, getEffectDefinition } from '../../../effects/effectRegistry';
import type { EffectContext, EffectOverlay } from '../../../effects/records';
import { type Context2D, compositeOperationOf } from '../../../model/canvas2d';
import type { ElementParams } from '../../../model/params';
import type { CanvasSize } from '../../../model/project';
import { ZERO_TIME } from '../../../model/time';
import { applyEffectPasses } from '../../../render/compositor/compositorModule';
import { toShaderPasses } from '../../../render/compositor/passes';
import { prepareSurface } from '../../../render/compositor/surfaces';
import { assetsLog } from '../log';

export const EFFECT_PREVIEW_SIZE = 160;
export const EFFECT_PREVIEW_OVERLAY_MAX_OPACITY = 0.75;

const size = { width: EFFECT_PREVIEW_SIZE, height: EFFECT_PREVIEW_SIZE };

function drawOverlay(ctx: Context2D, overlay: EffectOverlay, frame: CanvasSize): void {
  const layer = prepareSurface(size);
  // The overlay draws in the coordinates of the frame it was told about, and this scale shrinks
  // them to the preview. A frame 1920 wide gives 160 / 1920, so x = 960 lands at 80.
  layer.scale(size.width / frame.width, size.height / frame.height);
  overlay.draw(layer);
  ctx.globalCompositeOperation = compositeOperationOf(overlay.blendMode);
  // The cap keeps the photo visible beneath a dense overlay: opacity 1 is drawn at 0.75, while 0.4
  // stays as it is.
  ctx.globalAlpha = Math.min(overlay.opacity, EFFECT_PREVIEW_OVERLAY_MAX_OPACITY);
  ctx.drawImage(layer.canvas, 0, 0);
}

function drawWithEffect(ctx: Context2D, source: CanvasImageSource, context: EffectContext): void {
  const { renderer } = context.definition;
  // The filter has to be set before the photo is drawn, since it works only on later drawing. It
  // needn't be undone: the next render sets the canvas size, which also resets the context.
  if (renderer.kind === 'filter') ctx.filter = renderer.buildFilter(context) ?? 'none';
  ctx.drawImage(source, 0, 0);
  if (renderer.kind === 'overlay') {
    const overlay = renderer.buildOverlay(context);
    if (overlay) drawOverlay(ctx, overlay, context);
  } else if (renderer.kind === 'passes') {
    // Not through `gpuEffects`: the cut shows these effects without a GPU too, and so must their cards.
    const passes = toShaderPasses(renderer.buildPasses(context));
    // The passes work on the untouched photo and their result is laid over the one already drawn.
    // With no passes, that plain photo remains.
    if (passes.length > 0) ctx.drawImage(applyEffectPasses({ ...size, source, passes }), 0, 0);
  }
}

/** Shows what an effect does to one test photo. */
export class EffectPreviewRenderer {
  /**
   * Stays undefined until the photo has loaded, and for good where there is no window.
   */
  private source: OffscreenCanvas | undefined;
  private readonly ready = createListeners();

  constructor(photoUrl = './effects/preview.jpg') {
    // The shared instance is built on import, so the constructor must also get through where
    // `Image` doesn't exist.
    if (typeof window === 'undefined') return;
    const photo = new Image();
    photo.onload = () => {
      const ctx = prepareSurface(size);
      ctx.drawImage(photo, 0, 0, size.width, size.height);
      // Set before the listeners are called, so that one that renders at once finds the photo.
      this.source = ctx.canvas;
      this.ready.call();
    };
    photo.src = photoUrl;
  }

  /** Previews that were rendered before the photo came are blank. Answers how to stop listening. */
  onPreviewImageReady({ callback }: { callback: () => void }): () => void {
    return this.ready.add(callback);
  }

  renderPreview({
    effectType,
    params,
    targetCanvas,
    uniformDimensions,
  }: {
    effectType: string;
    /** Empty for the effect's defaults. */
    params: ElementParams;
    targetCanvas: HTMLCanvasElement;
    /** The size of the frame that the effect believes it works on. */
    uniformDimensions?: Partial<CanvasSize>;
  }): void {
    const ctx = targetCanvas.getContext('2d');
    if (!ctx) return;
    // Setting the size clears the canvas.
    Object.assign(targetCanvas, size);
    const { source } = this;
    if (!source) return;
    const definition = getEffectDefinition({ effectType });
    try {
      if (!definition) ctx.drawImage(source, 0, 0);
      else {
        // The defaults replace an empty object as a whole. They aren't merged into one that holds
        // only some of the parameters.
        const effectParams = Object.keys(params).length > 0 ? params : getEffectDefaults(definition);
        // Later spreads win, so a given side replaces the preview's own: a width of 1920 alone
        // makes the frame 1920 × 160.
        drawWithEffect(ctx, source, {
          definition,
          effectParams,
          ...size,
          ...uniformDimensions,
          localTime: ZERO_TIME,
        });
      }
    } catch (error) {
      assetsLog.warn('Failed to render effect preview', effectType, error);
      // Drops whatever the failed effect drew, along with its filter, blend mode and opacity, so
      // that the card falls back to the plain photo.
      ctx.reset();
      ctx.drawImage(source, 0, 0);
    }
  }
}

export const effectPreviewRenderer = new EffectPreviewRenderer();
