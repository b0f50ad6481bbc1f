/*
 * Builds a fixed table of low-poly props out of three's basic solids. Small helpers shape and
 * place the solids, `all` merges them into one geometry, and `part` ties that to a colour. `sides`
 * and `corners` call a maker again with changed signs, so that symmetrical legs or wheels are
 * written once. The whole table is built when the module loads, and each entry is a list of parts
 * in the form that `writeFbx` and `drawThumbnail` take. Solids may overlap, as merging joins their
 * triangles without cutting one out of another.
 */
import {
  BoxGeometry,
  type BufferGeometry,
  CylinderGeometry,
  IcosahedronGeometry,
  LatheGeometry,
  Quaternion,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import type { FbxPart } from './writeFbx';

/**
 * Y is up. Which spot of a shape the point marks depends on the helper: the middle of the
 * underside for `box` and `drum`, the centre for `ball`, `lump`, `wheel` and `disc`.
 */
type Point = [x: number, y: number, z: number];

/** `at` is the middle of its underside. */
const box = (width: number, height: number, depth: number, [x, y, z]: Point = [0, 0, 0]) =>
  new BoxGeometry(width, height, depth).translate(x, y + height / 2, z);

/**
 * Stands on the point `at` its underside, like `box`. `radius` is the lower one, and a smaller
 * `top` makes it taper, while three's constructor wants the upper radius first. The cone of
 * `traffic_cone` is `drum(0.15, 0.67, [0, 0.03, 0], 0.025, 18)`: it starts at a height of 0.03
 * with radius 0.15 and ends at 0.7 with radius 0.025.
 */
const drum = (radius: number, height: number, [x, y, z]: Point = [0, 0, 0], top = radius, around = 16) =>
  new CylinderGeometry(top, radius, height, around).translate(x, y + height / 2, z);

/**
 * A straight cylinder between two points, which must differ, as equal ones give no direction.
 * Three makes the cylinder upright and centred on the origin, so it is first raised by half its
 * length to stand on the origin, then turned, then moved to `from`. In another order the turn
 * would swing it away from its start. The flat ends stop exactly at the points, so neighbouring
 * rods of a `frame` meet there without a rounded joint.
 */
const rod = (from: Point, to: Point, radius: number, around = 8): BufferGeometry => {
  const way = new Vector3(...to).sub(new Vector3(...from));
  // The direction is normalized on a copy, because `way` must keep its length for the cylinder
  // below.
  const turn = new Quaternion().setFromUnitVectors(new Vector3(0, 1, 0), way.clone().normalize());
  return new CylinderGeometry(radius, radius, way.length(), around)
    .translate(0, way.length() / 2, 0)
    .applyQuaternion(turn)
    .translate(...from);
};

/** A bent rod through several points. */
const frame = (radius: number, ...points: Point[]) =>
  all(points.slice(1).map((point, index) => rod(points[index] as Point, point, radius)));

/**
 * The point is the centre here, not the underside, so a ball on the ground would need its radius
 * as height. `hand_truck` uses it to round off the ends of its handle.
 */
const ball = (radius: number, [x, y, z]: Point) => new SphereGeometry(radius, 14, 10).translate(x, y, z);

/** A rough ball, for leaves and stones. */
const lump = (radius: number, [x, y, z]: Point, flat = 1) =>
  new IcosahedronGeometry(radius, 1).scale(1, flat, 1).translate(x, y, z);

/** Turned about the upright axis: radius and height of each point, from below. */
const turned = (points: [radius: number, height: number][], around = 16) =>
  new LatheGeometry(
    points.map(point => new Vector2(...point)),
    around,
  );

/** A ring that stands, with its axle along x. */
const wheel = (radius: number, tyre: number, [x, y, z]: Point) =>
  new TorusGeometry(radius, tyre, 6, 22).rotateY(Math.PI / 2).translate(x, y, z);

/**
 * A solid wheel or plate with its axle along x, centred on the point; half of `width` lies on
 * either side. Three's cylinder stands along y, so it is tipped over about z while still at the
 * origin, and moved afterwards. A wheel touches the ground when its height equals its radius, as
 * in `disc(0.33, 0.22, [x, 0.33, z])` of the car.
 */
const disc = (radius: number, width: number, [x, y, z]: Point) =>
  new CylinderGeometry(radius, radius, width, 18).rotateZ(Math.PI / 2).translate(x, y, z);

/**
 * Merges shapes into one geometry. Three merges only geometries that are all indexed or all
 * without an index, and `lump` comes without one while boxes and cylinders have one, so every
 * index is dissolved first. A result of `all` has no index and can therefore go in again, which
 * happens when `sides` or `corners` stand inside `part`. The list needs at least one shape.
 * Repeated corners are no loss for the file, since `writeFbx` welds them again.
 */
const all = (shapes: readonly BufferGeometry[]) =>
  mergeGeometries(shapes.map(shape => (shape.index ? shape.toNonIndexed() : shape)));

/**
 * One colour for everything in it: `writeFbx` makes one model and one material of each part, so a
 * prop needs as many parts as it has colours.
 */
const part = (colour: string, ...shapes: BufferGeometry[]): FbxPart => ({ colour, geometry: all(shapes) });

/** Puts the same shape at four places, mirrored in both directions. */
const corners = (x: number, z: number, make: (x: number, z: number) => BufferGeometry) =>
  all([make(x, z), make(-x, z), make(x, -z), make(-x, -z)]);

/**
 * The maker gets x and then −x and builds each side anew. Nothing is scaled by −1, which would
 * turn the triangles inside out. A leaning shape is mirrored only as far as its maker uses x, as
 * `x * 1.25` does for the feet of `step_ladder`.
 */
const sides = (x: number, make: (x: number) => BufferGeometry) => all([make(x), make(-x)]);

/**
 * Colours shared by several props. They need all six digits, because `writeFbx` cuts the red,
 * green and blue pairs out at fixed places.
 */
const wood = '#b98a5a';
const darkWood = '#7a5638';
const steel = '#9aa3ad';
const dark = '#4a515c';
const white = '#e8eaed';
const red = '#c8453c';
const green = '#4f8a5b';
const blue = '#3f74b5';
const yellow = '#e2b13c';
/**
 * Just a pale blue: neither the file nor the thumbnail knows transparency. What should be seen
 * behind a pane must therefore stick out of it, as the cans of `vending_machine` do: the pane ends
 * at z 0.385, the cans at 0.425.
 */
const glass = '#a9cfe0';

/** The props by the names of their files. They are in metres, on the ground, facing +Z. */
export const props: Record<string, FbxPart[]> = {
  vending_machine: [
    part(red, box(1, 1.85, 0.75)),
    part(glass, box(0.62, 1.15, 0.02, [-0.12, 0.55, 0.375])),
    part(dark, box(0.62, 0.2, 0.02, [-0.12, 0.2, 0.375]), box(0.16, 0.3, 0.02, [0.34, 1, 0.375])),
    part(
      white,
      ...[0.62, 0.98, 1.34].flatMap(y =>
        [-0.34, -0.12, 0.1].map(x => drum(0.05, 0.2, [x, y, 0.375], 0.05, 8)),
      ),
    ),
  ],
  display_cooler: [
    part(white, box(1.2, 0.25, 0.7), box(1.2, 0.2, 0.7, [0, 1.75, 0]), box(1.2, 1.5, 0.06, [0, 0.25, -0.32])),
    part(
      steel,
      sides(0.58, x => box(0.04, 1.5, 0.7, [x, 0.25, 0])),
      box(0.04, 1.5, 0.04, [0, 0.25, 0.33]),
    ),
    part(glass, ...[0.55, 0.9, 1.25].map(y => box(1.12, 0.02, 0.6, [0, y, 0]))),
    part(
      green,
      ...[0.57, 0.92, 1.27].flatMap(y =>
        [-0.4, -0.15, 0.15, 0.4].map(x => drum(0.06, 0.22, [x, y, 0.12], 0.04, 8)),
      ),
    ),
  ],
  store_shelf: [
    part(
      steel,
      corners(0.73, 0.2, (x, z) => box(0.04, 1.8, 0.04, [x, 0, z])),
    ),
    part(white, ...[0.1, 0.55, 1, 1.45].map(y => box(1.5, 0.03, 0.44, [0, y, 0]))),
    part(yellow, box(0.3, 0.26, 0.3, [-0.5, 0.13, 0]), box(0.24, 0.3, 0.28, [0.2, 1.03, 0])),
    part(blue, box(0.34, 0.2, 0.3, [0.45, 0.58, 0]), box(0.22, 0.3, 0.28, [-0.4, 1.48, 0])),
    part(red, box(0.26, 0.3, 0.3, [-0.3, 0.58, 0]), box(0.3, 0.22, 0.3, [0.4, 0.13, 0])),
  ],
  cash_counter: [
    part(wood, box(1.6, 0.9, 0.6)),
    part(white, box(1.7, 0.05, 0.7, [0, 0.9, 0])),
    part(
      dark,
      box(0.36, 0.1, 0.34, [0.35, 0.95, 0]),
      box(0.36, 0.26, 0.04, [0.35, 1.1, -0.05]),
      box(0.05, 0.1, 0.05, [0.35, 1.03, -0.08]),
    ),
  ],
  shopping_cart: [
    part(
      steel,
      ...[0.45, 0.6, 0.75, 0.9].map(y => {
        // The basket widens upwards: the ring at 0.45 has half sides of 0.2 and 0.34, the one at
        // 0.9 has 0.2675 and 0.43. The factors 1.34 and 1.26 of the corner rods below lead to
        // nearly the same upper corners, so change both together.
        const [x, z] = [0.2 + (y - 0.45) * 0.15, 0.34 + (y - 0.45) * 0.2];
        // The first corner is given again at the end to close the ring; five points make four
        // rods.
        return frame(0.008, [x, y, z], [-x, y, z], [-x, y, -z], [x, y, -z], [x, y, z]);
      }),
      corners(0.2, 0.34, (x, z) => rod([x, 0.45, z], [x * 1.34, 0.9, z * 1.26], 0.01)),
      ...[-0.12, -0.04, 0.04, 0.12].map(x => rod([x, 0.45, 0.34], [x, 0.45, -0.34], 0.006)),
      sides(0.22, x => frame(0.014, [x, 0.1, 0.34], [x, 0.2, -0.34], [x, 1, -0.46])),
      sides(0.22, x => rod([x, 0.2, -0.3], [x, 0.45, -0.3], 0.014)),
    ),
    part(red, rod([-0.27, 1, -0.46], [0.27, 1, -0.46], 0.022)),
    part(
      dark,
      corners(0.22, 0.32, (x, z) => disc(0.06, 0.03, [x, 0.06, z])),
    ),
  ],
  carton: [part('#c79a63', box(0.5, 0.38, 0.4)), part('#e3cfa4', box(0.07, 0.384, 0.404))],
  chair: [
    part(
      wood,
      box(0.44, 0.04, 0.44, [0, 0.43, 0]),
      corners(0.19, 0.19, (x, z) => box(0.04, 0.43, 0.04, [x, 0, z])),
      sides(0.19, x => box(0.04, 0.48, 0.04, [x, 0.47, -0.19])),
      ...[0.6, 0.75, 0.88].map(y => box(0.36, 0.06, 0.025, [0, y, -0.19])),
    ),
  ],
  dining_table: [
    part(wood, box(1.5, 0.045, 0.85, [0, 0.7, 0])),
    part(
      darkWood,
      corners(0.67, 0.35, (x, z) => box(0.07, 0.7, 0.07, [x, 0, z])),
      box(1.3, 0.08, 0.65, [0, 0.62, 0]),
    ),
  ],
  sofa: [
    part(
      '#6d7f94',
      box(1.9, 0.3, 0.85, [0, 0.08, 0]),
      box(1.9, 0.45, 0.22, [0, 0.38, -0.32]),
      sides(0.86, x => box(0.18, 0.52, 0.85, [x, 0.08, 0])),
    ),
    part(
      '#8799ad',
      sides(0.385, x => box(0.75, 0.12, 0.6, [x, 0.36, 0.11])),
      sides(0.385, x => box(0.72, 0.32, 0.14, [x, 0.48, -0.16])),
    ),
    part(
      dark,
      corners(0.85, 0.35, (x, z) => drum(0.025, 0.08, [x, 0, z], 0.025, 8)),
    ),
  ],
  bed: [
    part(darkWood, box(1.6, 0.25, 2.05, [0, 0.08, 0]), box(1.6, 0.95, 0.07, [0, 0, -1.05])),
    part(
      white,
      box(1.52, 0.2, 2, [0, 0.33, 0]),
      sides(0.38, x => box(0.6, 0.12, 0.38, [x, 0.53, -0.75])),
    ),
    part(
      '#7590b0',
      box(1.58, 0.06, 1.35, [0, 0.51, 0.34]),
      sides(0.78, x => box(0.03, 0.25, 1.35, [x, 0.3, 0.34])),
    ),
  ],
  floor_lamp: [
    part(dark, drum(0.15, 0.03), drum(0.012, 1.35, [0, 0.03, 0], 0.012, 8)),
    part('#f2dfb4', drum(0.2, 0.28, [0, 1.32, 0], 0.13, 20)),
  ],
  bookcase: [
    part(
      wood,
      sides(0.44, x => box(0.03, 1.9, 0.3, [x, 0, 0])),
      box(0.88, 1.9, 0.02, [0, 0, -0.14]),
      ...[0.06, 0.5, 0.94, 1.38, 1.87].map(y => box(0.88, 0.03, 0.3, [0, y, 0])),
    ),
    part(red, ...[0.09, 0.97].flatMap(y => [-0.36, -0.3, -0.2].map(x => box(0.045, 0.3, 0.2, [x, y, 0])))),
    part(
      blue,
      ...[0.53, 1.41].flatMap(y => [-0.1, -0.04, 0.03, 0.3].map(x => box(0.05, 0.28, 0.2, [x, y, 0]))),
    ),
    part(
      green,
      ...[0.09, 0.97, 1.41].flatMap(y => [0.12, 0.18, 0.24].map(x => box(0.04, 0.25, 0.2, [x, y, 0]))),
    ),
  ],
  park_bench: [
    part(
      wood,
      ...[-0.16, -0.03, 0.1].map(z => box(1.5, 0.035, 0.11, [0, 0.42, z])),
      ...[0.56, 0.7, 0.84].map(y => box(1.5, 0.1, 0.03, [0, y, -0.24])),
    ),
    part(
      dark,
      sides(0.6, x => frame(0.022, [x, 0, 0.16], [x, 0.41, 0.16], [x, 0.41, -0.22], [x, 0.95, -0.27])),
      sides(0.6, x => rod([x, 0, -0.24], [x, 0.41, -0.22], 0.022)),
    ),
  ],
  bicycle: [
    part(
      dark,
      wheel(0.32, 0.02, [0, 0.34, 0.52]),
      wheel(0.32, 0.02, [0, 0.34, -0.52]),
      box(0.14, 0.05, 0.26, [0, 0.94, -0.22]),
    ),
    part(
      red,
      frame(0.018, [0, 0.34, -0.52], [0, 0.3, -0.04], [0, 0.78, 0.36], [0, 0.82, -0.18], [0, 0.34, -0.52]),
      rod([0, 0.3, -0.04], [0, 0.94, -0.22], 0.018),
      rod([0, 0.34, 0.52], [0, 0.98, 0.33], 0.018),
    ),
    part(
      steel,
      frame(0.014, [-0.28, 1, 0.22], [-0.12, 1, 0.34], [0.12, 1, 0.34], [0.28, 1, 0.22]),
      rod([-0.12, 0.3, -0.04], [0.12, 0.3, -0.04], 0.02),
      disc(0.09, 0.01, [0.04, 0.3, -0.04]),
      ...[0, 1, 2, 3].flatMap(step => {
        // Half a spoke's reach, in steps of 45°: step 0 lies flat with (0, 0.31), step 1 gives
        // about (0.219, 0.219). The tyre's inner edge is at 0.3, so the ends vanish in it.
        const [y, z] = [Math.sin((step * Math.PI) / 4) * 0.31, Math.cos((step * Math.PI) / 4) * 0.31];
        // Each rod runs through the hub from rim to rim, so four steps show eight spokes and a
        // step 4 would only repeat step 0. Hubs and height must match the two `wheel` calls above.
        // Four sides are enough for so thin a rod.
        return [0.52, -0.52].map(hub => rod([0, 0.34 - y, hub - z], [0, 0.34 + y, hub + z], 0.004, 4));
      }),
    ),
  ],
  car: [
    part(
      blue,
      box(1.78, 0.5, 4.3, [0, 0.35, 0]),
      new CylinderGeometry(0.99, 1.24, 0.55, 4)
        .rotateY(Math.PI / 4)
        .scale(0.92, 1, 1.38)
        .translate(0, 1.12, -0.25),
    ),
    part(
      dark,
      new CylinderGeometry(1.03, 1.22, 0.4, 4)
        .rotateY(Math.PI / 4)
        .scale(0.93, 1, 1.4)
        .translate(0, 1.1, -0.25),
      corners(0.8, 1.35, (x, z) => disc(0.33, 0.22, [x, 0.33, z])),
      sides(0, () => box(1.6, 0.14, 4.34, [0, 0.36, 0])),
    ),
    part(
      white,
      sides(0.66, x => box(0.3, 0.14, 0.04, [x, 0.62, 2.15])),
      corners(0.81, 1.35, (x, z) => disc(0.18, 0.225, [x, 0.33, z])),
    ),
    part(
      red,
      sides(0.66, x => box(0.3, 0.14, 0.04, [x, 0.62, -2.15])),
    ),
  ],
  tree: [
    part(
      darkWood,
      drum(0.16, 1.9, [0, 0, 0], 0.09, 9),
      rod([0, 1.3, 0], [0.5, 2.1, 0.1], 0.05),
      rod([0, 1.5, 0], [-0.45, 2.2, -0.1], 0.045),
    ),
    part(
      green,
      lump(0.95, [0, 2.9, 0]),
      lump(0.7, [0.65, 2.35, 0.2], 0.85),
      lump(0.7, [-0.6, 2.4, -0.2], 0.85),
      lump(0.6, [0, 2.3, -0.6], 0.85),
      lump(0.6, [-0.1, 2.3, 0.6], 0.85),
    ),
  ],
  street_lamp: [
    part(
      dark,
      drum(0.14, 0.35, [0, 0, 0], 0.1),
      drum(0.06, 4, [0, 0.35, 0], 0.04, 10),
      frame(0.035, [0, 4.3, 0], [0, 4.6, 0.3], [0, 4.65, 0.9]),
    ),
    part('#fff1c9', box(0.22, 0.06, 0.55, [0, 4.58, 1])),
  ],
  tent: [
    part(
      '#d9823b',
      new CylinderGeometry(0, 1.55, 1.4, 4)
        .rotateY(Math.PI / 4)
        .scale(1, 1, 1)
        .translate(0, 0.7, 0),
    ),
    part(
      dark,
      new CylinderGeometry(0, 0.55, 1.05, 3).scale(1, 1, 0.05).rotateX(-0.665).translate(0, 0.53, 0.78),
    ),
  ],
  step_ladder: [
    part(
      steel,
      sides(0.22, x => rod([x * 1.25, 0, 0.45], [x, 1.7, 0.03], 0.02)),
      sides(0.22, x => rod([x * 1.25, 0, -0.45], [x, 1.7, -0.03], 0.016)),
    ),
    part(
      yellow,
      ...[0.3, 0.6, 0.9, 1.2, 1.5].map(y => box(0.5 - y * 0.04, 0.03, 0.1, [0, y, 0.45 - y * 0.247])),
      box(0.5, 0.04, 0.18, [0, 1.69, 0]),
    ),
  ],
  toolbox: [
    part(red, box(0.5, 0.17, 0.24), box(0.5, 0.05, 0.24, [0, 0.185, 0])),
    part(
      dark,
      box(0.49, 0.02, 0.23, [0, 0.168, 0]),
      frame(0.012, [-0.12, 0.23, 0], [-0.12, 0.3, 0], [0.12, 0.3, 0], [0.12, 0.23, 0]),
    ),
    part(
      steel,
      sides(0.15, x => box(0.05, 0.07, 0.015, [x, 0.14, 0.122])),
    ),
  ],
  hammer: [
    part(wood, rod([0, 0.016, 0.14], [0, 0.016, -0.16], 0.014, 10)),
    part(
      steel,
      rod([-0.06, 0.016, -0.15], [0.03, 0.016, -0.15], 0.016, 10),
      rod([0.03, 0.016, -0.15], [0.06, 0.016, -0.15], 0.02, 12),
      box(0.05, 0.012, 0.03, [-0.08, 0.01, -0.15]),
    ),
  ],
  oil_drum: [
    part(
      blue,
      turned(
        [
          [0, 0],
          [0.29, 0],
          [0.29, 0.29],
          [0.305, 0.3],
          [0.29, 0.31],
          [0.29, 0.58],
          [0.305, 0.59],
          [0.29, 0.6],
          [0.29, 0.88],
          [0.27, 0.88],
          [0.27, 0.86],
          [0, 0.86],
        ],
        20,
      ),
    ),
    part(steel, drum(0.035, 0.02, [0.16, 0.86, 0], 0.035, 10)),
  ],
  traffic_cone: [
    part('#e8662c', box(0.38, 0.03, 0.38), drum(0.15, 0.67, [0, 0.03, 0], 0.025, 18)),
    part(white, drum(0.116, 0.12, [0, 0.24, 0], 0.094, 18), drum(0.072, 0.1, [0, 0.46, 0], 0.054, 18)),
  ],
  hand_truck: [
    part(
      red,
      sides(0.2, x => rod([x, 0.1, 0], [x, 1.1, -0.18], 0.018)),
      ...[0.3, 0.55, 0.8].map(y => rod([-0.2, y, -y * 0.18 + 0.018], [0.2, y, -y * 0.18 + 0.018], 0.014)),
      rod([-0.2, 1.1, -0.18], [0.2, 1.1, -0.18], 0.018),
    ),
    part(steel, box(0.44, 0.015, 0.26, [0, 0.06, 0.14])),
    part(
      dark,
      sides(0.27, x => disc(0.12, 0.05, [x, 0.12, -0.06])),
      rod([-0.27, 0.12, -0.06], [0.27, 0.12, -0.06], 0.012),
      ball(0.024, [0.2, 1.1, -0.18]),
      ball(0.024, [-0.2, 1.1, -0.18]),
    ),
  ],
};
