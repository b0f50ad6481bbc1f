import { describe, expect, test } from 'vitest';
import { type Placement, placePopover, placeTooltip } from './place';

const edges = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
});

describe('a tooltip of 100 × 20 in a window of 800 × 600', () => {
  const place = (anchor: ReturnType<typeof edges>, placement: Placement, size = { width: 100, height: 20 }) =>
    placeTooltip(anchor, size, { placement, gap: 8, window: { width: 800, height: 600 } });

  test.each<[string, ReturnType<typeof edges>, Placement, { left: number; top: number }]>([
    ['stands above, centred', edges(200, 100, 40, 30), 'top', { left: 170, top: 72 }],
    ['goes below where the window ends above', edges(200, 4, 40, 30), 'top', { left: 170, top: 42 }],
    ['goes above where the window ends below', edges(200, 560, 40, 30), 'bottom', { left: 170, top: 532 }],
    ['stays inside the window sideways', edges(0, 100, 40, 30), 'top', { left: 8, top: 72 }],
    ['goes left where the window ends right', edges(740, 100, 40, 30), 'right', { left: 632, top: 105 }],
    ['goes right where the window ends left', edges(20, 100, 40, 30), 'left', { left: 68, top: 105 }],
  ])('%s', (_, anchor, placement, position) => {
    expect(place(anchor, placement)).toEqual(position);
  });

  test('keeps its side, partly outside, when neither side has room', () => {
    const tall = { width: 100, height: 590 };
    expect(place(edges(200, 4, 40, 30), 'top', tall)).toEqual({ left: 170, top: -594 });
  });
});

describe('a popover of 200 × 300', () => {
  const place = (
    placement: Placement,
    bounds?: ReturnType<typeof edges>,
    align: 'start' | 'center' = 'start',
  ) =>
    placePopover(edges(600, 500, 40, 30), { width: 200, height: 300 }, { placement, align, gap: 8, bounds });

  test('is pushed into its bounds but never to another side', () => {
    expect(place('bottom')).toEqual({ left: 600, top: 538 });
    expect(place('bottom', edges(0, 0, 800, 600))).toEqual({ left: 592, top: 292 });
    expect(place('left')).toEqual({ left: 392, top: 500 });
    expect(place('top', undefined, 'center')).toEqual({ left: 520, top: 192 });
  });

  test('shows its beginning where the bounds are smaller than itself', () => {
    expect(place('bottom', edges(100, 100, 150, 200))).toEqual({ left: 108, top: 108 });
  });
});
