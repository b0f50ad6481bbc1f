import type { Context2D } from '../../model/canvas2d';
import type { CanvasSize } from '../../model/project';
import { fullOutputTransform } from '../compositor/placement';
import type { CompositorItem, CompositorLayer, CompositorTexture } from '../compositor/records';

/** A texture of the output's size: what it shows, and how that is drawn. */
export interface Painting {
  id: string;
  contentHash: string;
  draw(ctx: Context2D): void;
}

/** The items and the textures of a frame while it is put together. */
export class FrameParts {
  readonly items: CompositorItem[] = [];
  readonly textures: CompositorTexture[] = [];

  constructor(readonly size: CanvasSize) {}

  /** Answers the texture's id. */
  addPainting({ id, contentHash, draw }: Painting): string {
    this.textures.push({ id, kind: 'rendered', contentHash, draw, ...this.size });
    return id;
  }

  /** Fields that aren't given are those of a plain layer over the whole output. */
  addLayer(layer: Pick<CompositorLayer, 'textureId'> & Partial<CompositorLayer>): void {
    const transform = fullOutputTransform(this.size);
    this.items.push({
      type: 'layer',
      transform,
      opacity: 1,
      blendMode: 'normal',
      effectPassGroups: [],
      mask: null,
      ...layer,
    });
  }
}
