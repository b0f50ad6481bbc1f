import { imageKeyPattern, nodeImageKey } from './mentions/canvasItems';
import type { CanvasNodeData } from './records';
import { mapTexts } from './workbenchFields';

/**
 * The data with other nodes in place of some, wherever their ids stand: alone in a text, or in a mention. Seconds may be a
 * text too, and look like the id of somebody else's node.
 */
export const withNodeIds = (data: CanvasNodeData, idMap: ReadonlyMap<string, string>): CanvasNodeData =>
  mapTexts(data, (text, field) =>
    field === 'duration'
      ? text
      : (idMap.get(text) ??
        text.replace(imageKeyPattern, (key, id: string, index: string) => {
          const other = idMap.get(id);
          return other ? nodeImageKey(other, Number(index)) : key;
        })),
  );
