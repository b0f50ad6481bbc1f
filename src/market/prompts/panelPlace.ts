import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';

export interface Place {
  x: number;
  y: number;
}

export interface PanelSize {
  w: number;
  h: number;
}

export type PanelLayout = 'narrow' | 'wide';

const margin = 12;
const smallestPanel: PanelSize = { w: 232, h: 240 };
/** At its first place it leaves the console free, also in a small window. */
const firstSizes: Record<PanelLayout, PanelSize> = { narrow: { w: 300, h: 368 }, wide: { w: 620, h: 368 } };

const within = (value: number, space: number) => Math.max(margin, Math.min(value, space - margin));

/** Keeps the panel inside the window, whose size or its own may not be known yet. */
export function clampPlace({ x, y }: Place, panel: PanelSize, view: PanelSize): Place {
  const room = (length: number, space: number) => (length && space ? space - length : Infinity);
  return { x: within(x, room(panel.w, view.w)), y: within(y, room(panel.h, view.h)) };
}

export const clampSize = ({ w, h }: PanelSize, view: PanelSize): PanelSize => ({
  w: Math.max(smallestPanel.w, Math.min(w, view.w - 2 * margin)),
  h: Math.max(smallestPanel.h, Math.min(h, view.h - 2 * margin)),
});

const isPlace = (value: unknown): value is Place =>
  isRecord(value) && Number.isFinite(value.x) && Number.isFinite(value.y);
const isSize = (value: unknown): value is PanelSize =>
  isRecord(value) && Number.isFinite(value.w) && Number.isFinite(value.h);

export const readPlace = () => readJsonSetting(settingsKeys.promptPanelPosition, isPlace, { x: 96, y: 96 });
export const storePlace = (place: Place) => writeJsonSetting(settingsKeys.promptPanelPosition, place);

const readSizes = () => readJsonSetting(settingsKeys.promptPanelSizes, isRecord, {});

export function readSize(layout: PanelLayout): PanelSize {
  const stored = readSizes()[layout];
  return isSize(stored) ? stored : firstSizes[layout];
}

export const storeSize = (layout: PanelLayout, size: PanelSize) =>
  writeJsonSetting(settingsKeys.promptPanelSizes, { ...readSizes(), [layout]: size });
