/*
 * Keeps the map from key strings to actions that the key dispatcher looks up, and writes each
 * change of it to the settings. When the store is created, it takes the user's own keys if there
 * are any, and the defaults otherwise. Changes of keys build a new map and pass through `store`,
 * so the state and the settings stay in step. The two flags that hold keys back are set directly
 * and aren't stored.
 */
import { create } from 'zustand';
import { DEFAULT_KEYBINDINGS, type EditorAction } from './editorActions';
import { getKeybindingString } from './keyStrings';
import { readCustomKeybindings, writeKeybindings } from './storedKeybindings';

interface Keybinding {
  key: string;
  action: EditorAction;
}

export interface KeybindingConflict {
  key: string;
  existingAction: EditorAction;
  newAction: EditorAction;
}

/**
 * A key has at most one action, while an action may have several keys. Maps are replaced and not
 * changed in place, which also keeps `defaultKeybindings` intact for a later reset.
 */
type Keybindings = ReadonlyMap<string, EditorAction>;

interface KeybindingsState {
  /** The actions by key string. */
  keybindings: Keybindings;
  /**
   * Stored with the keys. While it is false, the stored keys are ignored on the next start.
   */
  isCustomized: boolean;
  // While either of these holds, no key reaches an action.
  isLoadingProject: boolean;
  isRecording: boolean;
  setLoadingProject(isLoadingProject: boolean): void;
  setIsRecording(isRecording: boolean): void;
  /** The action's other keys stay. */
  updateKeybinding(binding: Keybinding): void;
  removeKeybinding(key: string): void;
  resetToDefaults(): void;
  /** Replaces all bindings. */
  importKeybindings(bindings: Partial<Record<string, string>>): void;
  exportKeybindings(): Record<string, EditorAction>;
  validateKeybinding(binding: Keybinding): KeybindingConflict | null;
  getKeybindingsForAction(action: EditorAction): string[];
  getKeybindingString: typeof getKeybindingString;
}

const defaultKeybindings: Keybindings = new Map(
  DEFAULT_KEYBINDINGS.flatMap(({ action, keys }) => keys.map(key => [key, action] as const)),
);

/** An action that this editor doesn't know is kept, and does nothing. */
function toKeybindings(bindings: Partial<Record<string, string>>): Keybindings {
  // Entries without an action are dropped. The cast to `EditorAction` checks nothing, so whoever
  // looks up a definition must expect an unknown id.
  return new Map(
    Object.entries(bindings).filter((entry): entry is [string, EditorAction] => Boolean(entry[1])),
  );
}

export const useKeybindingsStore = create<KeybindingsState>((set, get) => {
  // Any change but a reset counts as customizing, even one that happens to restore the default
  // keys.
  function store(keybindings: Keybindings, isCustomized = true) {
    set({ keybindings, isCustomized });
    writeKeybindings({ keybindings: Object.fromEntries(keybindings), isCustomized });
  }

  const custom = readCustomKeybindings();
  return {
    keybindings: custom ? toKeybindings(custom) : defaultKeybindings,
    isCustomized: custom !== null,
    isLoadingProject: false,
    isRecording: false,
    setLoadingProject: isLoadingProject => set({ isLoadingProject }),
    setIsRecording: isRecording => set({ isRecording }),
    // A key that is already bound changes hands without notice: binding 's' to 'undo' takes it
    // from 'split'. `validateKeybinding` tells of that beforehand.
    updateKeybinding: ({ key, action }) => store(new Map(get().keybindings).set(key, action)),
    removeKeybinding: key => store(new Map([...get().keybindings].filter(([other]) => other !== key))),
    // With false, the defaults of a later version take effect for this user, since the map written
    // here won't be read back.
    resetToDefaults: () => store(defaultKeybindings, false),
    importKeybindings(bindings) {
      // Checked before `store`, so a refused import leaves the present bindings and the settings
      // as they were.
      if ('' in bindings) throw new Error('Invalid key format: ');
      store(toKeybindings(bindings));
    },
    exportKeybindings: () => Object.fromEntries(get().keybindings),
    validateKeybinding({ key, action }) {
      const existingAction = get().keybindings.get(key);
      // Binding a key to the action that it already has is no conflict: 's' for 'split' gives
      // null, 's' for 'undo' names 'split' as the existing action.
      return existingAction && existingAction !== action ? { key, existingAction, newAction: action } : null;
    },
    getKeybindingsForAction: action =>
      [...get().keybindings].filter(([, bound]) => bound === action).map(([key]) => key),
    getKeybindingString,
  };
});
