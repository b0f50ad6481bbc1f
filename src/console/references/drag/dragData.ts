import { createContext, use } from 'react';
import type { ConsoleReferenceItem } from '../records';

/** Where a dragged thumbnail comes from: the references, the backup pool or the strip of the canvas's media. */
export type DragKind = 'active' | 'backup' | 'strip';

export interface DragData {
  dragKind: DragKind;
  item: ConsoleReferenceItem;
}

export const referenceDropZone = 'ref-active-dropzone';

export const DragKindContext = createContext<DragKind | undefined>(undefined);

/** The kind of drag that is in flight. */
export const useDragKind = (): DragKind | undefined => use(DragKindContext);
