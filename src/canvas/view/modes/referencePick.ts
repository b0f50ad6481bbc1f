import { create } from 'zustand';

export interface ReferencePickState {
  active: boolean;
  targetNodeId: string | null;
  purpose: 'reference' | 'slice-replace';
  sliceItemId: string | null;
}

const off: ReferencePickState = {
  active: false,
  targetNodeId: null,
  purpose: 'reference',
  sliceItemId: null,
};

/** The mode in which a click on a node picks it for the target instead of selecting it. */
export const referencePickStore = create<ReferencePickState>(() => off);

export function exitReferencePick(): void {
  referencePickStore.setState(off);
}

/** Starts to pick references for a node. Called again for the same node, it ends the mode. */
export function startReferencePick(targetNodeId: string, sliceItemId: string | null = null): void {
  const current = referencePickStore.getState();
  const purpose = sliceItemId ? 'slice-replace' : 'reference';
  const isSame =
    current.targetNodeId === targetNodeId &&
    current.purpose === purpose &&
    current.sliceItemId === sliceItemId;
  referencePickStore.setState(isSame ? off : { active: true, targetNodeId, purpose, sliceItemId });
}
