/*
 * Sets an inline scale on each icon of a container by the pointer's distance along one axis, and
 * clears it when the pointer leaves or the effect is cleaned up.
 */
import { type RefObject, useEffect } from 'react';
import { usePrefersReducedMotion } from '../reducedMotion';

const reach = 96;

/** The icons of a bar grow as the pointer comes near. */
export function useIconMagnifier(
  container: RefObject<HTMLElement | null>,
  itemSelector: string,
  axis: 'x' | 'y',
) {
  const isStill = usePrefersReducedMotion();
  useEffect(() => {
    const bar = container.current;
    if (!bar || isStill) return;
    const icons = () => [...bar.querySelectorAll<SVGElement>(`${itemSelector} > svg`)];

    function magnify({ clientX, clientY }: PointerEvent) {
      for (const icon of icons()) {
        // The item is measured, not the icon, whose own box grows with its scale.
        const { x, y, width, height } = (icon.parentElement ?? icon).getBoundingClientRect();
        const distance = axis === 'y' ? clientY - y - height / 2 : clientX - x - width / 2;
        // At 48 px of 96, nearness is 1 - 0.25 = 0.75 and the scale 1 + 0.5 * 0.5625, written as
        // 1.281. From 96 px on it stays 1.
        const nearness = Math.max(0, 1 - (distance / reach) ** 2);
        icon.style.scale = (1 + 0.5 * nearness ** 2).toFixed(3);
      }
    }
    function reset() {
      for (const icon of icons()) icon.style.scale = '';
    }

    bar.addEventListener('pointermove', magnify);
    bar.addEventListener('pointerleave', reset);
    return () => {
      bar.removeEventListener('pointermove', magnify);
      bar.removeEventListener('pointerleave', reset);
      reset();
    };
  }, [container, itemSelector, axis, isStill]);
}
