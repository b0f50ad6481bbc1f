import type { Context2D } from '../model/canvas2d';
import type { BlendMode, ElementParams } from '../model/params';
import type { MediaTime } from '../model/time';
import type { ParamDefinition } from '../params/definitions';

/** "element": attached to one visual element. "track": an effect element, which acts on all that lies below it. */
export type EffectScope = 'element' | 'track';

export interface EffectContext {
  definition: EffectDefinition;
  /** The params as they are at `localTime`. A missing one reads as its default. */
  effectParams: ElementParams;
  /** In pixels, of the layer that the effect acts on. */
  width: number;
  height: number;
  localTime: MediaTime;
}

export interface EffectPass {
  shader: string;
  uniforms: Record<string, number | number[]>;
}

export interface EffectOverlay {
  draw(ctx: Context2D): void;
  opacity: number;
  blendMode: BlendMode;
  /** Equal hashes mean that `draw` draws the same. */
  contentHash: string;
}

export type EffectRenderer =
  | { kind: 'filter'; buildFilter(context: EffectContext): string | null }
  | { kind: 'passes'; buildPasses(context: EffectContext): EffectPass[] }
  /** Draws only as an effect element. */
  | { kind: 'overlay'; buildOverlay(context: EffectContext): EffectOverlay | null };

export interface EffectDefinition {
  type: string;
  name: string;
  keywords: string[];
  scope: EffectScope[];
  params: ParamDefinition[];
  renderer: EffectRenderer;
}
