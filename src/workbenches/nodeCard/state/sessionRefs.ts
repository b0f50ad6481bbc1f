import { create } from 'zustand';
import { registerNodeCache } from '@/canvas/model/nodeCaches';
import { getFocusCrops } from '@/canvas/nodes/focus/focusCropPool';
import { workbenchTaskTypeLocks } from '@/generation/rules/referenceAcceptance';
import type { WorkbenchAssetRef } from '../records';

const none: WorkbenchAssetRef[] = [];

/** The library images of each node's prompt. They outlive the card, but not the page. */
export const assetRefPool = create<Record<string, WorkbenchAssetRef[]>>(() => ({}));

export const getAssetRefs = (nodeId: string): WorkbenchAssetRef[] => assetRefPool.getState()[nodeId] ?? none;

export const setAssetRefs = (nodeId: string, refs: WorkbenchAssetRef[]): void =>
  assetRefPool.setState({ [nodeId]: refs });

/** Whether a node has references that only its card can send. */
export const hasSessionRefs = (nodeId: string): boolean =>
  getAssetRefs(nodeId).length + getFocusCrops(nodeId).length > 0;

registerNodeCache({
  clear(nodeIds) {
    for (const id of nodeIds) {
      workbenchTaskTypeLocks.delete(id);
      if (getAssetRefs(id).length > 0) setAssetRefs(id, none);
    }
  },
  clearAll() {
    workbenchTaskTypeLocks.clear();
    assetRefPool.setState({}, true);
  },
});
