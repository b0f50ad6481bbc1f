/*
 * Mounts the director desk's viewport with 200 figures and puts functions on window.bench that
 * open, orbit and close it. An orbit moves a camera through twelve places and answers the mean
 * time of a step, for the desk or for a bare scene made of clones of its batches. openDesk has to
 * come first, since the desk's orbit and the making of the bare scene read the state of the
 * mounted root.
 */
import { _roots, type RootState } from '@react-three/fiber';
import { createRoot } from 'react-dom/client';
import {
  AmbientLight,
  DirectionalLight,
  InstancedMesh,
  type PerspectiveCamera,
  WebGLRenderer as Renderer,
  Scene,
  type WebGLRenderer,
} from 'three';
import { startTheme } from '@/kit/theme/startTheme';
import { createDefaultDirectorProject } from '@/workbenches/directorDesk/document/defaults';
import { posePresets } from '@/workbenches/directorDesk/figures/posePresets';
import type { DirectorObject } from '@/workbenches/directorDesk/records';
import { director } from '@/workbenches/directorDesk/store/director';
import { DirectorViewport } from '@/workbenches/directorDesk/viewport/DirectorViewport';

/** What `director.bench.ts` measures: the desk's view of a large scene, and bare three.js with the same figures. */

const poseCount = 20;
const figuresOfPose = 10;

/**
 * Index 45 is pose 5 in row 2, so it stands at x -5 and z -2.4.
 */
function figure(index: number): DirectorObject {
  const pose = index % poseCount;
  const row = Math.floor(index / poseCount);
  return {
    id: `figure_${index}`,
    name: `角色${index}`,
    kind: 'character',
    visible: true,
    locked: false,
    color: index % 2 ? '#4F8EF7' : '#E0524D',
    transform: { position: [pose - poseCount / 2, 0, -1.2 * row], rotation: [0, 0, 0], scale: [1, 1, 1] },
    characterRig: {
      rigType: 'ue4-mannequin',
      posePresetId: 'stand',
      // As many shapes as the limit speaks of.
      controls: { ...posePresets[pose % posePresets.length]?.controls, 'head.yaw': pose },
    },
  };
}

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve));

/** The scene is drawn somewhere else; reading a point of it waits for that. */
function waitForDrawing(gl: WebGLRenderer) {
  const context = gl.getContext();
  context.readPixels(0, 0, 1, 1, context.RGBA, context.UNSIGNED_BYTE, new Uint8Array(4));
}

/** Goes once around, in steps. Answers milliseconds for each. */
async function timeOrbit(camera: PerspectiveCamera, gl: WebGLRenderer, draw: () => void): Promise<number> {
  const steps = 12;
  await nextFrame();
  const start = performance.now();
  for (let step = 1; step <= steps; step++) {
    // Seen from above, the camera circles the point it looks at with a radius of 16: step 3 of 12
    // is a quarter turn, at x 16 and z -6. The last step completes the turn, so each orbit covers
    // the same places.
    const angle = (2 * Math.PI * step) / steps;
    camera.position.set(16 * Math.sin(angle), 6, 16 * Math.cos(angle) - 6);
    camera.lookAt(0, 1, -6);
    draw();
    waitForDrawing(gl);
    await nextFrame();
  }
  // A step includes the wait for the next frame, so the answer holds idle time up to that frame
  // too, for the desk and the bare scene alike.
  return (performance.now() - start) / steps;
}

function deskState(): RootState | undefined {
  // The first root is taken as the desk's. Before it is mounted there is none, and the answer is
  // undefined.
  const [root] = _roots.values();
  return root?.store.getState();
}

const batchesOf = (scene: Scene) => {
  const batches: InstancedMesh[] = [];
  scene.traverse(object => object instanceof InstancedMesh && batches.push(object));
  return batches;
};

startTheme();
let root: ReturnType<typeof createRoot> | undefined;

/** Answers how many batches the figures are drawn in. */
export async function openDesk(): Promise<number> {
  const project = createDefaultDirectorProject();
  const objects = Array.from({ length: poseCount * figuresOfPose }, (_, index) => figure(index));
  director.replaceProject({ ...project, objects, cameras: [] });
  root = createRoot(document.getElementById('root') as HTMLElement);
  root.render(<DirectorViewport />);
  let batches = 0;
  // The batches appear some time after render returns. As long as there is no root, the count
  // stays 0.
  while (batches < poseCount) {
    await nextFrame();
    const state = deskState();
    batches = state ? batchesOf(state.scene).length : 0;
  }
  await nextFrame();
  return batches;
}

export async function closeDesk(): Promise<void> {
  root?.unmount();
  director.releaseScopedScene();
  // React Three Fiber drops its root some time after the unmount. Waiting for that keeps the next
  // openDesk from finding the old state.
  while (_roots.size > 0) await nextFrame();
}

export async function orbitDesk(): Promise<number> {
  const state = deskState() as RootState;
  return timeOrbit(state.camera as PerspectiveCamera, state.gl, () => state.advance(performance.now()));
}

let bare: { scene: Scene; gl: WebGLRenderer; camera: PerspectiveCamera } | undefined;

function createBare() {
  const { scene: shown, camera, size } = deskState() as RootState;
  const gl = new Renderer({ antialias: false });
  gl.setSize(size.width, size.height);
  const scene = new Scene();
  const sun = new DirectionalLight('#fff', 1.2);
  sun.position.set(8, 10, 6);
  // Clones share geometry and material with the desk's batches. The originals can't be added here:
  // an object has one parent, so they would leave the desk's scene.
  scene.add(new AmbientLight('#fff', 1.15), sun, ...batchesOf(shown).map(batch => batch.clone()));
  return { scene, gl, camera: (camera as PerspectiveCamera).clone() };
}

export async function orbitBare(): Promise<number> {
  // Made at the first call and kept, so later rounds reuse the renderer and what it has already
  // loaded.
  bare ??= createBare();
  const { scene, gl, camera } = bare;
  const element = document.getElementById('root') as HTMLElement;
  // In the desk's place: what is composed with the page costs too.
  element.style.visibility = 'hidden';
  document.body.append(gl.domElement);
  try {
    return await timeOrbit(camera, gl, () => gl.render(scene, camera));
  } finally {
    gl.domElement.remove();
    element.style.visibility = '';
  }
}

Object.assign(window, { bench: { openDesk, closeDesk, orbitDesk, orbitBare } });
