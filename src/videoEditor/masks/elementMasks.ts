import { type ElementRef, isMaskableElement, sameElementRef, type TimelineElement } from '../model/elements';
import type { ElementMask, MaskParams } from '../model/masks';
import type { MaskPointSelection } from '../model/selection';

export interface MaskRef extends ElementRef {
  maskId: string;
}

export function findElementMask(element: TimelineElement, maskId: string): ElementMask | undefined {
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

/** The element with another mask in the place of this one, or without it. The element itself when it has no such mask. */
export function editElementMask(
  element: TimelineElement,
  maskId: string,
  edit: (mask: ElementMask) => ElementMask | [],
): TimelineElement {
  return findElementMask(element, maskId) && isMaskableElement(element)
    ? { ...element, masks: element.masks?.flatMap(mask => (mask.id === maskId ? edit(mask) : mask)) }
    : element;
}

export function isSelectionOfMask({
  selection,
  ...mask
}: MaskRef & { selection: MaskPointSelection | null }): boolean {
  return selection !== null && sameElementRef(selection, mask) && selection.maskId === mask.maskId;
}
