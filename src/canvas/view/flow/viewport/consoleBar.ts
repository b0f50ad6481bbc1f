import { onWindowEvent } from '@/common/windowEvents';
import { clamp } from '../boxes';

export const findConsoleBar = () => document.querySelector<HTMLElement>('[data-bottombar-bar]');

/** Where the console covers the foot of the canvas; nothing while it is collapsed, docked to the side or not shown. */
export function coveringConsoleRect(): DOMRect | undefined {
  const bar = findConsoleBar();
  if (!bar || bar.dataset.bottombarDocked === 'left' || 'bottombarCollapsed' in bar.dataset) return undefined;
  const rect = bar.getBoundingClientRect();
  return rect.height > 0 ? rect : undefined;
}

export function heightAboveConsole(canvas: Element): number {
  const [{ top, height }, covered] = [canvas.getBoundingClientRect(), coveringConsoleRect()];
  return covered ? clamp(covered.top - top, 0, height) : height;
}

/** Calls now, and whenever the console or the canvas may stand otherwise. Answers how to stop. */
export function watchConsoleBar(canvas: Element, listener: () => void): () => void {
  const sizes = new ResizeObserver(listener);
  function observe() {
    sizes.disconnect();
    for (const element of [canvas, findConsoleBar()]) if (element) sizes.observe(element);
    listener();
  }
  observe();
  // The console tells when it comes, too.
  const stopListening = onWindowEvent('bottombar-layout', observe);
  return () => {
    stopListening();
    sizes.disconnect();
  };
}
