import type { FabricObject, Group } from 'fabric';
import { resizeArrowHead } from '../../fabric/arrow';
import type { EditorStyle, ObjectKind } from '../records';
import { marksOf } from './sceneCanvas';
import { arrowParts, headSide } from './shapes';

export const isText = (object: FabricObject) => object.type.toLowerCase().includes('text');

export function kindOf(object: FabricObject): ObjectKind {
  if (marksOf(object).isImageEditorMannequin) return 'mannequin';
  if (isText(object)) return 'text';
  return arrowParts(object) || object.isType('Path') ? 'line' : 'shape';
}

/** The colours and line width of an object, for the panels. */
export function styleOf(object: FabricObject): Partial<EditorStyle> {
  if (marksOf(object).isImageEditorMannequin) return {};
  const { stroke, strokeWidth } = arrowParts(object)?.line ?? object;
  const fill = arrowParts(object) || typeof object.fill !== 'string' ? undefined : object.fill;
  if (isText(object)) return fill ? { strokeColor: fill } : {};
  return {
    ...(typeof stroke === 'string' && stroke && { strokeColor: stroke }),
    ...(fill && { fillColor: fill }),
    ...(strokeWidth && { strokeWidth }),
  };
}

/** Applies the style that the user has just changed to an object. The rest of its look stays. */
export function paint(object: FabricObject, { strokeColor, fillColor, strokeWidth }: Partial<EditorStyle>) {
  const kind = kindOf(object);
  if (kind === 'mannequin') return;
  if (kind === 'text') {
    if (strokeColor) object.set({ fill: strokeColor });
    return;
  }
  const { line, head } = arrowParts(object) ?? { line: object };
  if (strokeColor && strokeColor !== 'transparent') {
    line.set({ stroke: strokeColor });
    head?.set({ fill: strokeColor });
  }
  if (strokeWidth) {
    line.set({ strokeWidth });
    if (head) resizeArrowHead(object as Group, headSide(strokeWidth));
  }
  if (fillColor && kind === 'shape') object.set({ fill: fillColor });
  object.set({ dirty: true });
  object.setCoords();
}
