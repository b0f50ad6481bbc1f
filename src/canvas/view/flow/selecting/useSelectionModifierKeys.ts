import { useEffect, useState, useSyncExternalStore } from 'react';
import { marqueeModifierStore } from '../../modes/marqueeModifier';

/** A pinch comes as a modified wheel without a key that could be let go. */
const pinchEndMs = 240;

/** Tells when the modifier serves the wheel, from the first turn until it is let go. Answers how to stop. */
function watchWheelZooming(modifier: string, setZooming: (isZooming: boolean) => void): () => void {
  let isHeld = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function release() {
    isHeld = false;
    clearTimeout(timer);
    setZooming(false);
  }
  function press({ key }: KeyboardEvent) {
    isHeld ||= key === modifier;
  }
  function turn({ ctrlKey, metaKey }: WheelEvent) {
    if (!ctrlKey && !metaKey) return;
    clearTimeout(timer);
    setZooming(true);
    if (!isHeld) timer = setTimeout(release, pinchEndMs);
  }

  const listening = new AbortController();
  const { signal } = listening;
  document.addEventListener('keydown', press, { capture: true, signal });
  document.addEventListener('keyup', ({ key }) => key === modifier && release(), { capture: true, signal });
  document.addEventListener('visibilitychange', release, { signal });
  window.addEventListener('wheel', turn, { capture: true, passive: true, signal });
  window.addEventListener('blur', release, { signal });
  return () => {
    listening.abort();
    clearTimeout(timer);
  };
}

/** Which held key turns a drag into a marquee, and which adds clicked nodes to the selection. */
export function useSelectionModifierKeys(modifier: 'Meta' | 'Control') {
  const mode = useSyncExternalStore(marqueeModifierStore.subscribe, marqueeModifierStore.getSnapshot);
  const [isZooming, setZooming] = useState(false);
  useEffect(() => watchWheelZooming(modifier, setZooming), [modifier]);
  const marqueeKey = mode === 'shift' ? 'Shift' : modifier;
  return { selectionKeyCode: isZooming ? null : marqueeKey, multiSelectionKeyCode: modifier };
}
