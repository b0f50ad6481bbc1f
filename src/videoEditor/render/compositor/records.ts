import type { EffectPass } from '../../effects/records';
import type { Context2D } from '../../model/canvas2d';
import type { BlendMode } from '../../model/params';
import type { CanvasSize } from '../../model/project';
import type { StageTiming } from '../renderPerf';

/** In output pixels from the top left. The size is never negative; the rotation is clockwise. */
export interface LayerTransform extends CanvasSize {
  centerX: number;
  centerY: number;
  rotationDegrees: number;
  flipX: boolean;
  flipY: boolean;
}

export interface LayerMask {
  /** A texture of the output's size, whose opaque parts keep the layer. */
  textureId: string;
  /** The width in pixels of the ramp across the edge. */
  feather: number;
  inverted: boolean;
  /** All that the mask keeps, where that is one rectangle. Clipping to it costs a fraction of masking. */
  keptRect?: CanvasSize & { x: number; y: number };
}

export interface CompositorLayer {
  type: 'layer';
  textureId: string;
  transform: LayerTransform;
  opacity: number;
  blendMode: BlendMode;
  /** Effects on the picture before it is placed. Their lengths are output pixels. */
  effectPassGroups: EffectPass[][];
  mask: LayerMask | null;
  /** The texture has no transparent pixel, so what it covers needn't be drawn. */
  isOpaque?: boolean;
}

/** Acts on all that was composed before it. */
export interface CompositorSceneEffect {
  type: 'sceneEffect';
  effect_pass_groups: EffectPass[][];
}

export type CompositorItem = CompositorLayer | CompositorSceneEffect;

export interface CompositorFrame extends CanvasSize {
  /** From 0 to 1. The output is always opaque. */
  clear: { color: [red: number, green: number, blue: number, alpha: number] };
  /** The bottom one first. */
  items: CompositorItem[];
}

export interface ExternalTexture extends CanvasSize {
  id: string;
  kind: 'external';
  source: CanvasImageSource;
  /** Given for video frames: decoders reuse their canvases, so `source` alone doesn't tell the picture. */
  timestamp?: number;
}

export interface RenderedTexture extends CanvasSize {
  id: string;
  kind: 'rendered';
  /** Equal hashes mean equal pixels. */
  contentHash: string;
  draw(ctx: Context2D): void;
}

export type CompositorTexture = ExternalTexture | RenderedTexture;

export type TextureSource = OffscreenCanvas | HTMLCanvasElement;

export type BackendKind = 'webgl2' | '2d';

export interface BackendOptions extends CanvasSize {
  /** The browser took the drawing context and gave a new one: every texture is gone. */
  onRestored(): void;
  /** In 2D only: frames get no background, so that they can be laid over something else. */
  isTransparent?: boolean;
}

/** A back end that composes frames. Both kinds draw the same picture. */
export interface CompositorBackend {
  getCompositorCanvas(): HTMLCanvasElement;
  resizeCompositor(size: CanvasSize): void;
  /** A back end may keep the source itself. One whose pixels have changed is uploaded again before it is drawn. */
  uploadCompositorTexture(texture: { id: string; source: TextureSource }): void;
  releaseCompositorTexture(id: string): void;
  renderCompositorFrame(frame: CompositorFrame): void;
  takeCompositorStageTimings(): StageTiming[];
  dispose(): void;
}
