import type { EffectOverlay, EffectPass } from '../../effects/records';
import { GRAPHIC_SOURCE_SIZE, getGraphicDefinition, registerGraphics } from '../../graphics/graphicRegistry';
import type { CropRect, ElementEffect, TextElement } from '../../model/elements';
import type { ElementAnimations } from '../../model/keyframes';
import type { ElementMask } from '../../model/masks';
import type { BlendMode, ElementParams } from '../../model/params';
import type { Retime } from '../../model/retime';
import type { MediaTime } from '../../model/time';
import type { ElementTextLayout } from '../../text/measureText';
import { prepareSurface } from '../compositor/surfaces';
import type { ElementTransform } from '../elementLook';
import type { LoadedPicture } from '../imageSource';

/** A tree doesn't change once it is built; only `resolved` does, with every frame. */
export class RenderNode<Params = unknown, Resolved = unknown> {
  /** The bottom one first. */
  children: RenderNode[] = [];
  /** The node's state at the time that was resolved last; null when it shows nothing then. */
  resolved: Resolved | null = null;

  constructor(readonly params = {} as Params) {}

  add(child: RenderNode): this {
    this.children.push(child);
    return this;
  }

  remove(child: RenderNode): this {
    this.children = this.children.filter(other => other !== child);
    return this;
  }
}

export interface TimeSpan {
  timeOffset: MediaTime;
  duration: MediaTime;
}

/** The look of a drawn element, before its keyframes are applied. */
export interface LookParams {
  params: ElementParams;
  animations?: ElementAnimations;
  transform: ElementTransform;
  opacity: number;
  blendMode: BlendMode;
  effects: ElementEffect[];
}

export interface VisualParams extends TimeSpan, LookParams {
  masks?: ElementMask[];
  crop?: CropRect;
}

export interface ImageSourceParams {
  url: string;
  maxSourceSize?: number;
}

export interface VideoSourceParams {
  mediaId: string;
  /** The key of its decoder: the media id, unless the same film is shown elsewhere at the same time. */
  decoderKey: string;
  file: Blob;
  trimStart: MediaTime;
  retime?: Retime;
}

export type ImageParams = VisualParams & ImageSourceParams;
export type VideoParams = VisualParams & VideoSourceParams;

/** A video or an image element whose media is at hand. */
export type TransitionSide =
  { kind: 'video'; params: VideoParams; sourceDuration?: MediaTime } | { kind: 'image'; params: ImageParams };

export interface ResolvedEffects {
  effectPasses: EffectPass[][];
  effectFilter: string | null;
}

export interface ResolvedVisual extends ResolvedEffects {
  localTime: MediaTime;
  transform: ElementTransform;
  opacity: number;
  colorFilter: string | null;
}

export interface ResolvedPicture extends ResolvedVisual {
  picture: LoadedPicture;
}

export interface ResolvedText extends ResolvedEffects {
  transform: ElementTransform;
  opacity: number;
  textColor: string;
  backgroundColor: string;
  measuredText: ElementTextLayout;
}

export interface Wipe {
  /** In output pixels. */
  rect: { x: number; y: number; width: number; height: number };
  /** The overlay shows outside the rectangle instead of inside. */
  inverted: boolean;
}

export interface ResolvedTransition {
  phase: 'outgoing' | 'incoming';
  progress: number;
  /** The clip that the track doesn't show at this time. */
  overlay: { params: VisualParams; visual: ResolvedPicture; opacityMultiplier: number } | null;
  dip: { color: string; opacity: number } | null;
  wipe: Wipe | null;
}

export class RootNode extends RenderNode<{ duration?: MediaTime; isPreview?: boolean }, never> {
  get duration(): MediaTime {
    return this.params.duration ?? 0;
  }
}

/** A CSS colour or gradient. */
export class ColorBackgroundNode extends RenderNode<{ color: string }, never> {}

/** Takes its picture with the very request of its clip, so the two never show different frames. */
export class BlurBackgroundNode extends RenderNode<
  { clip: TransitionSide; blurIntensity: number },
  { visual: ResolvedPicture; passes: EffectPass[] }
> {}

export class EffectLayerNode extends RenderNode<
  TimeSpan & { effectType: string; effectParams: ElementParams },
  ({ kind: 'overlay' } & EffectOverlay) | { kind: 'passes'; passes: EffectPass[] }
> {}

export class VisualMediaNode<Params = unknown, Resolved = ResolvedPicture> extends RenderNode<
  VisualParams & Params,
  Resolved
> {}

export class VideoNode extends VisualMediaNode<VideoSourceParams> {}

export class ImageNode extends VisualMediaNode<ImageSourceParams> {}

export class StickerNode extends VisualMediaNode<{
  stickerId: string;
  intrinsicWidth?: number;
  intrinsicHeight?: number;
}> {}

type ResolvedGraphic = ResolvedVisual & { resolvedParams: ElementParams };

export class GraphicNode extends VisualMediaNode<{ definitionId: string }, ResolvedGraphic> {
  private cachedKey: string | null = null;
  private cachedSource: OffscreenCanvas | null = null;

  constructor(params: VisualParams & { definitionId: string }) {
    super(params);
    registerGraphics();
  }

  /**
   * Draws a changed shape on a new canvas. The canvas is a square that the frame stretches: a
   * shape that fills its frame is drawn in the shown proportions, and pressed into the square.
   */
  getSource({ resolvedParams, transform: { scaleX, scaleY } }: ResolvedGraphic): OffscreenCanvas {
    const { definitionId } = this.params;
    const definition = getGraphicDefinition({ definitionId });
    const longer = Math.max(Math.abs(scaleX), Math.abs(scaleY)) || 1;
    const side = (scale: number) =>
      Math.max(1, Math.round((Math.abs(scale) / longer) * GRAPHIC_SOURCE_SIZE)) || GRAPHIC_SOURCE_SIZE;
    const [width, height] = definition.fillsFrame
      ? [side(scaleX), side(scaleY)]
      : [GRAPHIC_SOURCE_SIZE, GRAPHIC_SOURCE_SIZE];
    const key = JSON.stringify({ definitionId, params: resolvedParams, width, height });
    if (this.cachedSource && key === this.cachedKey) return this.cachedSource;
    const ctx = prepareSurface({ width: GRAPHIC_SOURCE_SIZE, height: GRAPHIC_SOURCE_SIZE });
    ctx.setTransform(GRAPHIC_SOURCE_SIZE / width, 0, 0, GRAPHIC_SOURCE_SIZE / height, 0, 0);
    definition.render({ ctx, params: resolvedParams, width, height });
    this.cachedKey = key;
    this.cachedSource = ctx.canvas;
    return ctx.canvas;
  }
}

export class TextNode extends RenderNode<
  TextElement &
    LookParams & {
      canvasCenter: { x: number; y: number };
      canvasHeight: number;
      textBaseline?: CanvasTextBaseline;
    },
  ResolvedText
> {}

export class TransitionNode extends RenderNode<
  {
    id: string;
    type: string;
    duration: MediaTime;
    seamTime: MediaTime;
    left: TransitionSide;
    right: TransitionSide;
  },
  ResolvedTransition
> {}
