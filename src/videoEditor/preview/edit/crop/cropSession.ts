import { together } from '@/common/together';
import type { EditorCore } from '../../../core/EditorCore';
import { useCropTargetStore } from '../../../core/stores/cropTargetStore';
import type { CropRect, ElementRef } from '../../../model/elements';

export const endCropping = () => useCropTargetStore.getState().setTarget(null);

export function applyCrop({ timeline }: EditorCore, target: ElementRef, crop: CropRect | undefined): void {
  endCropping();
  timeline.updateElements({ updates: [{ ...target, patch: { crop } }] });
}

/** Another edit or another selection ends cropping. Answers how to stop watching. */
export function endCroppingOnOtherWork(
  { timeline, selection, scenes }: EditorCore,
  target: ElementRef,
): () => void {
  const tracks = timeline.getTracks();
  function check() {
    const [selected, ...others] = selection.getSelectedElements();
    const isStillAlone = selected?.elementId === target.elementId && others.length === 0;
    if (!isStillAlone || timeline.getTracks() !== tracks || timeline.isPreviewActive()) endCropping();
  }
  return together(...[timeline, selection, scenes].map(manager => manager.subscribe(check)));
}
