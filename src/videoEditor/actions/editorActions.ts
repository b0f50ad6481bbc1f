/**
 * Describes the editor's actions in one table, from which the types and lists around it are
 * derived. The ids of `EDITOR_ACTIONS` become `EditorAction`, the `args` of an entry become its
 * `ActionArgs`, and the `defaultShortcuts` are collected in `DEFAULT_KEYBINDINGS`, which the
 * keybindings store turns into a map by key. An action is therefore added or renamed in the table
 * alone as far as this code goes, but keys that users have stored go on naming the old id until a
 * migration in the stored keybindings renames it.
 */
export type ActionCategory =
  'playback' | 'navigation' | 'editing' | 'selection' | 'controls' | 'timeline' | 'history' | 'assets';

/**
 * Ties the type names that an action's `args` may use, which are plain strings at run time, to the
 * TypeScript types that `ActionArgs` puts in their place.
 */
interface ArgumentTypes {
  number: number;
  string: string;
  'string[]': string[];
}

export interface ActionDefinition {
  description: string;
  category: ActionCategory;
  /**
   * Without this field an action takes no arguments, and its `ActionArgs` is undefined.
   */
  args?: Record<string, keyof ArgumentTypes>;
  /** "ctrl" is Command on Apple's platforms. */
  defaultShortcuts?: readonly string[];
}

/** All that a key or a menu can ask of the editor. */
export const EDITOR_ACTIONS = {
  'toggle-play': { description: '播放/暂停', category: 'playback', defaultShortcuts: ['space', 'k'] },
  'stop-playback': { description: '停止播放', category: 'playback' },
  'seek-forward': {
    description: '快进 1 秒',
    category: 'playback',
    args: { seconds: 'number' },
    defaultShortcuts: ['l'],
  },
  'seek-backward': {
    description: '快退 1 秒',
    category: 'playback',
    args: { seconds: 'number' },
    defaultShortcuts: ['j'],
  },
  'frame-step-forward': { description: '逐帧前进', category: 'navigation', defaultShortcuts: ['right'] },
  'frame-step-backward': { description: '逐帧后退', category: 'navigation', defaultShortcuts: ['left'] },
  'jump-forward': {
    description: '前进 5 帧',
    category: 'navigation',
    args: { frames: 'number' },
    defaultShortcuts: ['shift+right'],
  },
  'jump-backward': {
    description: '后退 5 帧',
    category: 'navigation',
    args: { frames: 'number' },
    defaultShortcuts: ['shift+left'],
  },
  'goto-start': {
    description: '跳转到时间线开头',
    category: 'navigation',
    defaultShortcuts: ['home', 'enter'],
  },
  'goto-end': { description: '跳转到时间线结尾', category: 'navigation', defaultShortcuts: ['end'] },
  'goto-prev-edit-point': {
    description: '跳到上一个剪辑点',
    category: 'navigation',
    defaultShortcuts: ['up'],
  },
  'goto-next-edit-point': {
    description: '跳到下一个剪辑点',
    category: 'navigation',
    defaultShortcuts: ['down'],
  },
  split: { description: '在播放头处分割片段', category: 'editing', defaultShortcuts: ['s'] },
  'split-left': { description: '分割并移除左侧', category: 'editing', defaultShortcuts: ['q'] },
  'split-right': { description: '分割并移除右侧', category: 'editing', defaultShortcuts: ['w'] },
  'delete-selected': {
    description: '删除当前选中项',
    category: 'editing',
    defaultShortcuts: ['backspace', 'delete'],
  },
  'copy-selected': { description: '复制选中的元素', category: 'editing', defaultShortcuts: ['ctrl+c'] },
  'cut-selected': { description: '剪切选中的元素', category: 'editing', defaultShortcuts: ['ctrl+x'] },
  'paste-copied': { description: '在播放头处粘贴元素', category: 'editing', defaultShortcuts: ['ctrl+v'] },
  'toggle-snapping': { description: '切换自动吸附', category: 'editing', defaultShortcuts: ['n'] },
  'toggle-main-track-magnet': { description: '切换主轨磁吸', category: 'editing', defaultShortcuts: ['p'] },
  'toggle-linkage': { description: '切换联动', category: 'editing' },
  'toggle-source-audio': { description: '提取或恢复源音频', category: 'editing' },
  'select-all': { description: '选中全部元素', category: 'selection', defaultShortcuts: ['ctrl+a'] },
  'cancel-interaction': { description: '取消当前操作', category: 'controls', defaultShortcuts: ['escape'] },
  'deselect-all': { description: '取消选中全部元素', category: 'selection' },
  'duplicate-selected': {
    description: '创建选中元素的副本',
    category: 'selection',
    defaultShortcuts: ['ctrl+d'],
  },
  'toggle-elements-muted-selected': { description: '静音/取消静音选中的元素', category: 'selection' },
  'toggle-elements-visibility-selected': { description: '显示/隐藏选中的元素', category: 'selection' },
  'toggle-bookmark': { description: '在播放头处切换书签', category: 'timeline' },
  undo: { description: '撤销', category: 'history', defaultShortcuts: ['ctrl+z'] },
  redo: { description: '重做', category: 'history', defaultShortcuts: ['ctrl+shift+z', 'ctrl+y'] },
  'remove-media-asset': {
    description: '移除媒体素材',
    category: 'assets',
    args: { projectId: 'string', assetId: 'string' },
  },
  'remove-media-assets': {
    description: '移除多个媒体素材',
    category: 'assets',
    args: { projectId: 'string', assetIds: 'string[]' },
  },
} as const satisfies Record<string, ActionDefinition>;

/**
 * The ids stay literal because the table is checked with `satisfies`. Annotated as a
 * `Record<string, ActionDefinition>`, it would widen this type to string, and misspelt ids would
 * compile.
 */
export type EditorAction = keyof typeof EDITOR_ACTIONS;

/**
 * For 'seek-forward', whose `args` are { seconds: 'number' }, this gives { seconds: number }. For
 * 'toggle-play', which has none, it gives undefined.
 */
export type ActionArgs<Action extends EditorAction> = (typeof EDITOR_ACTIONS)[Action] extends {
  args: infer Args extends Record<string, keyof ArgumentTypes>;
}
  ? { [Name in keyof Args]: ArgumentTypes[Args[Name]] }
  : undefined;

/**
 * `Object.keys` is typed as string[], hence the cast. The order is that of the table.
 */
export const EDITOR_ACTION_IDS = Object.keys(EDITOR_ACTIONS) as EditorAction[];

/**
 * Returns the entry under the wide type, so that optional fields can be read whatever the action;
 * on the literal types, `defaultShortcuts` is missing from some entries. An id that isn't in the
 * table, such as a stored 'split-selected', yields undefined in spite of the return type, so
 * callers with stored ids must allow for that.
 */
export function getActionDefinition({ action }: { action: EditorAction }): ActionDefinition {
  return EDITOR_ACTIONS[action];
}

/** A key couldn't tell which assets are meant. */
export function isRebindableAction(action: string): action is EditorAction {
  // `Object.hasOwn` keeps inherited names such as 'toString' from passing as actions, which the
  // `in` operator would let through.
  return (
    Object.hasOwn(EDITOR_ACTIONS, action) &&
    action !== 'remove-media-asset' &&
    action !== 'remove-media-assets'
  );
}

/**
 * An action without shortcuts adds nothing: 'redo' gives one entry with two keys, 'stop-playback'
 * gives none. Two actions must not list the same key, since the store's map would keep the later
 * one.
 */
export const DEFAULT_KEYBINDINGS = EDITOR_ACTION_IDS.flatMap(action => {
  const keys = getActionDefinition({ action }).defaultShortcuts;
  return keys ? [{ action, keys }] : [];
});
