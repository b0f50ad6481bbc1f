import { useCallback, useEffect, useRef } from 'react';
import { director } from '../store/director';

/**
 * Makes one step of the history of all changes between `beginInteraction` and `endInteraction`: from focus to blur, or
 * from press to release. A control that is removed meanwhile ends its step.
 */
export function useEditInteraction() {
  const isOpen = useRef(false);
  const beginInteraction = useCallback(() => {
    if (isOpen.current) return;
    isOpen.current = true;
    director.beginUndoBatch();
  }, []);
  const endInteraction = useCallback(() => {
    if (!isOpen.current) return;
    isOpen.current = false;
    director.endUndoBatch();
  }, []);
  useEffect(() => endInteraction, [endInteraction]);
  return { beginInteraction, endInteraction };
}
