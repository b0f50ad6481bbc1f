/*
 * Draws the crowd in bare three.js and redraws it when the orbit controls move the camera. Figures
 * are grouped by shape key, each group becomes one instanced mesh, and the canvas takes its size
 * from the width and height in the page's query. There is no frame loop: the page marks itself
 * ready after the first update, and later drawing waits for the controls' change events.
 */
import {
  AmbientLight,
  Color,
  DirectionalLight,
  Euler,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  PerspectiveCamera,
  Quaternion,
  Scene,
  Vector3,
  WebGLRenderer,
} from 'three';
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import { loadFigureModel } from '@/workbenches/directorDesk/figures/figureModel';
import { figureShape, shapeKey } from '@/workbenches/directorDesk/figures/figureShapes';
import type { DirectorObject } from '@/workbenches/directorDesk/records';
import { crowd } from './director.scene';

/** What `director.bench.ts` compares the desk with: the same triangles, one `InstancedMesh` for each look. */

const scene = new Scene();
scene.add(new AmbientLight(0xffffff, 1.15), new DirectionalLight(0xffffff, 1.2));

const model = await loadFigureModel();
const looks = new Map<string, DirectorObject[]>();
for (const figure of crowd) looks.set(shapeKey(figure), [...(looks.get(shapeKey(figure)) ?? []), figure]);
for (const alike of looks.values()) {
  // A key enters the map together with a figure, so no group is empty. Figures with the same key
  // share the first one's geometry.
  const [first] = alike as [DirectorObject];
  const material = new MeshLambertMaterial({ vertexColors: true });
  const mesh = new InstancedMesh(figureShape(model, first).geometry, material, alike.length);
  alike.forEach(({ transform: { position, rotation, scale }, color }, index) => {
    const turn = new Quaternion().setFromEuler(new Euler(...rotation));
    mesh.setMatrixAt(index, new Matrix4().compose(new Vector3(...position), turn, new Vector3(...scale)));
    mesh.setColorAt(index, new Color(color));
  });
  scene.add(mesh);
}

const renderer = new WebGLRenderer({ antialias: false });
const { width, height } = Object.fromEntries(new URLSearchParams(location.search));
renderer.setSize(Number(width), Number(height));
document.body.append(renderer.domElement);
const camera = new PerspectiveCamera(50, Number(width) / Number(height), 0.05, 2000);
camera.position.set(0, 1.55, 5.4);
const controls = new OrbitControls(camera, renderer.domElement);
controls.target.set(0, 1.05, 0);
controls.addEventListener('change', () => renderer.render(scene, camera));
// This comes after the listener: it turns the camera to the new target, and the change event draws
// the first picture.
controls.update();
document.body.dataset.ready = 'true';
