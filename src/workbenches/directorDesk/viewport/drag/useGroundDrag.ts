import { type ThreeEvent, useThree } from '@react-three/fiber';
import { useRef } from 'react';
import { usePointerDrag } from '@/kit/pointerDrag';
import type { Vec3 } from '../../records';
import { isPerspective } from '../view/isPerspective';
import { startGesture } from './gesture';
import { dragThreshold, followPointer } from './ground';
import { holdView } from './holdView';

interface HeldThing {
  /** The position of the object's foot in the world. */
  foot: Vec3;
  moveTo(foot: Vec3): void;
}

/**
 * Drags objects over the ground, one at a time. The view doesn't turn meanwhile, and each drag is one step of the
 * history.
 */
export function useGroundDrag() {
  const get = useThree(state => state.get);
  const drag = usePointerDrag();
  const isDragging = useRef(false);
  return ({ pointerId, clientX, clientY }: ThreeEvent<PointerEvent>, { foot, moveTo }: HeldThing) => {
    const { camera, gl, size, controls } = get();
    if (isDragging.current || !isPerspective(camera)) return;
    isDragging.current = true;
    const releaseView = holdView(controls);
    const follow = followPointer(camera, foot, size);
    let gesture: ReturnType<typeof startGesture> | undefined;
    drag.start(
      { pointerId, clientX, clientY, currentTarget: gl.domElement },
      {
        threshold: dragThreshold,
        onMove(event) {
          gesture ??= startGesture();
          const place = follow(event.clientX - clientX, event.clientY - clientY);
          if (place) gesture.change(() => moveTo(place));
        },
        onEnd() {
          isDragging.current = false;
          releaseView();
          gesture?.end();
        },
      },
    );
  };
}
