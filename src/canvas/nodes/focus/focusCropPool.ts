import { create } from 'zustand';
import { registerNodeCache } from '@/canvas/model/nodeCaches';

/** A region of a picture on the canvas that the user framed as a reference. */
export interface FocusCrop {
  id: string;
  /** The cropped pixels, as a data URL. */
  imageUrl: string;
  displayName: string;
  sourceNodeId?: string;
  sourceImageUrl?: string;
}

/** The console's key in the pool. A node's card uses the node's id. */
export const consoleCropTarget = 'control';

const noCrops: FocusCrop[] = [];

/** The crops of each target. */
export const focusCropPool = create<Record<string, FocusCrop[]>>(() => ({}));

export const getFocusCrops = (target: string): FocusCrop[] => focusCropPool.getState()[target] ?? noCrops;

export function setFocusCrops(target: string, crops: FocusCrop[]): void {
  if (crops !== getFocusCrops(target)) focusCropPool.setState({ [target]: crops });
}

registerNodeCache({
  clear(nodeIds) {
    for (const id of nodeIds) setFocusCrops(id, noCrops);
  },
  clearAll() {
    for (const target of Object.keys(focusCropPool.getState()))
      if (target !== consoleCropTarget) setFocusCrops(target, noCrops);
  },
});
