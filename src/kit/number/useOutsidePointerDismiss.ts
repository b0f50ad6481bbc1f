import { useEffect, useEffectEvent, useRef } from 'react';

interface Options {
  isActive: boolean;
  onDismiss: () => void;
  /** Shown over the rest of the page. */
  cursor?: string;
  /** What stays usable beside the guarded container. */
  allowSelector?: string;
}

const lockMark = 'data-focus-locked';

function lockRules(cursor: string, allowSelector: string | undefined): string {
  const usable = '{ pointer-events: auto !important; cursor: auto !important; }';
  return [
    `*, *::before, *::after { pointer-events: none !important; cursor: ${cursor} !important; }`,
    `[${lockMark}], [${lockMark}] * ${usable}`,
    allowSelector ? `${allowSelector} ${usable}` : '',
  ].join('\n');
}

/** While active, a press outside the container only dismisses: it doesn't reach what lies under the pointer. */
export function useOutsidePointerDismiss<Container extends HTMLElement = HTMLDivElement>({
  isActive,
  onDismiss,
  cursor = 'default',
  allowSelector,
}: Options) {
  const containerRef = useRef<Container>(null);
  const dismiss = useEffectEvent(onDismiss);
  useEffect(() => {
    const container = containerRef.current;
    if (!isActive || !container) return;
    const style = document.createElement('style');
    style.textContent = lockRules(cursor, allowSelector);
    const onPress = (event: PointerEvent) => {
      const { button, target } = event;
      const isAllowed =
        target instanceof Element &&
        (container.contains(target) || (allowSelector && target.closest(allowSelector)));
      if (button !== 0 || isAllowed) return;
      // The press lands on the page's root, so a popover around the container would take it for one outside.
      event.stopPropagation();
      dismiss();
    };
    container.setAttribute(lockMark, '');
    document.head.append(style);
    window.addEventListener('pointerdown', onPress, true);
    return () => {
      window.removeEventListener('pointerdown', onPress, true);
      container.removeAttribute(lockMark);
      style.remove();
    };
  }, [isActive, cursor, allowSelector]);
  return containerRef;
}
