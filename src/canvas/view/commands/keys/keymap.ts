import { useSyncExternalStore } from 'react';
import { isRecord } from '@/common/isRecord';
import { createListeners } from '@/common/listeners';
import {
  onSettingChangedElsewhere,
  readJsonSetting,
  settingsKeys,
  writeJsonSetting,
} from '@/common/settings';
import { defaultChords, type ShortcutActionId, shortcutActionIds, shortcutActions } from './actions';
import { formatChord, isSameChord, type ShortcutChord } from './chords';

/** The chords of those actions that the user has changed. */
type Overrides = Partial<Record<ShortcutActionId, ShortcutChord[]>>;

const slotCount = 2;

function isChord(value: unknown): value is ShortcutChord {
  if (!isRecord(value) || typeof value.code !== 'string') return false;
  return [value.ctrl, value.meta, value.shift, value.alt].every(flag => typeof flag === 'boolean');
}

function readOverrides(): Overrides {
  const stored: Record<string, unknown> = readJsonSetting(settingsKeys.canvasShortcuts, isRecord, {});
  return Object.fromEntries(
    shortcutActionIds.flatMap(action => {
      const chords = stored[action];
      const isUsable = shortcutActions[action].editable && Array.isArray(chords) && chords.every(isChord);
      return isUsable ? [[action, chords.slice(0, slotCount)]] : [];
    }),
  );
}

let overrides = readOverrides();
const listeners = createListeners();

function show(next: Overrides) {
  overrides = next;
  listeners.call();
}
function store(next: Overrides) {
  writeJsonSetting(settingsKeys.canvasShortcuts, next);
  show(next);
}
// All chords are written together: with an old copy, this window would undo the other's changes.
onSettingChangedElsewhere(settingsKeys.canvasShortcuts, () => show(readOverrides()));

const chordsOf = (action: ShortcutActionId) => overrides[action] ?? defaultChords(action);

function actionOf(chord: ShortcutChord, except?: ShortcutActionId): ShortcutActionId | undefined {
  return shortcutActionIds.find(id => id !== except && chordsOf(id).some(held => isSameChord(held, chord)));
}

function takenByOther(action: ShortcutActionId, chord: ShortcutChord): string | undefined {
  const other = actionOf(chord, action);
  return other && `${formatChord(chord)} 已被「${shortcutActions[other].label}」占用`;
}

const setChords = (action: ShortcutActionId, chords: ShortcutChord[]) =>
  store({ ...overrides, [action]: chords.slice(0, slotCount) });

/** The keys of every action. A change that would give one chord two meanings is refused with the text that says so. */
export const shortcutKeymapStore = {
  subscribe: listeners.add,
  getSnapshot: () => overrides,
  chordsOf,
  actionOf,

  bind(action: ShortcutActionId, slot: number, chord: ShortcutChord): string | undefined {
    const chords = chordsOf(action);
    const isInOtherSlot = chords.some((held, index) => index !== slot && isSameChord(held, chord));
    if (isInOtherSlot) return `${formatChord(chord)} 已绑定在这个动作的另一个槽位`;
    const conflict = takenByOther(action, chord);
    if (!conflict) setChords(action, chords.toSpliced(slot, 1, chord));
    return conflict;
  },
  clear: (action: ShortcutActionId, slot: number) => setChords(action, chordsOf(action).toSpliced(slot, 1)),
  reset(action: ShortcutActionId): string | undefined {
    const conflict = defaultChords(action)
      .map(chord => takenByOther(action, chord))
      .find(Boolean);
    const { [action]: _, ...others } = overrides;
    if (!conflict) store(others);
    return conflict;
  },
  resetAll: () => store({}),
};

/** Draws a component again when the user changes a chord. */
export const useKeymap = () => useSyncExternalStore(listeners.add, shortcutKeymapStore.getSnapshot);

/** Empty for an action without keys. */
export function shortcutText(action: ShortcutActionId): string {
  const [chord] = chordsOf(action);
  return chord ? formatChord(chord) : '';
}

/** "打组 (Ctrl+G)". */
export function labelWithShortcut(label: string, action: ShortcutActionId): string {
  const keys = shortcutText(action);
  return keys ? `${label} (${keys})` : label;
}
