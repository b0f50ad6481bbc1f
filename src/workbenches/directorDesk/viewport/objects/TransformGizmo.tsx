import { useFrame, useThree } from '@react-three/fiber';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Group } from 'three';
import { TransformControls } from 'three/addons/controls/TransformControls.js';
import { nearestAngles, roundVector } from '../../document/vectors';
import { useDirectorStore } from '../../store/director';
import { startGesture } from '../drag/gesture';
import { holdView } from '../drag/holdView';
import { heldThing } from './heldThing';

/** Stops presses on the handles at the canvas, so that they don't reach the objects behind. */
function keepPresses(canvas: HTMLElement, controls: TransformControls): () => void {
  const listening = new AbortController();
  let isPressed = false;
  const keep = (event: Event) => isPressed && event.stopPropagation();
  canvas.addEventListener(
    'pointerdown',
    event => {
      isPressed = controls.dragging;
      keep(event);
    },
    listening,
  );
  canvas.addEventListener('click', keep, listening);
  return () => listening.abort();
}

/**
 * The viewport's handles. They are attached to a helper at the selected thing's place, as figures are drawn in batches
 * and have no object of their own.
 */
export function TransformGizmo() {
  const { camera, gl, scene, get, invalidate } = useThree();
  const mode = useDirectorStore(desk => desk.transformMode);
  const isSnapping = useDirectorStore(desk => desk.project.scene.snapToGrid);
  const held = heldThing(useDirectorStore());
  const helper = useRef<Group>(null);
  const [controls, setControls] = useState<TransformControls>();
  const [isHeld, setIsHeld] = useState(false);

  const change = useEffectEvent(() => {
    if (!helper.current || !held) return;
    const { position, rotation, scale } = helper.current;
    const { x, y, z } = rotation;
    // The numbers are rounded, as a rotation by 1e-16 would count as a change.
    held.change(
      {
        position: roundVector(position.toArray()),
        rotation: roundVector(nearestAngles([x, y, z], held.transform.rotation)),
        scale: roundVector(scale.toArray()),
      },
      mode,
    );
  });

  useEffect(() => {
    const made = new TransformControls(camera, gl.domElement);
    const aid = made.getHelper();
    aid.userData.hideFromViewportCapture = true;
    scene.add(aid);
    const stopKeeping = keepPresses(gl.domElement, made);
    let gesture: ReturnType<typeof startGesture> | undefined;
    let releaseView: (() => void) | undefined;
    made.addEventListener('change', () => invalidate());
    made.addEventListener('objectChange', () => gesture?.change(change));
    // This event also comes when the selected thing is removed during the drag.
    made.addEventListener('dragging-changed', ({ value }) => {
      if (value) {
        gesture = startGesture();
        releaseView = holdView(get().controls);
      } else {
        gesture?.end();
        releaseView?.();
      }
      setIsHeld(Boolean(value));
    });
    setControls(made);
    return () => {
      made.dragging = false;
      made.detach();
      stopKeeping();
      scene.remove(aid);
      made.dispose();
    };
  }, [camera, gl, scene, get, invalidate]);

  useEffect(() => {
    if (!controls) return;
    controls.mode = mode;
    controls.translationSnap = isSnapping ? 1 : null;
  }, [controls, mode, isSnapping]);

  const isThere = held !== undefined;
  useEffect(() => {
    if (!controls || !isThere || !helper.current) return;
    controls.attach(helper.current);
    return () => {
      controls.dragging = false;
      controls.detach();
    };
  }, [controls, isThere]);

  useFrame(() => {
    // During a drag the helper is ahead of the scene, and must not be moved back.
    if (!held || !helper.current || isHeld) return;
    const { position, rotation, scale } = held.transform;
    helper.current.position.set(...position);
    helper.current.rotation.set(...rotation);
    helper.current.scale.set(...scale);
  });

  return <group ref={helper} />;
}
