import type { FabricImage, FabricObject } from 'fabric';
import type { BaseSource } from '../records';
import { type Fabric, isAuxiliary, isPicture, newPicture, type SceneCanvas } from './sceneCanvas';

/**
 * One state of the scene. Its pictures are kept decoded, so that showing them again takes no time and doesn't flicker.
 */
export interface EditorSnapshot {
  /** The objects as JSON. */
  text: string;
  /** The pixels of each object that is a picture, in the order of the objects. */
  pictures: (HTMLCanvasElement | undefined)[];
  base: BaseSource;
}

export const isSameState = (a: EditorSnapshot | undefined, b: EditorSnapshot) => a?.text === b.text;

export function serializeState(canvas: SceneCanvas, base: BaseSource): EditorSnapshot {
  const objects = canvas.getObjects().filter(object => !isAuxiliary(object));
  return {
    text: JSON.stringify(objects.map(object => canvas.describe(object))),
    pictures: objects.map(object =>
      isPicture(object) ? ((object as FabricImage).getElement() as HTMLCanvasElement) : undefined,
    ),
    base,
  };
}

export async function reviveObject(
  fabric: Fabric,
  record: Record<string, unknown>,
): Promise<FabricObject | undefined> {
  const [object] = await fabric.util.enlivenObjects<FabricObject>([record]);
  return object;
}

export async function reviveObjects(fabric: Fabric, { text, pictures }: EditorSnapshot) {
  const records: Record<string, unknown>[] = JSON.parse(text);
  const objects = await Promise.all(
    records.map(async ({ type, src, filters, ...record }, at) => {
      const picture = pictures[at];
      return picture ? newPicture(fabric, picture, record) : reviveObject(fabric, { type, ...record });
    }),
  );
  return objects.filter(object => object !== undefined);
}
