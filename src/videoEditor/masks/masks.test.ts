/*
 * Checks the masks through their registered definitions: defaults, handles, drags, snapping, split
 * lines, the freeform pen and the undoable commands. Most tests share one small element, placed
 * off the canvas's centre so that mixing up element and canvas coordinates changes the results.
 * Expected numbers are canvas pixels for handles and points, and shares of the element for
 * positions and sizes. The last test goes through a real editor instead and checks tracks and
 * selection together.
 */
import { imageClip } from '@tests/builders/cut';
import { openCut, tracksOf } from '@tests/builders/openCut';
import { describe, expect, test } from 'vitest';
import type { Point } from '../geometry/points';
import type { ImageElement } from '../model/elements';
import type { FreeformMaskParams, MaskParams, MaskType } from '../model/masks';
import { appendFreeformPoint, insertFreeformPointAt, placePath } from './freeform/editPath';
import { freeformMask } from './freeform/freeformMask';
import { findNearestOnFreeformSegment, projectFreeformPath } from './freeform/pathGeometry';
import { DEFAULT_MASK_PARAMS } from './maskParams';
import { buildDefaultMask, getAllMaskDefinitions, getMaskDefinition, registerMasks } from './maskRegistry';
import { buildStarOverlayPathData } from './outlines';
import type { MaskHandleId } from './records';
import { findSplitLineEnds } from './splitMask';

// Needed before the tests below, since defaults and definitions are looked up in the registry.
registerMasks();

const canvasSize = { width: 1000, height: 600 };
/**
 * The element covers x from 200 to 400 and y from 150 to 250, so one percent is 2 pixels across
 * and 1 pixel down.
 */
const bounds = { cx: 300, cy: 200, width: 200, height: 100 };
/**
 * Rounds to three decimals so that points compare as short strings despite floating point noise.
 */
const text = ({ x, y }: Point) => `${Number(x.toFixed(3)) + 0},${Number(y.toFixed(3)) + 0}`;

function paramsOf(maskType: MaskType, given: Partial<MaskParams> = {}): MaskParams {
  // A fixed size of 100 by 50 pixels keeps the star's expected numbers independent of its default
  // size. Values in `given` still win.
  const size = maskType === 'star' ? { width: 0.5, height: 0.5 } : {};
  return { ...buildDefaultMask({ maskType }).params, ...size, ...given } as MaskParams;
}

function controls(type: MaskType, params: MaskParams) {
  return getMaskDefinition(type).interaction.getInteraction({
    params,
    bounds,
    displayScale: 2,
    scaleX: 2,
    scaleY: 2,
  });
}

/** A drag from a press left of the mask's centre and slightly above it. */
function drag(
  type: MaskType,
  startParams: MaskParams,
  handleId: MaskHandleId,
  deltaX: number,
  deltaY: number,
) {
  // The press lies 10 pixels left of and 10 above the centre, which decides the results of
  // rotation and scale drags but not those of moves and edges.
  const press = { startCanvasX: 290, startCanvasY: 190, bounds, canvasSize };
  return getMaskDefinition(type).computeParamUpdate({ handleId, startParams, deltaX, deltaY, ...press });
}

test('nine types are registered once, and each new mask has a value for every param that it lists', () => {
  // The file has already registered the masks, so this second call shows that repeating it adds
  // nothing.
  registerMasks();
  const definitions = getAllMaskDefinitions();
  expect(definitions.map(({ type }) => type).join(' ')).toBe(
    'split cinematic-bars rectangle ellipse heart diamond star text freeform',
  );
  for (const { type, params } of definitions) {
    // A negative width and a zero height are hostile to divisions, and the defaults must still
    // come out as proper values.
    const stored = buildDefaultMask({ maskType: type, elementSize: { width: -200, height: 0 } }).params;
    // Only the kind of value is compared, through the constructor of the listed default, because a
    // mask may start with another value than the param's.
    for (const { key, default: value } of params)
      expect(stored).toHaveProperty(key, expect.any(value.constructor));
    // `expect.any(Number)` accepts NaN, so it has to be ruled out separately.
    expect(Object.values(stored)).not.toContain(Number.NaN);
  }
});

test('handles turn with their mask and keep their distance on screen', () => {
  // At 90 degrees the box of 100 by 50 reaches 25 pixels to the left and right. A gap of 12 puts
  // one handle at 337; on the feather side 20 * 0.5 = 10 more puts the other at 253.
  const star = controls('star', paramsOf('star', { rotation: 90, feather: 20 }));
  expect(star.handles.map(text).join(' ')).toBe(
    '337,200 253,200 325,150 325,250 275,250 275,150 300,150 300,250 275,200',
  );
  expect(star.overlays).toMatchObject([
    { type: 'rect', dashed: true, width: 100, handleId: { kind: 'position' } },
    { type: 'shape', pathData: buildStarOverlayPathData({ width: 200, height: 100 }) },
  ]);
  // The outline has ten corners. The sixth, a notch, lies straight below the tip that it starts
  // from.
  expect(buildStarOverlayPathData({ width: 100, height: 100 })).toMatch(
    /^M 50,0( L \S+){4} L 50,72\.5( L \S+){4} Z$/,
  );
  // The feather handle is on the left here and again stands 10 pixels further out than its
  // counterpart, 26 against 16.
  expect(controls('split', paramsOf('split', { feather: 20 })).handles.map(text)).toEqual([
    '316,200',
    '274,200',
  ]);
});

// The 99s lie along axes that the handle must ignore. The split mask moved by 9999 stops with its
// centre on the canvas's corner: 300 + 3.5 * 200 = 1000 and 200 - 2 * 100 = 0. For the text mask,
// doubling the distance from the centre doubles the scale, and reaching the centre leaves the
// least size.
test.each<[MaskType, MaskHandleId, number, number, Record<string, number>]>([
  ['star', { kind: 'position' }, 20, -50, { centerX: 0.1, centerY: -0.5 }],
  ['star', { kind: 'edge', side: 'right' }, 10, 99, { width: 0.6 }],
  ['star', { kind: 'edge', side: 'top' }, 0, 99, { height: 0.01 }],
  ['star', { kind: 'corner', corner: { x: 'left', y: 'bottom' } }, 50, -25, { width: 0.25, height: 0.25 }],
  ['star', { kind: 'rotation' }, 0, 20, { rotation: 270 }],
  ['star', { kind: 'feather' }, 99, 10, { feather: 20 }],
  ['star', { kind: 'feather' }, 0, -10, { feather: 0 }],
  ['split', { kind: 'feather' }, -10, 99, { feather: 20 }],
  ['split', { kind: 'position' }, 9999, -9999, { centerX: 3.5, centerY: -2 }],
  ['text', { kind: 'scale' }, -10, -10, { scale: 2 }],
  ['text', { kind: 'scale' }, 10, 10, { scale: 0.01 }],
])('dragging a %s by %j', (type, handleId, deltaX, deltaY, expected) => {
  const near = Object.fromEntries(
    Object.entries(expected).map(([key, value]) => [key, expect.closeTo(value)]),
  );
  // `toEqual` also fails on additional keys, so a drag must return the params that it changes and
  // no others.
  expect(drag(type, paramsOf(type), handleId, deltaX, deltaY)).toEqual(near);
});

test.each<MaskType>(['cinematic-bars', 'rectangle', 'ellipse', 'heart', 'diamond', 'star'])(
  'a turned %s grows by each edge and corner that is pulled outwards',
  type => {
    // A turn that isn't a multiple of 90 degrees shows up any step that forgets to rotate the
    // movement into the mask's axes.
    const params = paramsOf(type, { rotation: 120 });
    const reach = ({ x, y }: Point) => Math.hypot(x - bounds.cx, y - bounds.cy);
    for (const [index, handle] of controls(type, params).handles.entries()) {
      if (handle.kind === 'icon') continue;
      // The movement equals the handle's own offset from the centre, so each handle is pulled
      // outwards by exactly its present reach.
      const update = drag(type, params, handle.id, handle.x - bounds.cx, handle.y - bounds.cy);
      // Should the handle vanish, the fallback gives a ratio of 1, which fails the check below.
      const pulled = controls(type, { ...params, ...update } as MaskParams).handles[index] ?? handle;
      // An edge at reach r adds 2r to a side of 2r and doubles it. A corner adds its offset once
      // to the full sides, which gives 1.5.
      expect(reach(pulled) / reach(handle)).toBeCloseTo(handle.kind === 'edge' ? 2 : 1.5);
    }
  },
);

// In the first case the mask is 80 pixels wide with its centre at 58, so its right edge is at 98.
// It snaps to 100, which moves the centre to 60, or 0.3. Vertically nothing is within the
// threshold of 4, so 0.12 stays.
test.each<[MaskHandleId, Partial<MaskParams>, Partial<MaskParams>]>([
  [{ kind: 'position' }, { width: 0.4, centerX: 0.29, centerY: 0.12 }, { centerX: 0.3, centerY: 0.12 }],
  [{ kind: 'edge', side: 'right' }, { width: 0.98 }, { width: 1, height: 0.5 }],
])("%j snaps to the element's edge, and the guide is drawn there", (handleId, proposed, expected) => {
  const snap = getMaskDefinition('star').interaction.snap?.({
    handleId,
    startParams: paramsOf('star'),
    proposedParams: paramsOf('star', proposed),
    bounds,
    canvasSize,
    snapThreshold: { x: 4, y: 4 },
  });
  // The element's right edge is at 400 on the canvas, 100 left of the canvas's centre at 500.
  expect(snap).toMatchObject({ params: expected, activeLines: [{ type: 'vertical', position: -100 }] });
});

// In a square of 100 the line turned by 45 degrees runs between two corners. Moved by half the
// size each way it meets the square only in the corner (100, 100), which is no line to draw, and
// at 0.7 it stands at x 120, outside.
test.each([
  ['upright', {}, ['50,0', '50,100']],
  ['through two corners', { rotation: 45 }, ['100,0', '0,100']],
  ['touching one corner', { rotation: 45, centerX: 0.5, centerY: 0.5 }, undefined],
  ['outside', { centerX: 0.7 }, undefined],
])('the ends of a split line: %s', (_, given, expected) => {
  const resolvedParams = { ...DEFAULT_MASK_PARAMS, ...given };
  expect(findSplitLineEnds({ resolvedParams, width: 100, height: 100 })?.map(text)).toEqual(expected);
});

describe('the pen', () => {
  const click = (params: FreeformMaskParams, x: number, y: number) =>
    appendFreeformPoint({ params, canvasPoint: { x, y }, bounds });
  // Projects the stored path back onto the canvas, so that points can be compared with where they
  // were clicked.
  const anchors = (params: FreeformMaskParams) =>
    projectFreeformPath(placePath(params, bounds)).anchors.map(({ anchor }) => text(anchor));
  // Two points at the same height give an open path, and a third one closed gives the triangle.
  const line = click(click(freeformMask.buildDefault({}).params, 220, 160), 380, 160);
  const triangle = { ...click(line, 300, 240), closed: true };

  test('points stay where they were clicked or dragged, also on a turned and scaled path', () => {
    // The centre has moved to the middle of the two points, (300, 160), which is -40 / 100 = -0.4
    // down from the element's centre.
    expect(line).toMatchObject({ centerX: expect.closeTo(0), centerY: expect.closeTo(-0.4) });
    const turned = { ...line, rotation: 30, scale: 2 };
    // The earlier points must keep their places too, although the path gains a point.
    expect(anchors(click(turned, 250, 230))).toEqual([...anchors(turned), '250,230']);

    // The point lands on the pointer, the press (290, 190) plus 5 each way, rather than moving by
    // 5 from where it was. The other point stays.
    const moved = drag('freeform', turned, { kind: 'anchor', pointId: line.path[1]?.id ?? '' }, 5, 5);
    expect(anchors({ ...turned, ...moved })).toEqual([anchors(turned)[0], '295,195']);
  });

  test('only a closed path has box handles and strips to press', () => {
    // The two handles are the two points themselves.
    expect(controls('freeform', line).handles.map(({ cursor }) => cursor)).toEqual(['pointer', 'pointer']);
    const { handles, overlays } = controls('freeform', triangle);
    // The first two handles stand 12 pixels above and below the triangle, which spans y from 160
    // to 240; the points follow them.
    expect(handles.map(text).slice(0, 3)).toEqual(['300,148', '300,252', '220,160']);
    expect(overlays.map(({ id }) => id)).toEqual(['path', 'segment:0', 'segment:1', 'segment:2']);
  });

  test('a point on the closing curve comes first and leaves the curve as it was', () => {
    // Bending each point's curve matters, as a straight segment would hardly show whether a split
    // keeps the shape.
    const curved = { ...triangle, path: triangle.path.map(point => ({ ...point, inY: 0.3, outX: -0.2 })) };
    const nearest = (params: FreeformMaskParams, segmentIndex: number, canvasPoint: Point) =>
      findNearestOnFreeformSegment({ ...placePath(params, bounds), segmentIndex, canvasPoint });
    const canvasPoint = { x: 240, y: 215 };
    // Segment 2 runs from the last point back to the first, so the new point goes to the front of
    // the path. The fixed id makes it recognizable.
    const inserted = insertFreeformPointAt({
      params: curved,
      segmentIndex: 2,
      canvasPoint,
      bounds,
      pointId: 'new',
    });
    if (!inserted) throw new Error('No point was inserted');

    expect(inserted.params.path[0]?.id).toBe('new');
    expect(anchors(inserted.params).slice(1)).toEqual(anchors(curved));
    // The split curve is now segment 3, up to the new point, and segment 0, from there to the old
    // first point. One probe tests each half.
    for (const [segmentIndex, probe] of [
      [3, { x: 275, y: 245 }],
      [0, { x: 215, y: 180 }],
    ] as const) {
      const { x = 0, y = 0 } = nearest(curved, 2, probe)?.point ?? {};
      // A precision of 1 allows a difference of less than 0.05 pixels from the curve before the
      // split.
      expect(nearest(inserted.params, segmentIndex, probe)?.point).toEqual({
        x: expect.closeTo(x, 1),
        y: expect.closeTo(y, 1),
      });
    }
    // The probe is the segment's end point, and the parameter stops at 0.999 instead of reaching
    // 1.
    expect(nearest(curved, 2, { x: 220, y: 160 })?.t).toBe(0.999);
    // An open path of two points has just segment 0, so there is nothing to find on segment 1.
    expect(nearest(line, 1, canvasPoint)).toBeNull();
  });

  test('each command is one step that undoes exactly', () => {
    const editor = openCut({
      main: [imageClip('clip', { masks: [{ id: 'pen', type: 'freeform', params: triangle }] })],
    });
    const target = { trackId: 'main', elementId: 'clip', maskId: 'pen' };
    const params = () =>
      (tracksOf(editor).main.elements[0] as ImageElement).masks?.[0]?.params as
        | FreeformMaskParams
        | undefined;
    const selected = () => editor.selection.getSelectedMaskPointSelection()?.pointIds;
    const insert = () =>
      editor.timeline.insertFreeformPathMaskPoint({
        ...target,
        segmentIndex: 0,
        canvasPoint: { x: 300, y: 150 },
        bounds,
      });
    // Taken before the first command, to be compared with the state after all undos.
    const before = tracksOf(editor);

    insert();
    const ids = params()?.path.map(({ id }) => id) ?? [];
    // Splitting segment 0 puts the new point second, and it alone is selected.
    expect(selected()).toEqual([ids[1]]);
    // Two of the four points go. The remaining two can't enclose an area, so the path opens, and
    // the selection is cleared.
    editor.timeline.deleteFreeformPathMaskPoints({ ...target, pointIds: ids.slice(2) });
    expect(params()).toMatchObject({ closed: false, path: { length: 2 } });
    expect(selected()).toBeUndefined();
    editor.timeline.toggleMaskInverted(target);
    expect(params()?.inverted).toBe(true);
    // Selects a point again, so that removing the mask next has a selection to clear.
    insert();
    editor.timeline.removeMask(target);
    expect([params(), selected()]).toEqual([undefined, undefined]);

    // Five commands ran: insert, delete, invert, insert and remove. Undoing one step for each must
    // restore the tracks in full.
    for (let step = 0; step < 5; step++) editor.command.undo();
    expect(tracksOf(editor)).toEqual(before);
  });
});
