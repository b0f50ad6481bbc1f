import { create } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import { type FocusCrop, isContent } from '@/canvas/model/records';
import { patchNode } from '@/projects/nodePatches';

/** The target that stands for the console's crops. The target of a card's crops is its node's id. */
export const consoleCropTarget = 'control';

const noCrops: FocusCrop[] = [];

/** The console's crops. Those of a card stand in its node. */
export const focusCropPool = create<{ crops: FocusCrop[] }>(() => ({ crops: noCrops }));

export function getFocusCrops(target: string): FocusCrop[] {
  if (target === consoleCropTarget) return focusCropPool.getState().crops;
  const node = openDocument.node(target);
  return (node && isContent(node) && node.data.cardCrops) || noCrops;
}

export function setFocusCrops(target: string, cardCrops: FocusCrop[]): void {
  if (cardCrops === getFocusCrops(target)) return;
  if (target === consoleCropTarget) focusCropPool.setState({ crops: cardCrops });
  else patchNode(target, { data: { cardCrops }, recordHistory: false });
}
