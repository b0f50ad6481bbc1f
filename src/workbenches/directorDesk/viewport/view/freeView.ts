import { create } from 'zustand';
import { defaultView } from '../../document/defaults';
import type { CameraSnapshot, Vec3 } from '../../records';
import { director, useDirectorStore } from '../../store/director';

interface FreeView {
  /** The view in world coordinates. */
  view: CameraSnapshot;
  /** Counts the changes from outside the 3D view, which it has to follow. */
  jumps: number;
}

/** The director's view, used while the user doesn't look through a camera. It is no part of the scene. */
export const useFreeView = create<FreeView>(() => ({ view: defaultView, jumps: 0 }));

const isNear = (a: number, b: number) => Math.abs(a - b) < 0.00001;
const isSamePoint = (a: Vec3, b: Vec3) => a.every((value, axis) => isNear(value, b[axis] ?? 0));

/** Notes a view to which the user has turned. */
export function reportFreeView(view: CameraSnapshot): void {
  const { view: last } = useFreeView.getState();
  const isSame =
    isNear(view.fov, last.fov) &&
    isSamePoint(view.position, last.position) &&
    isSamePoint(view.target, last.target);
  if (!isSame) useFreeView.setState({ view });
}

/** Sets the director's view, and leaves a camera's. */
export function setFreeView(view: CameraSnapshot): void {
  if (useDirectorStore.getState().viewMode !== 'director') director.setViewMode('director');
  useFreeView.setState(({ jumps }) => ({ view, jumps: jumps + 1 }));
}

/** Resets the view, so that each opening of the desk starts from the same place. */
export const resetFreeView = () => useFreeView.setState(useFreeView.getInitialState());
