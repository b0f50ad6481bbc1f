/*
 * Draws the mouse gestures of the shortcut settings as rows of a label, its keys and an optional
 * note. Only the marquee's modifier can be chosen: its row reads and writes `marqueeModifierStore`
 * directly, with no confirming step. The other rows are plain text.
 */
import { useSyncExternalStore } from 'react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { isMacPlatform } from '@/platform/platformHost';
import { marqueeModifierStore } from '../../modes/marqueeModifier';
import { modifierKeyLabel } from '../keys/chords';
import styles from './settings.module.css';

/**
 * Keyed by the store's own values, so the note under the control follows the choice.
 */
const marqueeNotes = {
  mod: '叠加式：框中的追加到已有选区，与逐个点选同键',
  shift: '替换式：框中的即为新选区，原有选中会被清掉。好处是按住修饰键点选时不会被微拖误触',
};

/**
 * A function, so the modifier's label is asked for at each drawing and not once when the module
 * loads.
 */
const fixedRows = (): [label: string, keys: string[], note?: string][] => [
  ['多选 / 取消选择', [`${modifierKeyLabel()} + 点击`], '逐个加选或取消；这把键固定不可改'],
  ['打开快捷新增菜单', ['双击空白处']],
  ['预览大图', ['双击节点']],
  ['打开上下文菜单', ['右键'], '空白处与节点上各有一套菜单'],
  ['缩放画布', ['Ctrl + 滚轮']],
  ['垂直 / 水平滚动', ['滚轮', 'Shift + 滚轮']],
  ['平移画布', ['拖拽空白处']],
  ['移动节点', ['拖拽节点']],
];

function MarqueeModifierRow() {
  const modifier = useSyncExternalStore(marqueeModifierStore.subscribe, marqueeModifierStore.getSnapshot);
  return (
    <div className={styles.row}>
      <span className={styles.label}>框选多个节点</span>
      <span className={styles.keys}>
        <SegmentedControl
          size="sm"
          aria-label="框选修饰键"
          value={modifier}
          onChange={marqueeModifierStore.set}
          options={[
            { value: 'mod', label: modifierKeyLabel() },
            { value: 'shift', label: isMacPlatform() ? '⇧' : 'Shift' },
          ]}
        />
        + 拖拽
      </span>
      <small>{marqueeNotes[modifier]}</small>
    </div>
  );
}

/**
 * Labels serve as React keys, and so do the key texts within a row, so neither may repeat among
 * its siblings.
 */
export function MouseRows() {
  return (
    <>
      <MarqueeModifierRow />
      {fixedRows().map(([label, keys, note]) => (
        <div key={label} className={styles.row}>
          <span className={styles.label}>{label}</span>
          <span className={styles.keys}>
            {keys.map(text => (
              <kbd key={text}>{text}</kbd>
            ))}
          </span>
          {note && <small>{note}</small>}
        </div>
      ))}
    </>
  );
}
