/*
 * Listens on the canvas and the window instead of rendering anything. A right press is turned into
 * a ray and then into a ground point, which waits in the context menu's store until the release
 * decides whether a menu opens.
 */
import { useThree } from '@react-three/fiber';
import { useEffect } from 'react';
import { pointToScene } from '../../scene/rootSpace';
import { useDirectorStore } from '../../store/director';
import { intersectHorizontalPlane, rayThrough } from '../drag/ground';
import { isPerspective } from '../view/isPerspective';
import { viewportContextMenu } from './contextMenuStore';

/** Reports presses of the right button to the context menu, with the point on the scene's ground. */
export function RightPresses() {
  const { camera, gl } = useThree();
  useEffect(() => {
    const canvas = gl.domElement;
    // The controller serves as the listeners' options because it has a signal property. One abort
    // removes all three.
    const listening = new AbortController();

    function groundPointAt(clientX: number, clientY: number): [x: number, z: number] | null {
      if (!isPerspective(camera)) return null;
      const { left, top, width, height } = canvas.getBoundingClientRect();
      const { origin, direction } = rayThrough(
        camera,
        (2 * (clientX - left)) / width - 1,
        1 - (2 * (clientY - top)) / height,
      );
      const { scene } = useDirectorStore.getState().project;
      // A direction can't be converted like a point, so two points of the ray are converted and
      // subtracted. The result's length doesn't matter, since the intersection divides by its
      // height.
      const [from, to] = [origin, origin.clone().add(direction)].map(point =>
        pointToScene(point.toArray(), scene),
      );
      // Both points are there at run time. The check satisfies the types of array access.
      if (!from || !to) return null;
      const [x, y, z] = from;
      return intersectHorizontalPlane({ x, y, z }, { x: to[0] - x, y: to[1] - y, z: to[2] - z }, 0);
    }

    canvas.addEventListener(
      'pointerdown',
      ({ button, pointerId, clientX, clientY }) => {
        // Outside the director view no press is recorded, so its release opens no menu.
        if (button !== 2 || useDirectorStore.getState().viewMode !== 'director') return;
        const groundPoint = groundPointAt(clientX, clientY);
        viewportContextMenu.beginRightPress({ pointerId, startX: clientX, startY: clientY, groundPoint });
      },
      listening,
    );
    // The release may happen outside the canvas, hence the window. Without this, the press would
    // stay pending.
    window.addEventListener(
      'pointerup',
      ({ button, clientX, clientY }) =>
        button === 2 && viewportContextMenu.finishRightPress(clientX, clientY),
      listening,
    );
    window.addEventListener('pointercancel', viewportContextMenu.cancelRightPress, listening);
    return () => listening.abort();
  }, [camera, gl]);
  return null;
}
