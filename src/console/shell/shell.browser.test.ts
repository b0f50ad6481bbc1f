import { beforeEach, expect, test } from 'vitest';
import { isGenerationCardOpen, openGenerationCard } from '@/canvas/nodes/generationCardStore';
import { settingsKeys } from '@/common/settings';
import { visibleReferenceCount } from '../references/strip/stripRules';
import { computeMiniMapDodge } from './miniMapDodge';
import {
  collapseConsole,
  expandConsole,
  isConsoleCollapsed,
  resetConsoleVisibility,
  setNodeCardOpen,
  toggleConsoleLock,
  updateControlPanelVisibility,
  useConsoleVisibility,
} from './visibility';

const isCollapsed = () => isConsoleCollapsed(useConsoleVisibility.getState());

beforeEach(() => {
  localStorage.removeItem(settingsKeys.consoleLock);
  setNodeCardOpen(false);
  resetConsoleVisibility();
});

test('the console gives way to a card, and returns for a Ctrl-click or by hand until the next plain click', () => {
  setNodeCardOpen(true);
  expect(isCollapsed()).toBe(true);
  for (const comeBack of [() => updateControlPanelVisibility(true, 2), expandConsole]) {
    comeBack();
    expect(isCollapsed()).toBe(false);
    updateControlPanelVisibility(false, 1);
    expect(isCollapsed()).toBe(true);
  }
});

test('brought back by hand, it has the place under the node to itself', () => {
  openGenerationCard('picture');
  expandConsole();
  expect(isGenerationCardOpen('picture')).toBe(false);
});

test('collapsed by hand it stays away for plain clicks, and returns for a Ctrl-click', () => {
  collapseConsole();
  updateControlPanelVisibility(false, 1);
  expect(isCollapsed()).toBe(true);
  updateControlPanelVisibility(true, 2);
  expect(isCollapsed()).toBe(false);
});

test('a lock holds against cards, clicks and restarts, also as earlier versions stored it', () => {
  toggleConsoleLock();
  resetConsoleVisibility();
  setNodeCardOpen(true);
  expect(isCollapsed()).toBe(false);

  localStorage.setItem(settingsKeys.consoleLock, '1');
  resetConsoleVisibility();
  const { shakes } = useConsoleVisibility.getState();
  updateControlPanelVisibility(true, 1);
  expandConsole();
  expect(isCollapsed()).toBe(true);
  expect(useConsoleVisibility.getState().shakes).toBe(shakes + 2);
});

test.each([
  ['clears a minimap at the left', { left: 10, right: 210 }, 1200, false, 56],
  ['clears a minimap at the right', { left: 990, right: 1190 }, 1200, false, -56],
  ['stays inside the window', { left: 10, right: 210 }, 1000, false, 62],
  ['is out of its way when collapsed', { left: 10, right: 210 }, 1000, true, 0],
])('the floating bar %s', (_, miniMapRect, viewportWidth, collapsed, dodge) => {
  const bar = { focusOffsetPx: 0, barVisualWidth: 860 };
  expect(computeMiniMapDodge({ miniMapRect, viewportWidth, collapsed, ...bar })).toBe(dodge);
});

test.each([
  [9, 300, 0, 5],
  [6, 300, 0, 6],
  [6, 300, 1, 4],
  [9, undefined, 0, 4],
])('of %i references, a strip of %s px with %i other tiles shows %i', (count, width, otherTiles, shown) => {
  expect(visibleReferenceCount(count, width, otherTiles)).toBe(shown);
});
