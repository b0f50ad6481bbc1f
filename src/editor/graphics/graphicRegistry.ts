/*
 * Keeps a registry of the shapes that can be drawn, each with its parameter definitions and a
 * function that paints it on a 2D context at a given size.
 */
import type { Context2D } from '../model/canvas2d';
import { DefinitionRegistry } from '../model/definitionRegistry';
import type { ElementParams } from '../model/params';
import type { ParamDefinition } from '../params/definitions';

export interface GraphicDefinition {
  id: string;
  name: string;
  keywords: string[];
  params: ParamDefinition[];
  /** Clears the canvas, then draws the shape. */
  render(input: { ctx: Context2D; params: ElementParams; width: number; height: number }): void;
}

export const graphicRegistry = new DefinitionRegistry<GraphicDefinition>('graphic');
