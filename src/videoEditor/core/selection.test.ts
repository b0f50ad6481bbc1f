import { expect, test, vi } from 'vitest';
import { SelectionManager } from './managers/SelectionManager';

const clip = { trackId: 'main', elementId: 'a' };
const key = { ...clip, propertyPath: 'opacity', keyframeId: 'k0' };

test('the selection is peeled from the inside out', () => {
  const selection = new SelectionManager();
  selection.setSelectedElements({ elements: [clip] });
  selection.setSelectedKeyframes({ keyframes: [key], anchorKeyframe: key });
  selection.setSelectedKeyframes({ keyframes: [key, { ...key, keyframeId: 'k1' }] });
  expect(selection.getKeyframeSelectionAnchor()).toEqual(key);
  const kinds = [selection.getActiveSelectionKind()];
  while (selection.clearMostSpecificSelection()) kinds.push(selection.getActiveSelectionKind());
  expect(kinds).toEqual(['keyframes', 'elements', null]);
  expect(selection.getKeyframeSelectionAnchor()).toBeNull();
});

test('kinds exclude each other, no points are no selection, and snapshots stay as they were', () => {
  const selection = new SelectionManager();
  const pointIds = ['p'];
  selection.setSelectedElements({ elements: [clip] });
  selection.setSelectedMaskPoints({ selection: { ...clip, maskId: 'm', pointIds } });
  const snapshot = selection.getSnapshot();
  pointIds.pop();
  selection.setSelectedMaskPoints({ selection: { ...clip, maskId: 'm', pointIds } });
  expect(selection.getActiveSelectionKind()).toBe('elements');

  selection.setSelectedTransition({ transition: { trackId: 'main', transitionId: 't' } });
  expect(selection.getSelectedElements()).toEqual([]);
  const listener = vi.fn();
  selection.subscribe(listener);
  selection.clearMaskPointSelection();
  expect(listener).not.toHaveBeenCalled();

  selection.restoreSnapshot({ snapshot });
  expect([selection.getSelectedMaskPointSelection()?.pointIds, selection.getSelectedTransition()]).toEqual([
    ['p'],
    null,
  ]);
});
