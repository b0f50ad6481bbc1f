import type { Context2D } from '../model/canvas2d';
import { DefinitionRegistry } from '../model/definitionRegistry';
import type { ElementParams } from '../model/params';
import type { ParamDefinition } from '../params/definitions';
import { shapeGraphics } from './shapes';

export interface GraphicDefinition {
  id: string;
  name: string;
  keywords: string[];
  params: ParamDefinition[];
  /** Drawn for the proportions in which it is shown. Any other shape is drawn in a square, and stretched. */
  fillsFrame?: boolean;
  /** Clears the canvas, then draws the shape. */
  render(input: { ctx: Context2D; params: ElementParams; width: number; height: number }): void;
}

/** The side of the square in which a graphic is drawn: unscaled, it is sharp in a 1080p picture. */
export const GRAPHIC_SOURCE_SIZE = 1080;

export const graphicRegistry = new DefinitionRegistry<GraphicDefinition>('graphic');

export function registerGraphics(): void {
  for (const definition of shapeGraphics) {
    if (!graphicRegistry.has(definition.id)) graphicRegistry.register({ key: definition.id, definition });
  }
}

/** Fails for an id that isn't registered. */
export function getGraphicDefinition({ definitionId }: { definitionId: string }): GraphicDefinition {
  registerGraphics();
  return graphicRegistry.get(definitionId);
}
