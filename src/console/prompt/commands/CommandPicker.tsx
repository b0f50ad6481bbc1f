import { Zap } from 'lucide-react';
import { useRef } from 'react';
import type { MentionPickerProps } from '@/canvas/view/mentions/MentionPicker';
import { PickerLayer } from '@/canvas/view/mentions/PickerLayer';
import picker from '@/canvas/view/mentions/picker.module.css';
import { fitLeft, placePicker } from '@/canvas/view/mentions/placement';
import { usePickerInput } from '@/canvas/view/mentions/usePickerInput';
import styles from './commandPicker.module.css';
import { filterCommands, type PickerCommand } from './commands';

interface CommandPickerProps<Command>
  extends Pick<
    MentionPickerProps<Command, never>,
    'filter' | 'position' | 'selectedIndex' | 'onSelect' | 'onSelectedIndexChange' | 'onClose'
  > {
  commands: readonly Command[];
}

const width = 300;
const preferredHeight = 240;

const reveal = (row: HTMLElement | null) =>
  void row?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });

export function CommandPicker<Command extends PickerCommand>(props: CommandPickerProps<Command>) {
  const { filter, position, onSelect, onSelectedIndexChange, onClose } = props;
  const layer = useRef<HTMLDivElement>(null);
  const commands = filterCommands(props.commands, filter);
  const inList = (index: number) => Math.max(0, Math.min(index, commands.length - 1));
  const index = inList(props.selectedIndex);
  const selected = commands[index];
  usePickerInput(
    layer,
    {
      Escape: onClose,
      ...(selected && {
        ArrowDown: () => onSelectedIndexChange(inList(index + 1)),
        ArrowUp: () => onSelectedIndexChange(inList(index - 1)),
        Enter: () => onSelect(selected),
      }),
    },
    onClose,
  );

  const left = fitLeft(position.left, width, innerWidth);
  const style = { ...placePicker(position.top, innerHeight, preferredHeight), left, width };
  return (
    <PickerLayer ref={layer} position={position}>
      <div className={`cx-panel ${picker.panel}`} style={style}>
        {selected ? (
          <>
            <header className={styles.note}>/ 命令 · 快捷功能 —— 输入关键词可筛选</header>
            <div
              className={`${picker.scroller} ${styles.list}`}
              role="listbox"
              aria-label="快捷功能"
              tabIndex={-1}
            >
              {commands.map((command, at) => (
                <button
                  key={command.id}
                  ref={command === selected ? reveal : undefined}
                  type="button"
                  role="option"
                  tabIndex={-1}
                  aria-selected={command === selected}
                  className={picker.row}
                  onMouseMove={() => onSelectedIndexChange(at)}
                  onClick={() => onSelect(command)}
                >
                  <span className={picker.thumb}>
                    <Zap className={picker.icon} />
                  </span>
                  <span className={picker.texts}>
                    <span className={`cx-cut ${picker.title}`}>{command.name}</span>
                    <span className="cx-cut cx-fine">{command.description}</span>
                  </span>
                </button>
              ))}
            </div>
            <footer className={styles.note}>输入关键词可快速筛选功能</footer>
          </>
        ) : (
          <p className={picker.empty}>{filter ? `未找到包含 "${filter}" 的功能` : '暂无可用功能'}</p>
        )}
      </div>
    </PickerLayer>
  );
}
