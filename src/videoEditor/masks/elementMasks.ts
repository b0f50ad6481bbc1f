import { type ElementRef, isMaskableElement, sameElementRef, type TimelineElement } from '../model/elements';
import type { ElementMask, MaskParams } from '../model/masks';
import type { MaskPointSelection } from '../model/selection';

export interface MaskRef extends ElementRef {
  maskId: string;
}

interface MaskOfElement {
  element: TimelineElement;
  maskId: string;
}

export function findElementMask({ element, maskId }: MaskOfElement): ElementMask | undefined {
  return isMaskableElement(element) ? element.masks?.find(({ id }) => id === maskId) : undefined;
}

/** The given params over the mask's own. */
export function withMaskParams<Mask extends ElementMask>(mask: Mask, params: Partial<MaskParams>): Mask {
  return { ...mask, params: { ...mask.params, ...params } };
}

/** The list with this mask in the place of the one that has its id. */
export function replaceMask(masks: readonly ElementMask[], mask: ElementMask): ElementMask[] {
  return masks.map(other => (other.id === mask.id ? mask : other));
}

/** Answers the element itself when it has no such mask. */
function editMasks(
  { element, maskId }: MaskOfElement,
  edit: (masks: ElementMask[], mask: ElementMask) => ElementMask[],
): TimelineElement {
  const mask = findElementMask({ element, maskId });
  return mask && isMaskableElement(element)
    ? { ...element, masks: edit(element.masks ?? [], mask) }
    : element;
}

export function removeElementMask(target: MaskOfElement): TimelineElement {
  return editMasks(target, (masks, mask) => masks.filter(other => other !== mask));
}

export function updateElementMaskParams({
  params,
  ...target
}: MaskOfElement & { params: Partial<MaskParams> }): TimelineElement {
  return editMasks(target, (masks, mask) => replaceMask(masks, withMaskParams(mask, params)));
}

export function toggleElementMaskInverted(target: MaskOfElement): TimelineElement {
  return updateElementMaskParams({
    ...target,
    params: { inverted: !findElementMask(target)?.params.inverted },
  });
}

export function isSelectionOfMask({
  selection,
  ...mask
}: MaskRef & { selection: MaskPointSelection | null }): boolean {
  return selection !== null && sameElementRef(selection, mask) && selection.maskId === mask.maskId;
}
