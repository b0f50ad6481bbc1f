import type { FocusEvent, KeyboardEvent, PointerEvent } from 'react';
import { useEditInteraction } from '../../scene/useEditInteraction';
import { leaveOtherFocus } from '../leaveOtherFocus';

const textFields = 'input:not([type="range"], [type="checkbox"]), textarea';

const isTextField = (target: EventTarget | null) => target instanceof Element && target.matches(textFields);

/**
 * Makes one step of the history of all changes between a press and its release, while a key is held, or while the user
 * types. Answers handlers for the element around the fields.
 */
export function useFieldStep() {
  const { beginInteraction, endInteraction } = useEditInteraction();
  function endPress() {
    window.removeEventListener('pointerup', endPress);
    window.removeEventListener('pointercancel', endPress);
    if (!isTextField(document.activeElement)) endInteraction();
  }
  return {
    onPointerDownCapture: (event: PointerEvent) => {
      if (event.button !== 0) return;
      leaveOtherFocus(event);
      beginInteraction();
      window.addEventListener('pointerup', endPress);
      window.addEventListener('pointercancel', endPress);
    },
    onKeyDownCapture: ({ key }: KeyboardEvent) => {
      if (key.startsWith('Arrow')) beginInteraction();
    },
    onKeyUpCapture: ({ target }: KeyboardEvent) => {
      if (!isTextField(target)) endInteraction();
    },
    onFocusCapture: ({ target }: FocusEvent) => {
      if (isTextField(target)) beginInteraction();
    },
    // Not in the capture phase: a field's last change, made when it is left, still belongs to the step.
    onBlur: endInteraction,
  };
}
