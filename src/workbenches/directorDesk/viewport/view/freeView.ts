import { create } from 'zustand';
import { defaultView } from '../../document/defaults';
import type { CameraSnapshot, Vec3 } from '../../records';
import { director, useDirectorStore } from '../../store/director';

interface FreeView {
  /** In world coordinates. */
  view: CameraSnapshot;
  /** Goes up when the view was set from outside, and the 3D view has to follow. */
  jumps: number;
}

/** How the user looks at the scene when not through one of its cameras. It is no part of the scene. */
export const useFreeView = create<FreeView>(() => ({ view: defaultView, jumps: 0 }));

const isNear = (a: number, b: number) => Math.abs(a - b) < 0.00001;
const isSamePoint = (a: Vec3, b: Vec3) => a.every((value, axis) => isNear(value, b[axis] ?? 0));

/** The user turned the view. */
export function reportFreeView(view: CameraSnapshot): void {
  const { view: last } = useFreeView.getState();
  const isSame =
    isNear(view.fov, last.fov) &&
    isSamePoint(view.position, last.position) &&
    isSamePoint(view.target, last.target);
  if (!isSame) useFreeView.setState({ view });
}

/** Looks from elsewhere, and no longer through a camera. */
export function setFreeView(view: CameraSnapshot): void {
  if (useDirectorStore.getState().viewMode !== 'director') director.setViewMode('director');
  useFreeView.setState(({ jumps }) => ({ view, jumps: jumps + 1 }));
}

/** Each opening of the desk starts from the same place. */
export const resetFreeView = () => useFreeView.setState(useFreeView.getInitialState());
