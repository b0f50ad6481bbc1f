import {
  type ActionCategory,
  DEFAULT_KEYBINDINGS,
  EDITOR_ACTION_IDS,
  type EditorAction,
  getActionDefinition,
  isRebindableAction,
} from '../../../actions/editorActions';
import { alternateModifierLabel, primaryModifierLabel } from '../../../actions/keyStrings';

export interface Shortcut {
  action: EditorAction;
  description: string;
  category: ActionCategory;
  /** The keys as the user reads them. */
  keys: string[];
}

export const SHORTCUT_CATEGORY_LABELS: Partial<Record<ActionCategory, string>> = {
  controls: '通用',
  editing: '剪辑',
  history: '历史记录',
  navigation: '定位',
  playback: '播放',
  selection: '选择',
  timeline: '时间线',
};

const KEY_LABELS = new Map(
  Object.entries({
    shift: 'Shift',
    left: '←',
    right: '→',
    up: '↑',
    down: '↓',
    backspace: 'Backspace',
    space: 'Space',
    home: 'Home',
    enter: 'Enter',
    end: 'End',
    delete: 'Delete',
  }),
);

export function formatShortcutKey({ key }: { key: string }): string {
  function label(name: string) {
    if (name === 'ctrl') return primaryModifierLabel();
    return name === 'alt' ? alternateModifierLabel() : (KEY_LABELS.get(name) ?? name);
  }
  return key.split(/[+-]/).map(label).join('+');
}

/** Every action that may have a key, also those that have none. */
export function listShortcuts(keybindings: ReadonlyMap<string, EditorAction>): Shortcut[] {
  return EDITOR_ACTION_IDS.filter(isRebindableAction)
    .map(action => {
      const { description, category } = getActionDefinition({ action });
      const bound = [...keybindings].filter(([, other]) => other === action);
      return { action, description, category, keys: bound.map(([key]) => formatShortcutKey({ key })) };
    })
    .sort((a, b) => a.category.localeCompare(b.category) || a.description.localeCompare(b.description));
}

/** The default keys, with these taken from whichever action had them. */
function defaultsWith(changes: Record<string, EditorAction>): Record<string, EditorAction> {
  const defaults = DEFAULT_KEYBINDINGS.flatMap(({ action, keys }) => keys.map(key => [key, action]));
  return { ...Object.fromEntries(defaults), ...changes };
}

export const SHORTCUT_SCHEMES = [
  { id: 'default', label: '默认', bindings: defaultsWith({}) },
  {
    id: 'blade',
    label: '传统剪辑',
    bindings: defaultsWith({
      'ctrl+b': 'split',
      'ctrl+k': 'split',
      s: 'toggle-snapping',
      m: 'toggle-bookmark',
      v: 'toggle-elements-visibility-selected',
      'ctrl+shift+a': 'deselect-all',
    }),
  },
  {
    id: 'left-hand',
    label: '左手操作',
    bindings: defaultsWith({
      a: 'frame-step-backward',
      d: 'frame-step-forward',
      'shift+a': 'goto-prev-edit-point',
      'shift+d': 'goto-next-edit-point',
      x: 'delete-selected',
      b: 'toggle-bookmark',
    }),
  },
];
