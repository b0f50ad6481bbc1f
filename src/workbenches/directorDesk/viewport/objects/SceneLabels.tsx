/*
 * Keeps one span in a container for each name and moves it over the canvas with CSS transforms. In
 * every frame the names are gathered from the store, sorted by distance, projected to pixels and
 * written. The spans carry no identity: a span's index is only the drawing order.
 */
import { useFrame } from '@react-three/fiber';
import type { RefObject } from 'react';
import { Vector3 } from 'three';
import { useDirectorStore } from '../../store/director';
import { isPerspective } from '../view/isPerspective';
import { cameraLabels, farthestFirst, figureLabels, labelScale } from './sceneLabels';

function elementFor(container: HTMLElement, index: number): HTMLElement {
  const known = container.children[index];
  return known instanceof HTMLElement ? known : container.appendChild(document.createElement('span'));
}

/** Writes the names over the scene. All are placed anew with each frame. */
export function SceneLabels({ container }: { container: RefObject<HTMLElement | null> }) {
  useFrame(({ camera, size }) => {
    if (!container.current || !isPerspective(camera)) return;
    // `project` below reads the camera's inverse world matrix, which must be current before this
    // frame is rendered.
    camera.updateMatrixWorld();
    const desk = useDirectorStore.getState();
    const labels = farthestFirst(
      [...figureLabels(desk.project), ...cameraLabels(desk)],
      camera.position.toArray(),
    );
    for (const [index, { text, worldPosition, distance }] of labels.entries()) {
      const element = elementFor(container.current, index);
      if (element.textContent !== text) element.textContent = text;
      // The result runs from -1 to 1 with y upwards: on a canvas of 1000 by 600, (0, 0.5) becomes
      // 500px, 150px.
      const { x, y, z } = new Vector3(...worldPosition).project(camera);
      // Beyond 1 lies what is behind the camera or past its far plane.
      element.hidden = z > 1;
      element.style.transform =
        `translate(${((x + 1) / 2) * size.width}px, ${((1 - y) / 2) * size.height}px) ` +
        `translate(-50%, -50%) scale(${labelScale(camera, distance)})`;
    }
    while (container.current.children.length > labels.length) container.current.lastChild?.remove();
  });
  return null;
}
