/*
 * Drives the canvas's one camera. While directing, orbit controls move it and report each movement
 * to the free view's store; otherwise it is set from the active camera. Changes from elsewhere
 * come back through the `jumps` counter, so the controls' own reports don't reset them. In both
 * modes the projection is fitted to the picture's region.
 */
import { useFrame, useThree } from '@react-three/fiber';
import { useEffect, useLayoutEffect } from 'react';
import { OrbitControls } from 'three/addons/controls/OrbitControls.js';
import { useDirectorStore } from '../../store/director';
import { reportFreeView, useFreeView } from './freeView';
import { isPerspective } from './isPerspective';
import { lookThrough } from './lookThrough';
import { type FreeSpace, projectOnto, usePictureRegion } from './pictureRegion';
import { lookedThrough } from './shownView';

/** Lets the pointer move the director's view. */
function FreeViewControls() {
  const { camera, gl, set, invalidate } = useThree();
  const jumps = useFreeView(state => state.jumps);
  useEffect(() => {
    if (!isPerspective(camera)) return;
    const controls = new OrbitControls(camera, gl.domElement);
    controls.enableDamping = true;
    // A report stores the view without raising `jumps`, so the effect below doesn't run again
    // while the user turns the view.
    controls.addEventListener('change', () => {
      reportFreeView({
        fov: camera.fov,
        position: camera.position.toArray(),
        target: controls.target.toArray(),
      });
      invalidate();
    });
    // Shares the controls through the canvas's state, where the effect below and the transform
    // handles find them.
    set({ controls });
    return () => {
      set({ controls: null });
      controls.dispose();
    };
  }, [camera, gl, set, invalidate]);

  const controls = useThree(state => state.controls) as OrbitControls | null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a jump is when the 3D view follows
  useEffect(() => {
    if (!controls || !isPerspective(camera)) return;
    // Read once and not subscribed to: only a jump, a new camera or new controls may put the view
    // back to the stored one.
    const { fov, position, target } = useFreeView.getState().view;
    camera.fov = fov;
    camera.up.set(0, 1, 0);
    camera.position.set(...position);
    // A new `fov` has no effect until the projection matrix is computed again.
    camera.updateProjectionMatrix();
    controls.target.set(...target);
    controls.update();
    invalidate();
  }, [controls, camera, jumps, invalidate]);

  // Damping lets the view glide on after the pointer is released, which needs an update in each
  // frame.
  useFrame(() => {
    controls?.update();
  });
  return null;
}

/** Shows what the active camera sees. Without a camera, the director's view stays. */
function LookThroughCamera() {
  const { camera, invalidate } = useThree();
  const looked = useDirectorStore(lookedThrough);
  const scene = useDirectorStore(({ project }) => project.scene);
  // A layout effect sets the camera before the browser paints, so a switch of cameras doesn't
  // first show the old view.
  useLayoutEffect(() => {
    if (!isPerspective(camera)) return;
    lookThrough(camera, looked, scene);
    invalidate();
  }, [looked, scene, camera, invalidate]);
  return null;
}

export function ViewCamera(space: FreeSpace) {
  const isDirecting = useDirectorStore(({ viewMode }) => viewMode === 'director');
  const { camera, size, invalidate } = useThree();
  const region = usePictureRegion(space);
  useLayoutEffect(() => {
    if (!isPerspective(camera)) return;
    // Without `manual`, the canvas would reset the camera's aspect ratio at each resize.
    Object.assign(camera, { manual: true });
    projectOnto(camera, region, size);
    invalidate();
  }, [camera, region, size, invalidate]);
  // Only one of the two is mounted. Leaving the director's view disposes the controls, so the
  // pointer can't turn a camera that is looked through.
  return isDirecting ? <FreeViewControls /> : <LookThroughCamera />;
}
