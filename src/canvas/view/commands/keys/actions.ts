import { isMacPlatform } from '@/platform/platformHost';
import type { ShortcutChord } from './chords';

/** The columns of the shortcut window, with their groups. */
export const shortcutColumns = [['编辑'], ['视图', '分组']] as const;

export interface ShortcutActionDef {
  group: (typeof shortcutColumns)[number][number];
  label: string;
  note?: string;
  /** False for chords that the system decides. */
  editable: boolean;
  /** Modifiers and a key code; "Mod" is Cmd on macOS and Ctrl elsewhere. None that a browser keeps for itself. */
  defaults: readonly string[];
}

const rebindable = (
  group: ShortcutActionDef['group'],
  label: string,
  defaults: string[],
  note?: string,
): ShortcutActionDef => ({
  group,
  label,
  note,
  editable: true,
  defaults,
});

/** The actions that keys can have. A key runs the command that names its action as `shortcut`. */
export const shortcutActions = {
  undo: rebindable('编辑', '撤销', ['Mod+KeyZ']),
  redo: rebindable('编辑', '重做', ['Mod+Shift+KeyZ', 'Mod+KeyY']),
  // Only the system's own chord hands a page the clipboard's content.
  copy: { group: '编辑', label: '复制', note: '与系统剪贴板同键', editable: false, defaults: ['Mod+KeyC'] },
  paste: {
    group: '编辑',
    label: '粘贴',
    note: '节点、图片、文件、文字或链接',
    editable: false,
    defaults: ['Mod+KeyV'],
  },
  delete: rebindable('编辑', '删除', ['Delete', 'Backspace'], '选中的节点或连线'),
  group: rebindable('分组', '打组', ['Mod+KeyG']),
  ungroup: rebindable('分组', '解组', ['Mod+Shift+KeyG']),
  clearErrors: rebindable(
    '编辑',
    '清除错误状态',
    ['Mod+Shift+KeyE'],
    '画布上所有失败的节点，仍可取回结果的除外',
  ),
  save: rebindable('编辑', '保存项目', ['Mod+KeyS']),
  zoomIn: rebindable('视图', '放大', ['Mod+Equal', 'Mod+NumpadAdd']),
  zoomOut: rebindable('视图', '缩小', ['Mod+Minus', 'Mod+NumpadSubtract']),
  fitView: rebindable('视图', '适配视图', ['Mod+Digit0']),
  toggleMinimap: rebindable('视图', '显示 / 隐藏小地图', ['KeyM']),
} satisfies Record<string, ShortcutActionDef>;

export type ShortcutActionId = keyof typeof shortcutActions;

export const shortcutActionIds = Object.keys(shortcutActions) as ShortcutActionId[];

export function defaultChords(action: ShortcutActionId): ShortcutChord[] {
  const isMac = isMacPlatform();
  return shortcutActions[action].defaults.map(text => {
    const parts = text.split('+');
    const hasMod = parts.includes('Mod');
    return {
      code: parts.at(-1) ?? '',
      ctrl: hasMod && !isMac,
      meta: hasMod && isMac,
      shift: parts.includes('Shift'),
      alt: false,
    };
  });
}
