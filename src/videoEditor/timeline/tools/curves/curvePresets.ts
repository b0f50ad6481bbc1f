/*
 * Defines the built-in curves and keeps the user's own in a store that mirrors a JSON setting. The
 * list is read when the module loads and again when the setting changes elsewhere. Saving and
 * deleting both derive a new list from the store's current state and pass it on to be shown and
 * written.
 */
import { create } from 'zustand';
import { isRecord } from '@/common/isRecord';
import {
  onSettingChangedElsewhere,
  readJsonSetting,
  settingsKeys,
  writeJsonSetting,
} from '@/common/settings';
import type { CubicBezier } from '../../../animation/bezier';
import { generateUUID } from '../../../model/ids';
import { LINEAR_CURVE } from './curveState';

export interface CurvePreset {
  id: string;
  label: string;
  value: CubicBezier;
}

/**
 * Applies to each of the four numbers on its own. A curve read back as 0.335 still matches the
 * linear preset's 1/3, being about 0.002 away.
 */
const CURVE_PRESET_MATCH_TOLERANCE = 0.01;

export const CURVE_PRESETS: readonly CurvePreset[] = [
  { id: 'linear', label: '线性', value: LINEAR_CURVE },
  { id: 'ease-in', label: '缓入', value: [0.42, 0, 1, 1] },
  { id: 'ease-out', label: '缓出', value: [0, 0, 0.58, 1] },
  { id: 'ease-in-out', label: '缓入缓出', value: [0.42, 0, 0.58, 1] },
  { id: 'smooth', label: '平滑', value: [0.25, 0.1, 0.25, 1] },
  { id: 'snap', label: '急停', value: [0.16, 1, 0.3, 1] },
  { id: 'wind-up', label: '蓄力', value: [0.36, 0, 0.66, -0.5] },
  { id: 'overshoot', label: '回弹', value: [0.34, 1.5, 0.64, 1] },
  { id: 'wind-up-overshoot', label: '蓄力回弹', value: [0.68, -0.5, 0.32, 1.5] },
];

export function findMatchingPreset(
  presets: readonly CurvePreset[],
  curve: CubicBezier,
): CurvePreset | undefined {
  return presets.find(({ value }) =>
    value.every((number, index) => Math.abs(number - (curve[index] ?? 0)) < CURVE_PRESET_MATCH_TOLERANCE),
  );
}

/**
 * Stored JSON can hold anything, so entries are checked one by one, and a malformed one is dropped
 * without losing the rest. Number.isFinite also refuses numeric strings and null.
 */
const isPreset = (entry: unknown): entry is CurvePreset =>
  isRecord(entry) &&
  typeof entry.id === 'string' &&
  typeof entry.label === 'string' &&
  Array.isArray(entry.value) &&
  entry.value.length === 4 &&
  entry.value.every(Number.isFinite);

const readStored = () => ({
  presets: readJsonSetting<unknown[]>(settingsKeys.cutCurvePresets, Array.isArray, []).filter(isPreset),
});

export const useSavedCurvePresets = create(readStored);
// The list is written whole: an old copy would undo what the other window has saved.
onSettingChangedElsewhere(settingsKeys.cutCurvePresets, () => useSavedCurvePresets.setState(readStored()));

function store(presets: CurvePreset[]): void {
  useSavedCurvePresets.setState({ presets });
  writeJsonSetting(settingsKeys.cutCurvePresets, presets);
}

export function saveCurvePreset({ value }: { value: CubicBezier }): void {
  const { presets } = useSavedCurvePresets.getState();
  let number = 1;
  // Takes the lowest free number: with 1 and 3 in the list, the new preset becomes 2. Deleting
  // therefore frees a label for reuse, and only the id identifies a preset.
  while (presets.some(({ label }) => label === `自定义 ${number}`)) number++;
  store([...presets, { id: generateUUID(), label: `自定义 ${number}`, value }]);
}

export function deleteCurvePreset({ id }: { id: string }): void {
  store(useSavedCurvePresets.getState().presets.filter(preset => preset.id !== id));
}
