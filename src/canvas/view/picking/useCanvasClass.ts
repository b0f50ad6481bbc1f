import { useEffect } from 'react';
import { canvasViewport } from '../flow/viewport/canvasViewport';

/**
 * Gives the canvas a class while the caller is mounted. With `:has()` on the canvas in its place, the browser would style
 * all nodes anew whenever a node or a guide comes or goes.
 */
export function useCanvasClass(name = ''): void {
  useEffect(() => {
    const canvas = canvasViewport.element();
    canvas?.classList.add(name);
    return () => canvas?.classList.remove(name);
  }, [name]);
}
