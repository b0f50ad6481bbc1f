import { create } from 'zustand';
import type { ElementRef } from '../../model/elements';

interface CropTargetState {
  /** The element whose crop box is open on the preview. */
  target: ElementRef | null;
  setTarget(target: ElementRef | null): void;
}

export const useCropTargetStore = create<CropTargetState>(set => ({
  target: null,
  setTarget: target => set({ target }),
}));
